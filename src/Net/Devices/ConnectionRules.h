#pragma once

#include "TavuServerManager.h"

#include <Net/Model/MediaType.h>

/// What may be done with a connection or device, and over which: on the main thread, elsewhere with copies.
namespace TavuNet {

/// May servers be reached over plain http? The user's choice.
enum class AutoDowngradeToInsecureConnection { Invalid = 0, Never = 1, OnSameNetwork = 2, Always = 3 };

/// What the user chose; set at the start and when he changes his mind.
inline std::atomic<AutoDowngradeToInsecureConnection> allowInsecureConnections =
    AutoDowngradeToInsecureConnection::Invalid;

/// This application's own media server, or a loopback address.
bool IsOnThisMachine(const QUrl& address);
/// Nobody can listen in: https, or the way does not leave this machine.
bool IsSecure(const QUrl& address);
bool IsSecure(const TavuConnection& connection);
/// Whether it was found on this machine, where anybody who uses it may answer in the name of any server.
bool MayBeOfAnotherUser(const TavuConnection& connection);
bool IsSameHostAs(const TavuConnection& connection, const TavuConnection& other);
bool IsOwnedOrInHome(ConnectionOwnership ownership);
bool IsAvailableOrUntested(ConnectionState state);

/// Nobody has asked the server yet what it can do.
bool AreUnknown(ConnectionCapabilities capabilities);
/// Everything asked for is there; false while nobody knows.
bool IsSupported(ConnectionCapabilities capabilities, ConnectionCapabilities asked);
bool IsSupported(const TavuConnection& connection, ConnectionCapabilities asked);
bool IsSupported(const TavuDevice& device, ConnectionCapabilities asked);
/// For video, music or photos.
bool CanTranscode(const TavuConnection& connection, MediaType mediaType);

/// We know it from the user, and not from the account service. What is announced in its name changes nothing: anybody
/// can do that.
bool WasTypedInByHand(const TavuDevice& device);

/// Whether requests may take a connection, and if not, why. Whether anybody answers there is its state.
enum class ConnectionUse {
    Allowed,
    NeedsConsent,        ///< plain http to the primary server: the user is being asked just now
    InsecureNotAllowed,  ///< plain http, which the user's setting excludes: another setting would allow it
    InsecureRefused,     ///< plain http that no setting allows: the server wants https, it is a relay, or anybody could
                         ///< have announced the address
};
/// The one place that decides it; servers get no request, and no token, over any other. Any thread, with the device as
/// it was published last.
ConnectionUse JudgeUse(const TavuDevice& device, const TavuConnection& connection,
                       AutoDowngradeToInsecureConnection setting = allowInsecureConnections);
/// The same as yes or no.
bool MayBeAsked(const TavuDevice& device, const TavuConnection& connection);
/// Plain http that is not allowed, so that nobody needs to wait for it, or to test it.
bool IsForbidden(const TavuDevice& device, const TavuConnection& connection);

/// What stands between the user and a server, by what is known of all its connections now.
enum class ServerAccess {
    Open,                ///< its active connection answers, and may be used
    Untested,            ///< a connection that may be used was not tested yet
    NeedsConsent,        ///< it answers over plain http, and the user is being asked about that
    NeedsRelay,          ///< no direct connection works; `StartRelayForServerAsync` may help
    InsecureNotAllowed,  ///< it shows itself in the network, but only plain http leads there: the user could allow that
    Unauthorized,        ///< it is there, and refuses us
    Unreachable,
    InsecureDeclined,  ///< as `InsecureNotAllowed`, after the user said no; only in `PrimaryServerFacts`
};
/// Main thread only.
ServerAccess JudgeAccess(const TavuServer& server);

/// Whether the device may be reached over plain http when https fails.
bool AllowDowngradeToInsecureConnection(const TavuDevice& device,
                                        AutoDowngradeToInsecureConnection setting = allowInsecureConnections);
/// The same for what is asked over this connection, when a document of a secure server names a plain address, too.
bool AllowDowngradeToInsecureConnection(const TavuDevice& device, const TavuConnection& connection);

/// Answers the request to use a connection that waits for approval. The primary server is reached over plain http only
/// as far as the user has allowed it.
void ApproveChangeRequest(TavuServerManager& manager, const std::shared_ptr<TavuConnection>& connection);

/// Whether the device stands in the local network. What was heard there outweighs what the account service says, which
/// takes a VPN for another place. Only the service can allow plain http by that, though: anybody can announce a server.
bool IsInLocalNetwork(const TavuDevice& device);
/// Whether the device's local connections come before its remote ones.
bool PrefersLocalConnections(const TavuDevice& device);

/// Whether the server can be reached. `reason` becomes what speaks against a server that is too old, reached or not.
bool CanBePrimaryServer(const TavuServerManager& manager, const TavuServer& server, QString& reason);

}  // namespace TavuNet
