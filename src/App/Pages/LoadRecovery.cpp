#include "ServerReturn.h"
#include "SuspendResumePage.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Storage/FileStorage.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

// A page whose load failed loads again as soon as its server can be asked again, or when the user wants to. Whoever has
// lost the primary server for good is led home.

using TavuNet::LogExceptionIfFaulted;
using TavuNet::LogExceptionIfThrown;
using TavuNet::TavuServer;
using TavuNet::TavuServerManager;

namespace Tavu {

namespace {

using Server = std::shared_ptr<TavuServer>;

/// The device on whose connection it happened; null when nobody noted it.
std::shared_ptr<TavuNet::TavuDevice> GetDevice(const std::exception_ptr& failure) {
    const auto* manager = TavuServerManager::Current();
    try {
        std::rethrow_exception(failure);
    } catch (const TavuNet::TavuHttpException& exception) {
        return exception.connection ? manager->FindDevice(exception.connection->DeviceId()) : nullptr;
    } catch (...) {
        return nullptr;
    }
}

/// The server may be away, or was when it was asked.
bool IsUnanswered(const std::exception_ptr& failure) {
    return TavuNet::IsOrComesOf<TavuNet::HttpRequestException>(failure) || TavuNet::IsTimeoutException(failure);
}

/// With the server's name in place of its host, which people need not know.
QString Explain(const std::exception_ptr& failure, const TavuNet::TavuServer* server) {
    QString text = QString::fromStdString(TavuNet::GetMessage(failure));
    if (server && !server->name.isEmpty())
        for (const auto& connection : server->Connections()) text.replace(connection->address.host(), server->name);
    return text;
}

bool IsUnreachable(const TavuServer& server) {
    const auto connection = server.ActiveConnection();
    return !connection || connection->State() == TavuNet::ConnectionState::Unavailable ||
           connection->State() == TavuNet::ConnectionState::Unauthorized;
}

}  // namespace

/// From which the page has its data.
Server SuspendResumePageBase::ServerBehind() const {
    const auto* manager = TavuServerManager::Current();
    const auto item = parameter_ ? GetItem(*parameter_) : nullptr;
    return item && item->Client() ? manager->FindServer(TavuNet::TavuClient::FromItem(*item)->DeviceId())
                                  : manager->PrimaryServer();
}

Async::Task<> SuspendResumePageBase::GetStateAsync(Work work, Hooks hooks) {
    std::exception_ptr failure;
    bool isAgain = false, wasBack = false;
    do {
        const ServerReturn back(ServerBehind());
        LogExceptionIfThrown([&] { (this->*hooks.begin)(); });
        failure = co_await TryAsync(work, failure);
        if (Token().stop_requested()) co_return;  // nobody has this page any more, and what it works with may have gone
        LogExceptionIfThrown([&] { (this->*(failure ? hooks.error : hooks.end))(); });
        if (!failure) break;
        ++failedRuns_;
        const auto end = qScopeGuard([this] { --failedRuns_; });
        // It may have been asked at an address where it is no more, or while it was away for a moment. Once that
        // explains the failure.
        const bool isBack = !wasBack && (back.HasHappened() || co_await IsThereAsync(failure));
        wasBack = wasBack || isBack;
        isAgain = isBack && IsInPage() && !TavuNet::IsOperationCanceledException(failure);
        if (!isAgain) isAgain = co_await RecoverAsync(failure);
    } while (isAgain);
}

/// Null when it worked.
Async::Task<std::exception_ptr> SuspendResumePageBase::TryAsync(Work work, std::exception_ptr lastFailure) {
    try {
        if (lastFailure && !co_await CanRetryAsync(lastFailure)) co_return lastFailure;
        const ProgressBarScope busy(this);
        // The data ends its requests when its last owner lets go. This run keeps the page until then, so the page must
        // not go on owning the data when nobody has the page any more.
        const std::stop_callback letGo(Token(), [this] {
            dataSource_ = std::shared_ptr<PageDataSource>(dataSource_->KeepAlive(), dataSource_.get());
        });
        co_await work();
        co_return nullptr;
    } catch (...) {
        const auto failure = std::current_exception();
        if (!TavuNet::IsOperationCanceledException(failure))
            Trace().Error("Loading state threw {0}: {1}", TavuNet::GetInnerExceptionChainText(failure),
                          TavuNet::GetMessage(failure));
        co_return failure;
    }
}

Async::Task<bool> SuspendResumePageBase::CanRetryAsync(std::exception_ptr failure) {
    const auto device = GetDevice(failure);
    if (!device) co_return true;
    const std::stop_token lifetime = TavuServerManager::Current()->AppLifetimeCancellationToken();
    co_return co_await device->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                       TavuNet::TavuDevice::TestUntil::OneIsActive, lifetime);
}

/// After a request that got no answer: the server has one now.
Async::Task<bool> SuspendResumePageBase::IsThereAsync(std::exception_ptr failure) {
    const auto server = ServerBehind();
    if (!server || !IsInPage() || !IsUnanswered(failure)) co_return false;
    const ProgressBarScope busy(this);
    co_return co_await server->IsReachableAsync(PageScope().Token());
}

