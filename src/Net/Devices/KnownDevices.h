#pragma once

#include "TavuPlayer.h"
#include "TavuServer.h"

#include <Net/Account/MyTavuAccount.h>

namespace TavuNet {

enum class SharedServers { Included, LeftOut };
enum class ObsoleteServers { Included, LeftOut };

/// The media servers and players that are known, in the order in which they came, the primary server among them, and
/// the signed-in account. The server manager's own are for the main thread, what it publishes is for any.
class KnownDevices {
public:
    /// Copies the devices, too.
    KnownDevices(const KnownDevices& other);
    KnownDevices& operator=(const KnownDevices&) = delete;

    const TavuNet::MyTavuAccount& MyTavuAccount() const { return myTavuAccount_; }
    /// The one whose libraries the user sees first; null before the choice.
    std::shared_ptr<TavuServer> PrimaryServer() const { return primaryServer_; }

    /// This application's own; null while it does not listen.
    std::shared_ptr<TavuServer> SelfServer() const { return selfServer_; }

    /// Of the primary server, or while there is none, of the one that was it last.
    QString PrimaryServerId() const { return primaryServer_ ? primaryServer_->id : storedPrimaryServerId_; }

    /// This application's own one first, while it listens; then those that are not too old.
    QList<std::shared_ptr<TavuServer>> AllServers(ObsoleteServers obsolete = ObsoleteServers::LeftOut) const;
    /// Those that are the user's own or belong to his home, without this application's.
    QList<std::shared_ptr<TavuServer>> NonSharedServers() const;
    QList<std::shared_ptr<TavuPlayer>> Players() const { return players_; }

    std::shared_ptr<TavuServer> FindServer(const QString& id, SharedServers shared = SharedServers::Included) const;
    std::shared_ptr<TavuPlayer> FindPlayer(const QString& id) const;
    /// A server, else a player.
    std::shared_ptr<TavuDevice> FindDevice(const QString& id) const;
    /// The first connection of a server to the host of `uri`, whatever scheme and port.
    std::shared_ptr<TavuConnection> GetConnection(const QUrl& uri) const;
    /// The first server with a connection to the host and port of `uri`; the account service is none.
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
