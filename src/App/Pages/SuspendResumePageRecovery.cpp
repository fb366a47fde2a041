#include "ServerConsent.h"
#include "ServerReturn.h"
#include "SuspendResumePage.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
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
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

// How `SuspendResumePageBase` reacts to errors. A page whose load failed loads again as soon as its server can be
// reached, or when the user wants to. When the primary server stays away, the user is taken to the home page.

using TavuNet::LogExceptionIfFaulted;
using TavuNet::LogExceptionIfThrown;
using TavuNet::TavuServer;
using TavuNet::TavuServerManager;

namespace Tavu {

namespace {

using Server = std::shared_ptr<TavuServer>;

/// The device on whose connection the request failed; null when the exception does not name one.
std::shared_ptr<TavuNet::TavuDevice> GetDevice(const std::exception_ptr& failure) {
    const auto* manager = TavuServerManager::Current();
    try {
        std::rethrow_exception(failure);
    } catch (const TavuNet::TavuHttpException& exception) {
        return exception.connection ? manager->FindDevice(*exception.connection) : nullptr;
    } catch (...) {
        return nullptr;
    }
}

bool IsUnreachable(const TavuServer& server) {
    const auto connection = server.ActiveConnection();
    return !connection || connection->State() == TavuNet::ConnectionState::Unavailable ||
           connection->State() == TavuNet::ConnectionState::Unauthorized;
}

}  // namespace

/// The server that the data of the page comes from.
Server SuspendResumePageBase::ServerBehind() const {
    return Tavu::ServerBehind(parameter_ ? GetItem(*parameter_) : nullptr);
}

Async::Task<> SuspendResumePageBase::GetStateAsync(Work work, Hooks hooks) {
    std::exception_ptr failure;
    bool isAgain = false, wasBack = false;
    do {
        const ServerReturn back(ServerBehind());
        LogExceptionIfThrown([&] { (this->*hooks.begin)(); });
        failure = co_await TryAsync(work, failure);
        if (Token().stop_requested()) co_return;  // the page is closed, and the objects that it uses may be destroyed
        LogExceptionIfThrown([&] { (this->*(failure ? hooks.error : hooks.end))(); });
        if (!failure) break;
        ++failedRuns_;
        const auto end = qScopeGuard([this] { --failedRuns_; });
        // The server may have been asked at an address that is out of date, or while it was away for a moment. Then try
        // again without a question, but only once.
        const bool isBack = !wasBack && (back.HasHappened() || co_await IsThereAsync(failure));
        wasBack = wasBack || isBack;
        isAgain = isBack && IsInPage() && !TavuNet::IsOperationCanceledException(failure);
        if (!isAgain) isAgain = co_await RecoverAsync(failure);
    } while (isAgain);
}

/// Returns the failure, or null after a success.
Async::Task<std::exception_ptr> SuspendResumePageBase::TryAsync(Work work, std::exception_ptr lastFailure) {
    try {
        if (lastFailure && !co_await CanRetryAsync(lastFailure)) co_return lastFailure;
        const ProgressBarScope busy(this);
        // The data source cancels its requests when its last owner releases it. This coroutine keeps the page alive,
        // and the page owns the data source. So once the page has no other owner, it only keeps the data source in
        // memory, and does not own it any more.
        const std::stop_callback letGo(Token(), [this] {
            dataSource_ = std::shared_ptr<PageDataSource>(dataSource_->KeepAlive(), dataSource_.get());
        });
        co_await work();
        co_return nullptr;
    } catch (...) {
        const auto failure = std::current_exception();
        if (!TavuNet::IsOperationCanceledException(failure))
            Trace().Error("Loading state threw {0}", TavuNet::GetTypesAndMessage(failure));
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

Async::Task<bool> SuspendResumePageBase::IsThereAsync(std::exception_ptr failure) {
    const auto server = ServerBehind();
    if (!server || !IsInPage() || !IsUnanswered(failure)) co_return false;
    const ProgressBarScope busy(this);
    co_return co_await server->IsReachableAsync(PageScope().Token());
}

/// Tells the user about the failure. Returns whether to try again.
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
    // The home page has no page before it.
    const bool isHome = Kind() == NavigationPage::Home;
    const auto other = isHome ? std::pair(tr("Cancel"), Cancel) : std::pair(tr("Back"), Back);
    const auto server = ServerBehind();
    // Trying again does not help where plain http is not allowed.
    auto* consent = IServerConsent::For(server);
    ServerReturn back(server, PageScope().Token());
    back.Ask(server);
    const auto outcome = co_await Dialogs::AskAsync<PageLoadingErrorDialogOutcome>(
        {.name = isHome ? "MainPageConnectionErrorDialog" : "PageLoadingErrorDialog",
         .title = title,
         .content = FailureText(failure, server ? server->name : QString()),
         .commands = {consent ? std::pair(tr("Connect"), Retry) : std::pair(tr("Retry"), Retry), other},
         .defaultOutcome = Cancel,
         .token = back.Token()});
    if (outcome == Back) GoBack();
    if (outcome == Retry && consent) co_await consent->AskToConnectAsync(server).Ended();
    co_return outcome == Retry || (back.HasHappened() && IsInPage());
}

void SuspendResumePageBase::FollowConnections() {
    auto* manager = TavuServerManager::Current();
    // On the home page, a server that was away from the beginning is no loss: the page itself says so.
    const auto wasUnreachable = std::make_shared<bool>(Kind() == NavigationPage::Home);
    Platform::Listen(manager, &TavuServerManager::activeConnectionChanged, PageScope().Context(),
                     [this, manager, wasUnreachable](const std::shared_ptr<TavuNet::TavuDevice>& device) {
                         const Server server = manager->PrimaryServer();
                         if (!server || device != server) return;
                         const bool isUnreachable = IsUnreachable(*server);
                         if (isUnreachable && !std::exchange(*wasUnreachable, isUnreachable))
                             LogExceptionIfFaulted(OnPrimaryServerConnectivityLostAsync());
                         *wasUnreachable = isUnreachable;
                     });

    // Requests that failed over HTTPS may work over plain HTTP, once the user has approved that. The shell refreshes
    // the home page.
    if (IsTavuShell() || Kind() == NavigationPage::Home) return;
    Platform::Listen(manager, &TavuServerManager::activeConnectionChanged, PageScope().Context(),
                     [this, manager](const auto& device, const auto& activated, const auto& deactivated) {
                         const bool wasLost = !deactivated || !TavuNet::IsAvailableOrUntested(deactivated->State());
                         if (!wasLost || !device->IsAvailable() || TavuNet::IsSecure(*activated)) return;
                         if (failedRuns_ > 0) return;  // failed loads try again by themselves
                         if (device == manager->PrimaryServer() || device == ServerBehind())
                             LogExceptionIfFaulted(RefreshAsync());
                     });
}

/// A failed request and the connection report the same loss: the later of them waits for the reaction that is under
/// way.
Async::Task<> SuspendResumePageBase::OnPrimaryServerConnectivityLostAsync() {
    if (!lostConnectivity_ || lostConnectivity_->IsDone()) lostConnectivity_ = LeaveLostServerAsync();
    return *lostConnectivity_;
}

/// Takes the user to this device's own server or to the home page, unless the server still answers.
Async::Task<> SuspendResumePageBase::LeaveLostServerAsync() {
    auto* manager = TavuServerManager::Current();
    if (!IsInPage() || IsMediaPlayerPage() || IsTavuShell() || !NeedsPrimaryServer()) co_return;
    const Server lost = manager->PrimaryServer();
    if (lost && lost->IsAvailable() && co_await lost->IsReachableAsync(manager->AppLifetimeCancellationToken()))
        co_return;
    ServerReturn back(lost, PageScope().Token());  // its token closes the dialogs when the server is back
    back.Ask(lost);
    const Server self = manager->SelfServer();
    const bool isSelfThere = self && self->IsAvailable() && self != lost;
    const bool isAsked = lost && isSelfThere && CanShowPopup();
    auto question = SimpleYesNoDialog(tr("Connection lost"),
                                      tr("The connection to %1 was lost. Would you like to browse your local device "
                                         "instead?")
                                          .arg(lost ? lost->name : QString()));
    question.token = back.Token();
    if (isAsked ? co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes : isSelfThere && !lost) {
        manager->RevertToSelfServer();
        co_return GoHome();
    }
    if (!lost || lost->IsAvailable() || !IsInPage() || Kind() == NavigationPage::Home) co_return;
    if (isAsked) co_return GoHome();  // the question has already said that the connection was lost
    if (!lost->IsSelf() && !IsPopupOpen())
        co_await ShowSimpleDialogAsync(tr("Connection lost"),
                                       tr("The connection to %1 was lost. Please press OK to select a server from the "
                                          "home page.")
                                           .arg(lost->name),
                                       back.Token());
    if (IsInPage() && !back.HasHappened()) GoHome();
}

}  // namespace Tavu