/// Whether to try again.
Async::Task<bool> SuspendResumePageBase::RecoverAsync(std::exception_ptr failure) {
    if (TavuNet::IsOrComesOf<TavuNet::ItemGoneException>(failure)) {
        Toast::Show({.content = QString::fromStdString(TavuNet::GetMessage(failure))});
        dataSource_->LeaveGone();
        co_return false;
    }
    if (!IsInPage() || TavuNet::IsOperationCanceledException(failure)) co_return false;
    if (TavuNet::IsOrComesOf<FileStorageException>(failure)) {
        enum class Outcome { Home };
        co_await Dialogs::AskAsync<Outcome>({.name = "MusicPlayerStateReadErrorDialog",
                                             .title = tr("Error reading stored playlist"),
                                             .content = QString::fromStdString(TavuNet::GetMessage(failure)),
                                             .commands = {{tr("Home"), Outcome::Home}},
                                             .defaultOutcome = Outcome::Home,
                                             .token = PageScope().Token()});
        if (IsInPage()) GoHome();
        co_return false;
    }
    const ServerReturn back(ServerBehind());
    if (TavuNet::IsOrComesOf<TavuNet::HttpRequestException>(failure))
        co_await OnPrimaryServerConnectivityLostAsync().Ended();
    if (back.HasHappened()) co_return IsInPage();
    co_return co_await AskToRetryAsync(tr("Connection error"), failure);
}

Async::Task<bool> SuspendResumePageBase::AskToRetryAsync(QString title, std::exception_ptr failure) {
    if (!IsInPage()) co_return false;
    using enum PageLoadingErrorDialogOutcome;
    // There is nothing behind the home page.
    const bool isHome = Kind() == NavigationPage::Home;
    const auto other = isHome ? std::pair(tr("Cancel"), Cancel) : std::pair(tr("Back"), Back);
    const auto server = ServerBehind();
    ServerReturn back(server, PageScope().Token());
    back.Ask(server);
    const auto outcome = co_await Dialogs::AskAsync<PageLoadingErrorDialogOutcome>(
        {.name = isHome ? "MainPageConnectionErrorDialog" : "PageLoadingErrorDialog",
         .title = title,
         .content = Explain(failure, server.get()),
         .commands = {{tr("Retry"), Retry}, other},
         .defaultOutcome = Cancel,
         .token = back.Token()});
    if (outcome == Back) GoBack();
    co_return outcome == Retry || (back.HasHappened() && IsInPage());
}

void SuspendResumePageBase::FollowConnections() {
    auto* manager = TavuServerManager::Current();
    // The home page says itself that there was no server from the beginning.
    const auto wasUnreachable = std::make_shared<bool>(Kind() == NavigationPage::Home);
    connect(manager, &TavuServerManager::activeConnectionChanged, PageScope().Context(),
            [this, manager, wasUnreachable](const std::shared_ptr<TavuNet::TavuDevice>& device) {
                const Server server = manager->PrimaryServer();
                if (!server || device != server) return;
                const bool isUnreachable = IsUnreachable(*server);
                if (isUnreachable && !std::exchange(*wasUnreachable, isUnreachable))
                    LogExceptionIfFaulted(OnPrimaryServerConnectivityLostAsync());
                *wasUnreachable = isUnreachable;
            });

    // What did not come over https may come over plain http, once that is approved. The shell sees to the home page.
    if (IsTavuShell() || Kind() == NavigationPage::Home) return;
    connect(manager, &TavuServerManager::activeConnectionChanged, PageScope().Context(),
            [this, manager](const auto& device, const auto& activated, const auto& deactivated) {
                const bool wasLost = !deactivated || !TavuNet::IsAvailableOrUntested(deactivated->State());
                if (!wasLost || !device->IsAvailable() || TavuNet::IsSecure(*activated)) return;
                if (failedRuns_ > 0) return;  // they load again by themselves
                if (device == manager->PrimaryServer() || device == ServerBehind())
                    LogExceptionIfFaulted(RefreshAsync());
            });
}

/// A failed request tells of the same loss as the connection does: whoever comes later waits for what is under way.
Async::Task<> SuspendResumePageBase::OnPrimaryServerConnectivityLostAsync() {
    if (!lostConnectivity_ || lostConnectivity_->IsDone()) lostConnectivity_ = LeaveLostServerAsync();
    return *lostConnectivity_;
}

/// Goes on with this device's own server or from the home page, unless it was a false alarm.
Async::Task<> SuspendResumePageBase::LeaveLostServerAsync() {
    auto* manager = TavuServerManager::Current();
    if (!IsInPage() || IsMediaPlayerPage() || IsTavuShell() || !NeedsPrimaryServer()) co_return;
    const Server lost = manager->PrimaryServer();
    if (lost && lost->IsAvailable() && co_await lost->IsReachableAsync(manager->AppLifetimeCancellationToken()))
        co_return;
    ServerReturn back(lost, PageScope().Token());  // then nobody needs an answer any more
    back.Ask(lost);
    const Server self = manager->SelfServer();
    const bool isSelfThere = self && self->IsAvailable() && self != lost;
    const bool isAsked = lost && isSelfThere && CanShowPopup();
    auto question = SimpleYesNoDialog(tr("Connection lost"),
                                      tr("The connection to the server was lost. Would you like to browse your local "
                                         "device instead?"));
    question.token = back.Token();
    if (isAsked ? co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes : isSelfThere && !lost) {
        manager->RevertToSelfServer();
        co_return GoHome();
    }
    if (!lost || lost->IsAvailable() || !IsInPage() || Kind() == NavigationPage::Home) co_return;
    if (isAsked) co_return GoHome();  // he knows already that the connection was lost
    if (!lost->IsSelf() && !IsPopupOpen())
        co_await ShowSimpleDialogAsync(tr("Connection lost"),
                                       tr("The connection to the server was lost. Please press OK to select a server "
                                          "from the home page."),
                                       back.Token());
    if (IsInPage() && !back.HasHappened()) GoHome();
}

}  // namespace Tavu
