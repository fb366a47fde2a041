#include "SuspendResumePage.h"

#include <App/Popups/Dialogs.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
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

/// This application's own; null while it does not listen.
Server FindSelfServer() {
    for (const Server& server : TavuServerManager::Current()->AllServers())
        if (server->IsSelf()) return server;
    return nullptr;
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
}

/// Goes on from the home page, unless it was a false alarm.
Async::Task<> SuspendResumePageBase::OnPrimaryServerConnectivityLostAsync() {
    if (isHandlingLostConnectivity_ || IsMediaPlayerPage() || IsTavuShell()) co_return;
    if (co_await TryBrowseLocalDeviceAsync()) co_return;
    const QScopedValueRollback handling(isHandlingLostConnectivity_, true);

    const auto* manager = TavuServerManager::Current();
    const Server server = manager->PrimaryServer();
    if (!server) co_return;
    if (server->IsAvailable())
        co_await server->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                 TavuNet::TavuDevice::TestUntil::OneIsActive,
                                                 manager->AppLifetimeCancellationToken());
    if (server->IsAvailable() || !IsInPage() || Kind() == NavigationPage::Home) co_return;
    if (!server->IsSelf())
        co_await ShowSimpleDialogAsync(tr("Connection lost"),
                                       tr("The connection to the server was lost. Please press OK to select a server "
                                          "from the home page."));
    if (IsInPage()) GoHome();
}

/// Offers this device's own server, while there is one. True when the user goes on with that.
Async::Task<bool> SuspendResumePageBase::TryBrowseLocalDeviceAsync() {
    auto* manager = TavuServerManager::Current();
    const Server lost = manager->PrimaryServer();
    if (isHandlingLostConnectivity_ || !lost || lost->IsSelf() || !FindSelfServer()) co_return false;
    const QScopedValueRollback handling(isHandlingLostConnectivity_, true);

    // The question goes when the server comes back.
    Async::Latest asking(PageScope().Token());
    auto question = SimpleYesNoDialog(tr("Connection lost"),
                                      tr("The connection to the server was lost. Would you like to browse your local "
                                         "device instead?"));
    question.meaning = asking.Begin();
    const QObject context;
    connect(manager, &TavuServerManager::activeConnectionStateChanged, &context, [&] {
        if (lost->IsAvailable()) asking.End();
    });
    if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::No) co_return false;
    manager->SetPrimaryServer(FindSelfServer(), TavuNet::PrimaryServerChangeReason::Fallback,
                              "connection lost: reverting to self");
    GoHome();
    co_return true;
}

}  // namespace Tavu
