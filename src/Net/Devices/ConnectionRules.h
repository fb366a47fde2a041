#pragma once

#include "TavuServerManager.h"

#include <Net/Model/MediaType.h>

/// The rules for connections: which are secure, and which may be used. Main thread; other threads call them with
/// copies.
namespace TavuNet {

/// Whether servers may be reached over plain http, as the user has chosen.
enum class AutoDowngradeToInsecureConnection { Invalid = 0, Never = 1, OnSameNetwork = 2, Always = 3 };

/// The user's choice; set at the start and whenever it changes.
inline std::atomic<AutoDowngradeToInsecureConnection> allowInsecureConnections =
    AutoDowngradeToInsecureConnection::Invalid;

/// This application's own media server, or a loopback address.
bool IsOnThisMachine(const QUrl& address);
/// Nobody can listen in: the address is https, or on this machine.
bool IsSecure(const QUrl& address);
bool IsSecure(const TavuConnection& connection);
/// The address itself proves who answers there: by its certificate, or since it is this application's own server. At
/// any other one, on this machine too, somebody else may have taken the server's place.
bool ProvesRecipient(const QUrl& address);
/// Whether it was found on this machine at a port that another user may have opened, to answer in the name of a server.
bool MayBeOfAnotherUser(const TavuConnection& connection);
bool IsSameHostAs(const TavuConnection& connection, const TavuConnection& other);
bool IsOwnedOrInHome(ConnectionOwnership ownership);
bool IsAvailableOrUntested(ConnectionState state);

/// The server has not been asked yet what it can do.
bool AreUnknown(ConnectionCapabilities capabilities);
/// The server has all capabilities asked for; false while they are unknown.
bool IsSupported(ConnectionCapabilities capabilities, ConnectionCapabilities asked);
bool IsSupported(const TavuConnection& connection, ConnectionCapabilities asked);
bool IsSupported(const TavuDevice& device, ConnectionCapabilities asked);
/// `mediaType` is video, music or photo.
bool CanTranscode(const TavuConnection& connection, MediaType mediaType);

/// The user entered its address, and the account service does not list it. Announcements in the local network do not
/// count, since anybody can send them.
bool WasTypedInByHand(const TavuDevice& device);

/// Whether requests may use a connection, and if not, why. Whether the device answers there is the connection's state.
enum class ConnectionUse {
    Allowed,
    NeedsConsent,        ///< plain http to the primary server: the user is being asked just now
    InsecureNotAllowed,  ///< plain http, which the user's setting excludes: another setting would allow it
    InsecureRefused,     ///< plain http that no setting allows: the server wants https, it is a relay, or anybody could
                         ///< have announced the address
};
/// The only place that decides this: no request and no token goes to a server over a connection that is not allowed
/// here. Any thread, with the device as it was published last.
ConnectionUse JudgeUse(const TavuDevice& device, const TavuConnection& connection,
                       AutoDowngradeToInsecureConnection setting = allowInsecureConnections);
/// Whether `JudgeUse` allows the connection.
bool MayBeAsked(const TavuDevice& device, const TavuConnection& connection);
/// Plain http that is not allowed, so there is no point in testing the connection or waiting for it.
bool IsForbidden(const TavuDevice& device, const TavuConnection& connection);

/// A plain address that may not be used, and is only known so that the user can be asked about it when https fails
/// there.
bool IsIdleFallback(const TavuDevice& device, const TavuConnection& connection);

/// What keeps the user from a server, judged by the present state of all its connections.
enum class ServerAccess {
    Open,                ///< its active connection answers, and may be used
    Untested,            ///< a connection that may be used was not tested yet
    NeedsConsent,        ///< the server answers over plain http, and the user is being asked about that
    NeedsRelay,          ///< no direct connection works; `StartRelayForServerAsync` may help
    InsecureNotAllowed,  ///< running, but only plain http leads there, which the user could allow
    Unauthorized,        ///< the server answers, but refuses us
    Unreachable,
    InsecureDeclined,  ///< as `InsecureNotAllowed`, after the user said no; only in `PrimaryServerFacts`
};
/// Main thread only.
ServerAccess JudgeAccess(const TavuServer& server);

/// Whether the device may be reached over plain http when https fails.
bool AllowDowngradeToInsecureConnection(const TavuDevice& device,
                                        AutoDowngradeToInsecureConnection setting = allowInsecureConnections);
/// The same for requests over this connection, when a document of a secure server contains plain http addresses.
bool AllowDowngradeToInsecureConnection(const TavuDevice& device, const TavuConnection& connection);

/// Answers the request to use a connection that waits for approval. The primary server is reached over plain http only
/// as far as the user has allowed it.
void ApproveChangeRequest(TavuServerManager& manager, const std::shared_ptr<TavuConnection>& connection);

/// Whether the device is in the local network. Its own announcement there outweighs the account service, which takes a
/// VPN for another place. Only the service's word allows plain http, though: anybody can announce a server.
bool IsInLocalNetwork(const TavuDevice& device);
/// Whether the device's local connections come before its remote ones.
bool PrefersLocalConnections(const TavuDevice& device);

/// Whether the server can be reached. `reason` says when its version is too old, whether it can be reached or not.
bool CanBePrimaryServer(const TavuServerManager& manager, const TavuServer& server, QString& reason);

}  // namespace TavuNet
