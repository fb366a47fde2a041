#include "ServersPage.h"

#include "ConnectionPopup.h"
#include "ServerPage.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

Async::Task<> ServersPageDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    SetBreadcrumbs();
    return RefreshStateAsync(std::move(token));
}

Async::Task<> ServersPageDataSource::RefreshStateAsync(std::stop_token) {
    ShowKnownServers();
    co_return;
}

void ServersPageDataSource::ShowKnownServers() {
    SmartRefresh(Items(), TavuServerManager::Current()->AllServers(ObsoleteServers::Included),
                 Merge{
                     .key = [](const auto& server) { return server->id; },
                     .rowKey = [](const ServerItemData& row) { return row.Shown()->id; },
                     .make = [](const auto& server) { return Async::Make<ServerItemData>(server); },
                     .update = [](ServerItemData& row, const auto& server) { row.Update(server); },
                 });
    OnPropertiesChanged();
}

bool ServersPageDataSource::HasNoServers() const {
    return std::ranges::all_of(Items(), [](const auto& row) { return row->Shown()->IsSelf(); });
}

bool ServersPageDataSource::IsLoopbackAdapterWarningVisible() const {
    const auto isReachedHere = [](const auto& row) {
        return !row->Shown()->IsSecondary() && std::ranges::any_of(row->Shown()->Connections(), [](const auto& way) {
            return way->address.host() == "127.0.0.1" && way->State() == ConnectionState::Available;
        });
    };
    return !HasNoServers() && std::ranges::none_of(Items(), isReachedHere);
}

void ServersPageDataSource::SetBreadcrumbs() { ShowTrail({NavigationItem(tr("Servers"))}); }

ServersPage::ServersPage()
    : liveServers_(Async::Make<LiveServersFacet>(2s, [this] { DataSource().ShowKnownServers(); })) {
    const auto add = Async::Make<Command>("add", tr("Add a server"), "plus-lg");
    Chrome().Commands()->Add(add);
    AddStandardAppBar(StandardAppBarButton::Refresh);
    AddFacet(liveServers_);
    connect(add.get(), &Command::triggered, this, &ServersPage::AddServer);
    connect(rowCommands_->edit.get(), &Command::triggered, this, &ServersPage::EditServer);
    connect(rowCommands_->remove.get(), &Command::triggered, this, &ServersPage::DeleteServer);
    connect(rowCommands_->test.get(), &Command::triggered, this, [this] { LogExceptionIfFaulted(TestServerAsync()); });
    // This device knows its own address, so that can be neither edited nor deleted.
    connect(rowCommands_.get(), &RowCommands::rowChanged, this, [this] {
        const auto server = ChosenServer();
        for (const auto& command : {rowCommands_->edit, rowCommands_->remove})
            command->SetHidden(!server || server->IsSelf());
    });
}

void ServersPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    rowCommands_->Follow(DataSource().Items(), scope);
}

std::shared_ptr<TavuServer> ServersPage::ChosenServer() const {
    const auto* row = dynamic_cast<ServerItemData*>(rowCommands_->Row());
    return row ? row->Shown() : nullptr;
}

void ServersPage::AddServer() { LogExceptionIfFaulted(AddServerAsync()); }

Async::Task<> ServersPage::AddServerAsync() {
    if (!CanShowPopup()) co_return;
    const auto added = co_await Async::Make<ConnectionPopup>(tr("Add a new server"))->ShowAsync(PageScope().Token());
    DataSource().ShowKnownServers();
    const auto& rows = DataSource().Items();
    const auto row = std::ranges::find(rows, added, [](const auto& each) { return each->Shown(); });
    if (added && row != rows.end()) rowCommands_->Choose(row->get());
}

void ServersPage::EditServer() {
    if (const auto server = ChosenServer())
        LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<ServerPage>(*this, server));
}

void ServersPage::DeleteServer() {
    auto* manager = TavuServerManager::Current();
    const auto server = ChosenServer();
    const bool isPrimary = server && server == manager->PrimaryServer();
    if (server) manager->RemoveServer(server);
    // The next search may find the deleted server again, which must not take over then. A friend's server only stands
    // in until one of the user's own answers.
    if (const auto next = manager->PrimaryServer();
        isPrimary && next && !next->IsSelf() && next->Ownership() != TavuNet::ConnectionOwnership::Shared)
        manager->SetPrimaryServer(next, PrimaryServerChangeReason::Picker, "previous server deleted");
    DataSource().ShowKnownServers();
}

Async::Task<> ServersPage::TestServerAsync() {
    const auto server = ChosenServer();
    if (!server) co_return;
    const ProgressBarScope busy(this);
    const auto test = server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone,
                                                      AppLifetimeStatus::Current()->CancellationToken());
    DataSource().ShowKnownServers();  // shows that the test is running
    co_await test;
    DataSource().ShowKnownServers();
}

}  // namespace Tavu
