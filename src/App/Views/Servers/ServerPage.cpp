#include "ServerPage.h"

#include "ConnectionPopup.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

std::shared_ptr<TavuServer> GetServer(const NavigationParameter& parameter) {
    const auto* server = std::any_cast<std::shared_ptr<TavuServer>>(&parameter);
    return server ? *server : nullptr;
}

}  // namespace

bool ServerPageDataSource::RestoreState(const State& state) {
    server_ = TavuServerManager::Current()->FindServer(state.serverId);
    if (server_) ShowKnownConnections();
    return server_ != nullptr;
}

Async::Task<> ServerPageDataSource::LoadStateAsync(NavigationParameter server, std::stop_token token) {
    server_ = GetServer(server);
    SetBreadcrumbs();
    return RefreshStateAsync(std::move(token));
}

Async::Task<> ServerPageDataSource::RefreshStateAsync(std::stop_token) {
    ShowKnownConnections();
    co_return;
}

void ServerPageDataSource::ShowKnownConnections() {
    if (!server_) return;
    // The server manager may have a new object for the same server.
    if (auto known = TavuServerManager::Current()->FindServer(server_->id)) server_ = std::move(known);
    auto connections = server_->Connections();
    connections.removeIf([&](const auto& connection) { return IsIdleFallback(*server_, *connection); });
    SmartRefresh(Items(), connections,
                 Merge{
                     .key = [](const auto& connection) { return connection.get(); },
                     .rowKey = [](const ConnectionItemData& row) { return row.Shown().get(); },
                     .make = [](const auto& connection) { return Async::Make<ConnectionItemData>(connection); },
                     .update = [](ConnectionItemData&, const auto&) {},
                 });
}

void ServerPageDataSource::SetBreadcrumbs() {
    if (server_) ShowTrail({NavigationItem(tr("Connections for server %1").arg(server_->name))});
}

ServerPage::ServerPage()
    : liveServers_(Async::Make<LiveServersFacet>(3s, [this] { DataSource().ShowKnownConnections(); })) {
    const auto add = Async::Make<Command>("add", tr("Add a connection"), "plus-lg");
    Chrome().Commands()->Add(add);
    AddStandardAppBar(StandardAppBarButton::Refresh);
    AddFacet(liveServers_);
    connect(add.get(), &Command::triggered, this, [this] { LogExceptionIfFaulted(EnterAddressAsync(nullptr)); });
    connect(rowCommands_->edit.get(), &Command::triggered, this,
            [this] { LogExceptionIfFaulted(EnterAddressAsync(ChosenConnection())); });
    connect(rowCommands_->remove.get(), &Command::triggered, this, &ServerPage::DeleteConnection);
    connect(rowCommands_->test.get(), &Command::triggered, this,
            [this] { LogExceptionIfFaulted(TestConnectionAsync()); });
    // Only addresses that the user has entered can be edited. The others come from the network or the account service.
    connect(rowCommands_.get(), &RowCommands::rowChanged, this, [this] {
        const auto connection = ChosenConnection();
        rowCommands_->edit->SetEnabled(connection && connection->origin == ConnectionOrigin::Manual);
    });
}

bool ServerPage::IsOpenedWith(const NavigationParameter& parameter) const {
    const auto server = GetServer(parameter);
    return server && DataSource().Server() && server->id == DataSource().Server()->id;
}

void ServerPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    rowCommands_->Follow(DataSource().Items(), scope);
}

ServerPage::Connection ServerPage::ChosenConnection() const {
    const auto* row = dynamic_cast<ConnectionItemData*>(rowCommands_->Row());
    return row ? row->Shown() : nullptr;
}

Async::Task<> ServerPage::EnterAddressAsync(Connection edited) {
    if (!CanShowPopup()) co_return;
    co_await Async::Make<ConnectionPopup>(tr("Add a new connection"), DataSource().Server()->id, edited)
        ->ShowAsync(PageScope().Token());
    DataSource().ShowKnownConnections();
}

void ServerPage::DeleteConnection() {
    if (const auto connection = ChosenConnection()) TavuServerManager::Current()->RemoveConnection(connection);
    DataSource().ShowKnownConnections();
}

Async::Task<> ServerPage::TestConnectionAsync() {
    const auto connection = ChosenConnection();
    if (!connection) co_return;
    const ProgressBarScope busy(this);
    co_await AwaitAndIgnoreCancellation(connection->TryTestConnectionAsync(
        TestForce::WhenWorthwhile, AppLifetimeStatus::Current()->CancellationToken()));
    DataSource().ShowKnownConnections();
}

}  // namespace Tavu
