#pragma once

#include "ConnectionItemData.h"
#include "LiveServersFacet.h"
#include "RowCommands.h"

#include <App/Pages/Lists/ListDataSource.h>
#include <App/Pages/SuspendResumePage.h>
#include <Net/Devices/TavuServer.h>

namespace Tavu {

struct ServerPageState : PageDataSourceState {
    QString serverId;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("ServerId", serverId);
    }
};

/// The connections of one server.
class ServerPageDataSource : public TavuItemCollectionDataSource<ConnectionItemData> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    using State = ServerPageState;
    State SaveState() const { return {.serverId = server_ ? server_->id : QString()}; }
    bool RestoreState(const State& state);

    Async::Task<> LoadStateAsync(NavigationParameter server, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token) override;
    /// Updates the list from what is known, without a request.
    void ShowKnownConnections();

    /// Null before the first load.
    const std::shared_ptr<TavuNet::TavuServer>& Server() const { return server_; }

protected:
    void SetBreadcrumbs() override;

private:
    std::shared_ptr<TavuNet::TavuServer> server_;
};

/// The page for adding, correcting and testing the addresses of one server.
class ServerPage : public SuspendResumePage<ServerPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::RowCommands* rowCommands READ GetRowCommands CONSTANT)

public:
    using Connection = ConnectionItemData::Connection;

    ServerPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "server"}}; }
    bool IsOpenedWith(const NavigationParameter& parameter) const override;

    void OnUserRefresh() override { liveServers_->LookForServers(); }

protected:
    /// The page stays open when the primary server is lost: the user may want to find out why.
    bool NeedsPrimaryServer() const override { return false; }
    void RegisterPageScope(Async::Scope& scope) override;

private:
    RowCommands* GetRowCommands() const { return rowCommands_.get(); }
    /// Null while none is chosen.
    Connection ChosenConnection() const;

    /// `edited` is null for a new connection.
    Async::Task<> EnterAddressAsync(Connection edited);
    void DeleteConnection();
    Async::Task<> TestConnectionAsync();

    const std::shared_ptr<RowCommands> rowCommands_ = Async::Make<RowCommands>(*Chrome().Commands());
    const std::shared_ptr<LiveServersFacet> liveServers_;
};

}  // namespace Tavu
