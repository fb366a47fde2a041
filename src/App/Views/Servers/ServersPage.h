#pragma once

#include "LiveServersFacet.h"
#include "RowCommands.h"
#include "ServerItemData.h"

#include <App/Pages/Lists/ListDataSource.h>
#include <App/Pages/SuspendResumePage.h>
#include <App/Popups/ModelessMessage.h>

namespace Tavu {

/// All known media servers, in the order in which they were found.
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
    /// Updates the list from what is known, without a request.
    void ShowKnownServers();

    /// Whether this device is the only server.
    bool HasNoServers() const;
    /// Whether there are servers, but none that can be reached on this computer.
    bool IsLoopbackAdapterWarningVisible() const;
    ModelessMessageDataSource* LoopbackAdapterWarning() const { return loopbackAdapterWarning_.get(); }

protected:
    void SetBreadcrumbs() override;

private:
    const std::shared_ptr<ModelessMessageDataSource> loopbackAdapterWarning_ = Async::Make<ModelessMessageDataSource>(
        MessageType::Information, tr("No media server is running on this computer."));
};

/// The page that shows how servers are reached, and where the user adds one by its address.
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
    /// The page stays open when the primary server is lost: the user may want to find out why.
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

    const std::shared_ptr<RowCommands> rowCommands_ = Async::Make<RowCommands>(*Chrome().Commands());
    const std::shared_ptr<LiveServersFacet> liveServers_;
};

}  // namespace Tavu
