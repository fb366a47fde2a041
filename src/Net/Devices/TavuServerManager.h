#pragma once

#include "KnownDevices.h"

namespace TavuNet {

/// The one who changes what is known of servers, players and the account. Main thread only.
class TavuServerManager : public KnownDevices {
public:
    static inline const QVersionNumber MinimumServerVersion{0, 9, 8, 14};

    TavuServerManager();
    TavuServerManager(const TavuServerManager&) = delete;
    ~TavuServerManager();

    /// The one of this process, null before it was made.
    static TavuServerManager* Current();

    void SetMyTavuAccount(const TavuNet::MyTavuAccount& account);
    void SetPrimaryServer(const std::shared_ptr<TavuServer>& server);
    /// Takes the place of the one with the same identifier.
    void AddServer(const std::shared_ptr<TavuServer>& server);
    void AddPlayer(const std::shared_ptr<TavuPlayer>& player);

    /// Shows the present state to everyone who makes requests, on whatever thread. The functions above do it
    /// themselves; it is for whoever has changed a device or a connection.
    void Publish() const;
    /// What was published last, a copy that nobody changes; without a manager nothing is known. Any thread.
    static std::shared_ptr<const KnownDevices> Published();
};

}  // namespace TavuNet
