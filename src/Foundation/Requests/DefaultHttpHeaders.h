#pragma once

#include <QString>

namespace Tavu {

/// What this device offers to others, apart from controlling players and taking media along.
struct ClientRoles {
    bool isPlayer = false;  ///< others may control it
    bool isServer = false;  ///< it hands on what it took along
};

/// What our headers say of this installation; the machine knows the rest.
struct ClientIdentity {
    QString identifier;
    QString deviceName;
    QString version;
    ClientRoles roles;
};

/// Fills `TavuNet::TavuDefaultHttpHeaders`, before the first request. The display must be known.
void SetDefaultHttpHeaders(const ClientIdentity& client);

/// "controller,sync-target,player,pubsub-player,server"
QString GetXTavuProvidesHeader(ClientRoles roles);

}  // namespace Tavu
