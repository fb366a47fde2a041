#pragma once

#include "TavuPlayer.h"
#include "TavuServer.h"

#include <Net/Account/MyTavuAccount.h>

namespace TavuNet {

enum class SharedServers { Included, LeftOut };
enum class ObsoleteServers { Included, LeftOut };

/// The known media servers and players in the order in which they were found, the primary server among them, and the
/// signed-in account. The server manager's own data belong to the main thread; the copies that it publishes can be read
/// on any.
class KnownDevices {
public:
    /// Copies the devices, too.
    KnownDevices(const KnownDevices& other);
    KnownDevices& operator=(const KnownDevices&) = delete;

    const TavuNet::MyTavuAccount& MyTavuAccount() const { return myTavuAccount_; }
    /// The server whose libraries the user sees first; null before the choice.
    std::shared_ptr<TavuServer> PrimaryServer() const { return primaryServer_; }

    /// This application's own server; null while it does not listen.
    std::shared_ptr<TavuServer> SelfServer() const { return selfServer_; }

    /// Id of the primary server or, while there is none, of the last one.
    QString PrimaryServerId() const { return primaryServer_ ? primaryServer_->id : storedPrimaryServerId_; }

    /// This application's own server first, while it listens, then those that are not too old.
    QList<std::shared_ptr<TavuServer>> AllServers(ObsoleteServers obsolete = ObsoleteServers::LeftOut) const;
    /// The servers that belong to the user or the user's home, without this application's own.
    QList<std::shared_ptr<TavuServer>> NonSharedServers() const;
    QList<std::shared_ptr<TavuPlayer>> Players() const { return players_; }

    std::shared_ptr<TavuServer> FindServer(const QString& id, SharedServers shared = SharedServers::Included) const;
    std::shared_ptr<TavuPlayer> FindPlayer(const QString& id) const;
    /// The server with this id or, when there is none, the player.
    std::shared_ptr<TavuDevice> FindDevice(const QString& id) const;
    /// The same device as it is known now. A program can be a server and a player with one id.
    std::shared_ptr<TavuDevice> FindDevice(const TavuDevice& device) const;
    /// The device of this connection as it is known now.
    std::shared_ptr<TavuDevice> FindDevice(const TavuConnection& connection) const;
    /// The first connection of a server to the host of `uri`, whatever scheme and port.
    std::shared_ptr<TavuConnection> GetConnection(const QUrl& uri) const;
    /// The first server with a connection to the host and port of `uri`; null for the account service.
    std::shared_ptr<TavuServer> GetServerForAddress(const QUrl& uri) const;

    bool CanUseServer(const TavuServer& server) const;

protected:
    KnownDevices() = default;

    std::shared_ptr<TavuServer> selfServer_;  ///< null while it does not listen
    QList<std::shared_ptr<TavuServer>> servers_;
    QList<std::shared_ptr<TavuPlayer>> players_;
    std::shared_ptr<TavuServer> primaryServer_;
    QString storedPrimaryServerId_;
    TavuNet::MyTavuAccount myTavuAccount_;
};

}  // namespace TavuNet
