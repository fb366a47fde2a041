#include "LaunchHandler.h"

#include "LinkedMedia.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PageDataSource.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/Toast.h>
#include <App/Views/Playlists/RecommendedPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/Views/Status/StatusPage.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Devices/UserToken.h>
#include <Net/Http/QueryString.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log handlerLog{"LaunchHandler"};

const QString recommendation = QStringLiteral("recommendation");
const QString syncItemDeleted = QStringLiteral("syncItemDeleted");

/// The pane of the status page that `action` is about.
std::optional<StatusPivot> ToPivot(const QString& action, Launch launch) {
    if (action == "friendRequested" || action == "friendAccepted") return StatusPivot::Friends;
    // A notification about syncing that starts Tavu leads to the home page only.
    const bool isAboutSync = action == "syncItemCompleted" || action == syncItemDeleted;
    return isAboutSync && launch == Launch::Again ? std::optional(StatusPivot::Sync) : std::nullopt;
}

/// A user who starts Tavu while it plays music probably looks for the music. Music that is paused, as it is since the
/// last film, is no reason to leave a page.
Async::Task<> NavigateToActiveMediaPlayerAsync() {
    auto* page = PageNavigation::Current();
    const auto* player = IMusicPlayer::Get();
    if (page && !page->IsMediaPlayerPage() && player && player->IsPlaying())
        co_await page->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {});
}

/// A player page whose load failed asks whether to try again. That dialog would cover any question about the link.
bool IsPlayerWithoutMedia(const PageBase& page) {
    const auto* data = qobject_cast<const PageDataSource*>(page.UntypedDataSource());
    return page.IsMediaPlayerPage() && data && !data->IsDataLoaded();
}

void RefuseToOpen(const QString& argument) {
    Toast::Show({.type = MessageType::Error, .content = QObject::tr("Tavu can’t open %1").arg(argument)});
}

}  // namespace

void LaunchHandler::Follow(const QString& arguments, Launch launch) {
    if (LaunchArguments::IsLink(arguments)) {
        handlerLog.Info("Voice command received");
        try {
            LogExceptionIfFaulted(PlayAsync(LaunchArguments::FromLink(arguments), BeginRequest()));
        } catch (const TavuException& failure) {
            const auto exception = std::current_exception();
            handlerLog.Error("{0} while parsing launch arguments. - {1}", GetInnerExceptionChainText(exception),
                             failure.what());
            CrashReportHelper::LogException(exception);
            RefuseToOpen(arguments);
        }
    } else if (!arguments.isEmpty()) {
        const QString action = ParseQueryString(UnescapeDataString(arguments)).Get("action");
        if (ToPivot(action, launch) || action == recommendation)
            LogExceptionIfFaulted(ActAsync(action, launch, BeginRequest()));
        else if (action.isEmpty()) RefuseToOpen(arguments);  // a file, for example
    } else if (launch == Launch::Again) {
        LogExceptionIfFaulted(NavigateToActiveMediaPlayerAsync());
    }
}

/// Cancels the previous request, which may still wait for the user or a server. The new one is canceled when the user
/// plays something else meanwhile.
std::stop_token LaunchHandler::BeginRequest() {
    nextRequest_.emplace(UntilNextPlayRequest(), [this] { request_.End(); });
    return request_.Begin();
}

/// Waits until the shell has loaded its content. After a change of the user or server that opens the home page, and a
/// page that was opened before would be lost.
Async::Task<std::shared_ptr<PageBase>> LaunchHandler::WaitForContentAsync(std::stop_token token) {
    co_await NavigationHelper::WaitForNextPageAsync(token);
    if (const auto* shell = dynamic_cast<TavuShell*>(rootFrame_.CurrentPage()))
        co_await shell->DataSource().Refresh().EndOfRunsAsync(token);
    co_return co_await NavigationHelper::WaitForNextPageAsync(token);
}

Async::Task<> LaunchHandler::PlayAsync(LaunchArguments link, std::stop_token token) {
    std::optional<ProgressBarScope> busy((co_await WaitForContentAsync(token))->ProgressBar());
    handlerLog.Info("Attempting to play media - ({0})", link.key);
    const UserSession session;
    const qint64 user = TavuServerManager::Current()->MyTavuAccount().id;
    std::optional<CreatePlayQueueParameters> media;
    QString failure;
    try {
        media = co_await LoadLinkedMediaAsync(link, token);
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        handlerLog.Failed("loading the media of a link");
    }
    busy.reset();
    if (!failure.isEmpty())
        co_return co_await ShowSimpleDialogAsync(QObject::tr("Unable to play media"), failure, token);
    if (!media) co_return;
    auto page = co_await WaitForContentAsync(token);  // the user may have opened another page
    if (session.IsOver()) co_return;                  // another user has taken over, who did not open the link
    if (TavuServerManager::Current()->MyTavuAccount().id != user)
        co_return co_await PlayAsync(link, token);  // the media were loaded for the previous user
    if (IsPlayerWithoutMedia(*page)) {
        page->GoBack();
        page = co_await WaitForContentAsync(token);
    }
    LogExceptionIfFaulted(PlayNewPlayQueueAsync(*page, *media, PagePlayMediaFlag::FromOutside));
}

Async::Task<> LaunchHandler::ActAsync(QString action, Launch launch, std::stop_token token) {
    const auto page = co_await WaitForContentAsync(token);
    const auto pivot = ToPivot(action, launch);
    auto* status = dynamic_cast<StatusPage*>(page.get());
    auto* recommended = dynamic_cast<RecommendedPage*>(page.get());
    if (pivot && status) co_return co_await status->RefreshDataSourceAsync(*pivot);
    if (!pivot && recommended) co_return co_await recommended->RefreshAsync();

    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    if (page->IsVideoPlayerPage() || !account.IsSignedIn() || action == syncItemDeleted) co_return;
    if (pivot) co_await NavigationHelper::NavigateSafelyAsync<StatusPage>(*page, *pivot);
    else if (account.MaySeeOnlineContent()) co_await NavigationHelper::NavigateSafelyAsync<RecommendedPage>(*page);
}

}  // namespace Tavu
