#pragma once

#include "LiveServersFacet.h"
#include "RowCommands.h"
#include "ServerItemData.h"

#include <App/Pages/Lists/ListDataSource.h>
#include <App/Pages/SuspendResumePage.h>
#include <App/Popups/ModelessMessage.h>

namespace Tavu {

/// Every media server that is known, in the order in which they came to be known.
class ServersPageDataSource : public TavuItemCollectionDataSource<ServerItemData> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool hasNoServers READ HasNoServers NOTIFY propertiesChanged)
    Q_PROPERTY(bool isLoopbackAdapterWarningVisible READ IsLoopbackAdapterWarningVisible NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ModelessMessageDataSource* loopbackAdapterWarning READ LoopbackAdapterWarning CONSTANT)

public:
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token) override;
    /// Asks nobody.
    void ShowKnownServers();

    /// None but this device.
    bool HasNoServers() const;
    /// Servers there are, but none on this computer.
    bool IsLoopbackAdapterWarningVisible() const;
    ModelessMessageDataSource* LoopbackAdapterWarning() const { return loopbackAdapterWarning_.get(); }

protected:
    void SetBreadcrumbs() override;

private:
    const std::shared_ptr<ModelessMessageDataSource> loopbackAdapterWarning_ =
        Async::Make<ModelessMessageDataSource>(MessageType::Error, tr("No server on this computer can be reached."));
};

/// Where people see how their servers are reached, and add one by its address.
class ServersPage : public SuspendResumePage<ServersPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::RowCommands* rowCommands READ GetRowCommands CONSTANT)

public:
    ServersPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "servers"}}; }

    Q_INVOKABLE void AddServer();

    void OnUserRefresh() override { liveServers_->LookForServers(); }

protected:
    /// People come here to find out why it cannot be reached.
    bool NeedsPrimaryServer() const override { return false; }
    void RegisterPageScope(Async::Scope& scope) override;

private:
    RowCommands* GetRowCommands() const { return rowCommands_.get(); }
    /// Null while none is chosen.
    std::shared_ptr<TavuNet::TavuServer> ChosenServer() const;

    Async::Task<> AddServerAsync();
    void EditServer();
    void DeleteServer();
    Async::Task<> TestServerAsync();

    const std::shared_ptr<RowCommands> rowCommands_ = Async::Make<RowCommands>(*Wishes().Commands());
    const std::shared_ptr<LiveServersFacet> liveServers_;
};

}  // namespace Tavu
