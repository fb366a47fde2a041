#pragma once

#include "NetworkPlace.h"

#include <Net/Model/Document.h>

#include <QString>

namespace TavuNet {

class TavuConnection;

/// The only place that decides which requests others may lead to, and which of them get an access token. Any thread,
/// with the servers as they were published last.
///
/// Documents, redirects, timelines and commands name addresses that we then ask, and some of them come from strangers,
/// or from servers that repeat what strangers said. So
///
/// - nobody leads us nearer than he is himself: programs on this machine and devices at home trust whoever asks from
///   there. The servers of the user may name each other, wherever they are;
/// - nobody gives an order to another (`IsOrder`), whether we know that one or not;
/// - only the account service and the servers of the user and his home have requests made in the user's name.
///
/// The account service's media node is everybody's, and takes no token.

/// Whoever names an address.
struct Sender {
    QUrl address = {};  ///< his own; players and controllers speak for none
    QString serverId = {};
    NetworkPlace place = NetworkPlace::Elsewhere;
    bool isTrusted = false;  ///< the account service, or a server of the user or his home
};

/// Whoever sent a document that came over this connection.
Sender SenderOf(const TavuConnection& connection, DocumentSender sender = DocumentSender::Anybody);
/// Whoever answers at this address.
Sender SenderAt(const QUrl& address);
/// Players and controllers are at home, or in the user's hand.
inline const Sender playerOrController{.place = NetworkPlace::HomeNetwork};

struct NamedRequest {
    QUrl address;           ///< empty for a path on the sender's own server
    bool isOrder = false;   ///< what is asked for, or something in it, is one
    QString serverId = {};  ///< said to be at this address
};

enum class Permission {
    Refused,
    WithoutToken,  ///< not in the name of the user, who has a server there
    WithToken,     ///< with the one for that address, if there is any and `AddAccessToken` agrees
};

Permission Judge(const Sender& sender, const NamedRequest& request);
/// Whether anything may be asked of `address`, a complete one or a path.
bool MayLeadTo(const Sender& sender, const QString& address);

/// A server nearby does the work of the account service's media node, with the user's token.
bool MayUseNode(const TavuConnection& sender);

// Names that only a look-up can judge. Friends choose those of their servers themselves, and may let them lead
// elsewhere at any time.

/// Not a name that a stranger may have made: it is a number, or the user, his account or this machine knows it.
bool IsWellKnown(const QUrl& address);
/// As `SenderAt`, with the place that the name leads to just now.
Async::Task<Sender> FindSenderAsync(QUrl address, std::stop_token token);
/// Fails when the address leads nearer than `sender` is.
Async::Task<> CheckWayAsync(Sender sender, QUrl address, std::stop_token token);
/// The same for an address that `Judge` has let pass: only unknown names are left.
Async::Task<> CheckNameAsync(Sender sender, QUrl address, std::stop_token token);

// Access tokens. Only the account client has one in a header, for the account service; all others are the parameter
// "X-Tavu-Token".

/// `url`, asked for over `connection`, gets the token of that connection, or of another one where the device lists
/// both, when
///
/// - it leads to the host of the connection or to the account service,
/// - the other side wants one: players, small servers beside full ones and "/identity" do not,
/// - the account service knows the domain of the server's secure address, where that was merely announced,
/// - nobody else who uses this machine answers at an address that was found here,
/// - nobody can listen in, or the user allowed plain http for this device. The account service never gets it that way.
///
/// Any other address comes back as it is.
QString AddAccessToken(const TavuConnection& connection, const QString& url);

/// Whether `address` has a token that the server at `recipient`, another one, must not learn though it could fetch
/// something there: it is a stranger's, or others could listen in.
bool WouldTellToken(const TavuConnection& recipient, const QString& address);

}  // namespace TavuNet
