#pragma once

#include "ServerViewModels.h"

#include <App/Pages/ServerConsent.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/MyTavuDiscovery.h>

namespace Tavu {

/// The choice of the primary server, which the application shows: the servers to choose from, and the questions that
/// the user has to answer before one of them takes over. Main thread only.
class ServerChoice : public BindableBase, public IServerConsent {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* servers READ ServerList CONSTANT)
    Q_PROPERTY(QString primaryServerId READ PrimaryServerId NOTIFY primaryServerChanged)
    Q_PROPERTY(Tavu::TavuServerViewModel* primaryServer READ PrimaryServer NOTIFY primaryServerChanged)
    Q_PROPERTY(Tavu::TavuServerViewModel* closedServer READ ClosedServer NOTIFY primaryServerChanged)
    Q_PROPERTY(Tavu::TavuServerViewModel* awaitedServer READ AwaitedServer NOTIFY primaryServerChanged)
    Q_PROPERTY(bool isStandIn READ IsStandIn NOTIFY primaryServerChanged)
    Q_PROPERTY(bool canBrowseThisDevice READ CanBrowseThisDevice NOTIFY primaryServerChanged)
    Q_PROPERTY(bool isDiscoveryInProgress READ IsDiscoveryInProgress NOTIFY isDiscoveryInProgressChanged)
    Q_PROPERTY(bool isListMissing READ IsListMissing NOTIFY isDiscoveryInProgressChanged)

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    /// The manager lives longer.
    explicit ServerChoice(TavuNet::TavuServerManager& manager);

    ListModel* ServerList() const { return servers_->KnownServerViewModels().get(); }
    QString PrimaryServerId() const { return manager_.PrimaryServerId(); }
    /// Null while there is none.
    TavuServerViewModel* PrimaryServer() const { return servers_->Find(PrimaryServerId()); }
    /// The server that would be the primary one if the user allowed plain HTTP; null when there is none.
    TavuServerViewModel* ClosedServer() const;
    /// Whether the primary server only stands in for the user's choice until that can be reached.
    bool IsStandIn() const { return manager_.IsPrimaryServerStandIn(); }
    /// The user's choice, while another one stands in for it, or there is no primary server yet; else null.
    TavuServerViewModel* AwaitedServer() const;
    /// Whether this device is shown only because there is no server. Its own photos do not replace one, but synced
    /// items do.
    bool IsServerMissing() const;
    /// Whether this device has synced items, and another server is shown.
    bool CanBrowseThisDevice() const;
    bool IsDiscoveryInProgress() const { return manager_.IsDiscoveringServers(); }
    /// The account service's list of the user's servers. Tavu may know some of them without it.
    TavuNet::AccountListState AccountList() const;
    bool IsListMissing() const { return AccountList() == TavuNet::AccountListState::Missing; }

    /// Sorts the list and searches for more servers. Called when the list is opened.
    void LookForServers();
    /// Makes this the primary server. That may need answers from the user, or wait for the server. A later choice
    /// cancels it, and so does a user who goes on with the present server.
    Q_INVOKABLE void SelectServer(const QString& id);
    /// Asks for the address of a server. One that was known already is selected.
    Q_INVOKABLE void AddServer();
    /// Asks for the consent that `closedServer` needs, and makes it the primary server.
    Q_INVOKABLE void OpenClosedServer();
    Async::Task<> AskToConnectAsync(Server server) override { return TrySetPrimaryServerAsync(std::move(server)); }
    /// Why a server cannot be used that was just asked: what its row in the list says, and whether it has refused us.
    QString ExplainFailure(const TavuNet::TavuServer& server) const;
    /// Whether the user is on a page that would close if the primary server changed. Nothing asks for consent there.
    void SetPageOpen(bool isOpen);
    /// Shows this device until the chosen server is back.
    Q_INVOKABLE void BrowseThisDevice();

    /// Searches for servers in the network and at the account service.
    Async::Task<> RefreshDevicesAsync();
    /// Starts a relay for a server that cannot be reached directly, and tells the user what that means. True when there
    /// is a way to the server then.
    Async::Task<bool> ActivateRelayConnectionAsync(Server server, std::stop_token token);

signals:
    /// The primary server is another one, or has changed.
    void primaryServerChanged();
    void isDiscoveryInProgressChanged();

private:
    void OnPresentServerUsed();
    void TellOfStandIn(TavuNet::PrimaryServerChangeReason reason) const;
    Async::Task<> AddServerAsync();
    Async::Task<> LookForServersAsync(std::stop_token token);
    /// Null keeps the present server.
    Async::Task<> TrySetPrimaryServerAsync(Server server);
    Async::Task<> SelectServerAsync(Server server, std::stop_token selection);
    Async::Task<> UseServerAsync(Server server, std::stop_token selection);
    Async::Task<> OpenInsecurelyAsync(Server server, TavuNet::AutoDowngradeToInsecureConnection setting,
                                      std::stop_token selection);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<TavuServerViewModelManager> servers_;
    Async::Latest selection_{Token()};
    QString selectedId_;  ///< the server of the last selection
};

}  // namespace Tavu
