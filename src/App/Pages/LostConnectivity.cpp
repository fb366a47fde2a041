#include "MessageDialogs.h"
#include "PageFrame.h"
#include "SuspendResumePage.h"

#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/ExceptionText.h>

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
    if (!manager) return;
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

/// Goes on with this device's own server or from the home page, as the user likes.
Async::Task<> SuspendResumePageBase::OnPrimaryServerConnectivityLostAsync() {
    auto* manager = TavuServerManager::Current();
    if (isHandlingLostConnectivity_ || !manager || !IsInPage() || IsMediaPlayerPage() || IsTavuShell()) co_return;
    const QScopedValueRollback handling(isHandlingLostConnectivity_, true);

    const Server server = manager->PrimaryServer();
    if (!server || (!server->IsSelf() && FindSelfServer() && co_await AskForLocalDeviceAsync())) {
        manager->SetPrimaryServer(FindSelfServer(), TavuNet::PrimaryServerChangeReason::Fallback,
                                  "connection lost: reverting to self");
        GoHome();
        co_return;
    }

    if (server->IsAvailable())
        co_await server->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                 TavuNet::TavuDevice::TestUntil::OneIsActive,
                                                 manager->AppLifetimeCancellationToken());
    if (server->IsAvailable() || !IsInPage()) co_return;
    const IPageBase* current = PageNavigation::Current();
    if (current && current->Kind() == NavigationPage::Home) co_return;
    if (!server->IsSelf()) {
        const QString text =
            tr("The connection to the server was lost. Please press OK to select a server from the home page.");
        co_await Frame()->Dialogs().ShowAsync({tr("Connection lost"), text, {tr("OK")}}, PageScope().Token());
    }
    GoHome();
}

/// The question goes when the server comes back.
Async::Task<bool> SuspendResumePageBase::AskForLocalDeviceAsync() {
    auto* manager = TavuServerManager::Current();
    Async::Latest question(PageScope().Token());
    const std::stop_token token = question.Begin();
    const QObject context;
    connect(manager, &TavuServerManager::activeConnectionStateChanged, &context,
            [&](const std::shared_ptr<TavuNet::TavuDevice>& device) {
                if (device == manager->PrimaryServer() && device->IsAvailable()) question.End();
            });
    const QString text =
        tr("The connection to the server was lost. Would you like to browse your local device instead?");
    co_return co_await Frame()->Dialogs().ShowAsync({tr("Connection lost"), text, {tr("Yes"), tr("No")}}, token) == 0;
}

}  // namespace Tavu
