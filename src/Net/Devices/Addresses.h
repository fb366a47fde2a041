#pragma once

#include <QHostAddress>
#include <QUrl>
#include <QVersionNumber>

#include <optional>

/// What an address tells about where it leads, and how it is written. Any thread.
namespace TavuNet {

/// The account service gives each server a name with a certificate, which begins with the server's IPv4 address:
/// "192-168-1-20.<more>" and this suffix, leading dot included. Said once, at the start, from the installation's
/// settings; without it no address is such a name.
void SetSecureDirectHostSuffix(const QString& suffix);

/// Where this application's own media server listens; nowhere unless said.
void SetSelfServerPort(std::optional<quint16> port);
std::optional<quint16> SelfServerPort();

/// "http://10.0.0.2:32400"; invalid when the parts make no address. The host can be an IPv6 address.
QUrl TryCreateUri(const QString& scheme, const QString& host, int port);

bool IsHttpsScheme(const QUrl& uri);
bool IsSecureTavuDirectHost(const QUrl& uri);
/// The address that the name of a secure direct host begins with: "192.168.1.20".
QString ConvertTavuDirectHostToFallbackHost(const QUrl& uri);
/// The same as a number, which is null for any other address. Whoever connects to it needs no name server: that of the
/// internet may be out of reach, and some routers hide what lies in their own network.
QHostAddress NumberInName(const QUrl& uri);
/// What follows it, which is one server's own.
QString DomainOfTavuDirectHost(const QUrl& uri);

/// This machine, by whichever of its names and addresses.
bool IsLocalhost(const QUrl& uri);
bool IsLocalhost(const QString& host);
/// This application's own media server.
bool IsSelfServer(const QUrl& uri);

/// In one of the IPv4 ranges for private networks; loopback and link-local addresses are not.
bool IsPrivateNetworkHost(const QUrl& uri);
bool IsPrivateNetworkHost(const QString& host);
/// An IPv4 address that a machine gave itself because nobody else did.
bool IsApipa(const QString& host);

bool IsValidPort(int port);
bool IsHttp11OrGreater(const QVersionNumber& version);

/// For log lines and for joining addresses: with the escapes that it was given.
QString SafeToString(const QUrl& uri);
// These cut texts, since QUrl would write parts of them anew, and twice-escaped paths must reach a server unchanged.
QString SafeAbsolutePathAndQuery(const QString& address);
QString SafeAbsolutePath(const QString& address);
/// Path and query of an absolute address; any other text as it is.
QString ToRelativeUri(const QString& address);

}  // namespace TavuNet
