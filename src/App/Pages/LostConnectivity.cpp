#include "ServerReturn.h"
#include "SuspendResumePage.h"

#include <App/Popups/Dialogs.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

using TavuNet::LogExceptionIfFaulted;
using TavuNet::TavuServer;
using TavuNet::TavuServerManager;

namespace Tavu {

namespace {

using Server = std::shared_ptr<TavuServer>;

bool IsUnreachable(const TavuServer& server) {
    const auto connection = server.ActiveConnection();
    return !connection || connection->State() == TavuNet::ConnectionState::Unavailable ||
           connection->State() == TavuNet::ConnectionState::Unauthorized;
}

}  // namespace

void SuspendResumePageBase::FollowLossOfPrimaryServer() {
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
                const auto item = parameter_ ? GetItem(*parameter_) : nullptr;
                const auto client = item ? TavuNet::TavuClient::FromItem(*item) : nullptr;
                if (device == manager->PrimaryServer() || (client && client->DeviceId() == device->id))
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
    const Server self = manager->SelfServer();
    const bool isSelfThere = self && self->IsAvailable() && self != lost;
    const bool isAsked = lost && isSelfThere && CanShowPopup();
    if (isSelfThere && (!lost || (isAsked && co_await AskToBrowseLocalDeviceAsync(lost)))) {
        manager->RevertToSelfServer();
        co_return GoHome();
    }
    if (!lost || lost->IsAvailable() || !IsInPage() || Kind() == NavigationPage::Home) co_return;
    if (isAsked) co_return GoHome();  // he knows already that the connection was lost
    ServerReturn back(lost, PageScope().Token());
    back.Ask(lost);
    if (!lost->IsSelf() && !IsPopupOpen())
        co_await ShowSimpleDialogAsync(tr("Connection lost"),
                                       tr("The connection to the server was lost. Please press OK to select a server "
                                          "from the home page."),
                                       back.Token());
    if (IsInPage() && !back.HasHappened()) GoHome();
}

/// The question goes when the server comes back.
Async::Task<bool> SuspendResumePageBase::AskToBrowseLocalDeviceAsync(Server lost) {
    ServerReturn back(lost, PageScope().Token());
    back.Ask(lost);
    auto question = SimpleYesNoDialog(tr("Connection lost"),
                                      tr("The connection to the server was lost. Would you like to browse your local "
                                         "device instead?"));
    question.meaning = back.Token();
    co_return co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes;
}

}  // namespace Tavu
