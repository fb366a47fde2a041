#pragma once

#include <QString>
#include <QUrl>

namespace TavuNet {

class TavuConnection;

/// The only place that gives an access token to an address, as the parameter "X-Tavu-Token". Only the account client
/// has it in a header, for the account service. `url`, asked for over `connection`, gets the token of that connection,
/// or of another one where the device lists both, when
///
/// - it leads to the host of the connection or to the account service,
/// - the other side wants one: players, small servers beside full ones and "/identity" do not,
/// - the account service knows the domain of the server's secure address, where that was merely announced,
/// - nobody else who uses this machine answers at an address that was found here,
/// - nobody can listen in, or the user allowed plain http for this device. The account service never gets it that way.
///
/// Any other address comes back as it is. Any thread, with a copy of the connection.
QString SetAccessTokenIfNecessary(const TavuConnection& connection, const QString& url);

/// Whether `address` has a token that the server at `recipient`, another one, must not learn though it could fetch
/// something there: it is a stranger's, or others could listen in.
bool WouldTellToken(const TavuConnection& recipient, const QString& address);

}  // namespace TavuNet
