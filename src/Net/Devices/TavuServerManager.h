#pragma once

#include "TavuPlayer.h"
#include "TavuServer.h"

#include <Net/Account/MyTavuAccount.h>

namespace TavuNet {

enum class SharedServers { Included, LeftOut };

/// The media servers and players that are known, in the order in which they came, the primary server among them, and
/// the signed-in account. Main thread only.
class TavuServerManager {
public:
    static inline const QVersionNumber MinimumServerVersion{0, 9, 8, 14};

    TavuServerManager();
    TavuServerManager(const TavuServerManager&) = delete;
    ~TavuServerManager();

    /// The one of this process, null before it was made.
    static TavuServerManager* Current();

    const TavuNet::MyTavuAccount& MyTavuAccount() const { return myTavuAccount_; }
    void SetMyTavuAccount(const TavuNet::MyTavuAccount& account) { myTavuAccount_ = account; }

    /// The one whose libraries the user sees first; null before the choice.
    std::shared_ptr<TavuServer> PrimaryServer() const { return primaryServer_; }
    void SetPrimaryServer(const std::shared_ptr<TavuServer>& server) { primaryServer_ = server; }

    /// Takes the place of the one with the same identifier.
    void AddServer(const std::shared_ptr<TavuServer>& server);
    void AddPlayer(const std::shared_ptr<TavuPlayer>& player);

    /// Without those that are too old.
    QList<std::shared_ptr<TavuServer>> AllServers() const;
    /// Those that are the user's own or belong to his home.
    QList<std::shared_ptr<TavuServer>> NonSharedServers() const;
    QList<std::shared_ptr<TavuPlayer>> Players() const { return players_; }

    std::shared_ptr<TavuServer> FindServer(const QString& id, SharedServers shared) const;
    std::shared_ptr<TavuPlayer> FindPlayer(const QString& id) const;
    /// A server, else a player.
    std::shared_ptr<TavuDevice> FindDevice(const QString& id) const;
    /// The first connection of a server to the host of `uri`, whatever scheme and port.
    std::shared_ptr<TavuConnection> GetConnection(const QUrl& uri) const;

    bool CanUseServer(const TavuServer& server) const;

private:
    QList<std::shared_ptr<TavuServer>> servers_;
    QList<std::shared_ptr<TavuPlayer>> players_;
    std::shared_ptr<TavuServer> primaryServer_;
    TavuNet::MyTavuAccount myTavuAccount_;
};

}  // namespace TavuNet
