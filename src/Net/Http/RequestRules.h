#pragma once

#include "NetworkPlace.h"

#include <Net/Model/Document.h>

#include <QString>

namespace TavuNet {

class TavuConnection;

/// The only place that decides which addresses named by other devices we request, and which requests get an access
/// token. Any thread, with the servers as they were published last.
///
/// Documents, redirects, timelines and commands contain addresses that we then request. Some of them come from
/// strangers, or from servers that repeat what strangers said. Therefore
///
/// - a referrer must not name an address that is nearer to us than the referrer itself: programs on this machine and
///   devices in the home network trust requests that come from there. The user's servers may name each other, wherever
///   they are;
/// - a referrer must not name a command (`IsCommand`) to another server, whether we know that server or not;
/// - only the account service and the servers of the user and the home can cause requests to other known servers with
///   the user's token.
///
/// The account service's media node is open to everybody and takes no token.

/// The device or service that named an address to us.
struct Referrer {
    QUrl address = {};  ///< the referrer's own; empty for players and controllers
    QString serverId = {};
    NetworkPlace place = NetworkPlace::Elsewhere;
    bool isTrusted = false;  ///< the account service, or a server of the user or the home
};

/// The server of this connection, as the one that names the addresses in its documents.
Referrer ReferrerOf(const TavuConnection& connection, DocumentSender sender = DocumentSender::Anybody);
/// The device at this address, as the one that names the addresses in its answers.
Referrer ReferrerAt(const QUrl& address);
/// Stands for all players and controllers: they are in the home network, or the user is holding them.
inline const Referrer playerOrController{.place = NetworkPlace::HomeNetwork};

struct NamedRequest {
    QUrl address;            ///< empty for a path on the referrer's own server
    bool isCommand = false;  ///< the address, or one within the object that it belongs to, is a command
    QString serverId = {};   ///< the server that is said to be at this address
};

enum class Permission {
    Refused,
    WithoutToken,  ///< a known server is there, for which the referrer may not use the user's token
    WithToken,     ///< with the token for that address, if there is one and `AddAccessToken` allows it
};

Permission Judge(const Referrer& referrer, const NamedRequest& request);
/// Whether we may request `address`, a complete one or a path on the referrer's server.
bool MayLeadTo(const Referrer& referrer, const QString& address);

/// Whether the referrer may name addresses on the account service's media node that we then request from a server
/// nearby instead, with the user's token.
bool MayUseNode(const TavuConnection& referrer);

// Host names that have to be resolved before they can be judged. Friends choose the names of their servers themselves,
// and can point them to another address at any time.

/// Whether the host needs no look-up: it is an IP address, or a name that the user, the account service or this machine
/// has chosen, and no stranger.
bool IsWellKnown(const QUrl& address);
/// Like `ReferrerAt`, with the place of the address that the host name resolves to now.
Async::Task<Referrer> FindReferrerAsync(QUrl address, std::stop_token token);
/// Resolves the host name and fails when the address is nearer than `referrer`.
Async::Task<> CheckNotNearerAsync(Referrer referrer, QUrl address, std::stop_token token);
/// The same for an address that `Judge` has allowed: only names that are not well known are left to check.
Async::Task<> CheckNameAsync(Referrer referrer, QUrl address, std::stop_token token);

// Access tokens are sent in the parameter "X-Tavu-Token". Only the account client sends the account service's token in
// a header.

/// `url`, asked for over `connection`, gets the token of that connection, or of another one where the device lists
/// both, when
///
/// - it leads to the host of the connection or to the account service,
/// - the recipient uses one: players, secondary servers and "/identity" do not,
/// - in case the server's secure address was merely announced in the network: the account service has confirmed its
///   domain,
/// - the address was not found on this machine, where a program of another user may answer,
/// - nobody can listen in, or the user has allowed plain http for this device. The account service never gets its token
///   over plain http,
/// - over plain http: the device has proved that it is there (`TavuConnection::IsIdentified`).
///
/// Any other address comes back as it is.
QString AddAccessToken(const TavuConnection& connection, const QString& url);
/// Whether requests over this connection have to wait until the device has proved that it is there.
bool MustBeIdentified(const TavuConnection& connection);

/// Whether `address`, which the server at `recipient` is to fetch from another server, contains a token that this
/// server must not learn: it belongs to a stranger, or others could listen in.
bool WouldTellToken(const TavuConnection& recipient, const QString& address);

}  // namespace TavuNet
