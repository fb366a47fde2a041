#pragma once

#include "ServerViewModels.h"

namespace Tavu {

/// Which server the application shows: those to choose from, and what has to be settled with the user before one of
/// them takes over. Main thread only.
class ServerChoice : public BindableBase {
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

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    /// The manager lives longer.
    explicit ServerChoice(TavuNet::TavuServerManager& manager);

    ListModel* ServerList() const { return servers_->KnownServerViewModels().get(); }
    QString PrimaryServerId() const { return manager_.PrimaryServerId(); }
    /// Null while there is none.
    TavuServerViewModel* PrimaryServer() const { return servers_->Find(PrimaryServerId()); }
    /// The one to connect to, when only the user's consent to plain http is missing.
    TavuServerViewModel* ClosedServer() const;
    /// The primary server is not the user's choice, and gives way to that.
    bool IsStandIn() const { return manager_.IsPrimaryServerStandIn(); }
    /// The user's choice, while another one stands in for it; else null.
    TavuServerViewModel* AwaitedServer() const;
    /// There is something that was taken along, and another server is on show.
    bool CanBrowseThisDevice() const;
    bool IsDiscoveryInProgress() const { return manager_.IsDiscoveringServers(); }

    /// For whoever looks at the servers to choose from.
    Q_INVOKABLE void LookForServers();
    /// It may need the user's consent, and a later choice ends it.
    Q_INVOKABLE void SelectServer(const QString& id);
    /// Asks for its address.
    Q_INVOKABLE void AddServer();
    /// Asks for the consent that `closedServer` needs, and goes there.
    Q_INVOKABLE void OpenClosedServer();
    /// Until the server is back.
    Q_INVOKABLE void BrowseThisDevice();

    /// In the network and at the account service.
    Async::Task<> RefreshDevicesAsync();
    /// Starts a relay for a server that cannot be reached directly, and tells the user what that means. True when there
    /// is a way to the server then.
    Async::Task<bool> ActivateRelayConnectionAsync(Server server, std::stop_token token);

signals:
    /// Another one, or news of it.
    void primaryServerChanged();
    void isDiscoveryInProgressChanged();

private:
    void TellOfStandIn(TavuNet::PrimaryServerChangeReason reason) const;
    Async::Task<> LookForServersAsync(std::stop_token token);
    /// Null stays with the present one.
    Async::Task<> TrySetPrimaryServerAsync(Server server);
    Async::Task<> SelectServerAsync(Server server, std::stop_token selection);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<TavuServerViewModelManager> servers_;
    Async::Latest selection_{Token()};
};

}  // namespace Tavu
