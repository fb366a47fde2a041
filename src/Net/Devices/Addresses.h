#pragma once

#include <QHostAddress>
#include <QUrl>
#include <QVersionNumber>

#include <optional>

/// Tells what kind of host an address leads to, and converts addresses to and from text. Any thread.
namespace TavuNet {

/// The account service gives each server a host name with a certificate: the server's IPv4 address, a domain of its own
/// and this suffix, as in "192-168-1-20.<more>". The suffix includes its leading dot. It is set once, at the start,
/// from the installation's settings; without it no host counts as a secure direct host.
void SetSecureDirectHostSuffix(const QString& suffix);

/// The port at which this application's own media server listens; none while it does not.
void SetSelfServerPort(std::optional<quint16> port);
std::optional<quint16> SelfServerPort();

/// "http://10.0.0.2:32400"; invalid when the parts make no address. The host can be an IPv6 address.
QUrl TryCreateUri(const QString& scheme, const QString& host, int port);

bool IsHttpsScheme(const QUrl& uri);
bool IsSecureTavuDirectHost(const QUrl& uri);
/// The address that the name of a secure direct host begins with: "192.168.1.20".
QString ConvertTavuDirectHostToFallbackHost(const QUrl& uri);
/// The same as a `QHostAddress`, which is null for any other host. It can be connected to without a DNS lookup: the
/// internet's name servers may be out of reach, and some routers filter names that lead to local addresses.
QHostAddress AddressInHostName(const QUrl& uri);
/// The part of the name after the address, which belongs to one server only.
QString DomainOfTavuDirectHost(const QUrl& uri);

/// This machine, by any of its names and addresses.
bool IsLocalhost(const QUrl& uri);
bool IsLocalhost(const QString& host);
/// This application's own media server.
bool IsSelfServer(const QUrl& uri);

/// In one of the IPv4 ranges for private networks; loopback and link-local addresses are not.
bool IsPrivateNetworkHost(const QUrl& uri);
bool IsPrivateNetworkHost(const QString& host);
/// A link-local IPv4 address, which a machine gives itself when no DHCP server answers.
bool IsApipa(const QString& host);

bool IsValidPort(int port);
bool IsHttp11OrGreater(const QVersionNumber& version);

/// The address with its escapes as they were given, for log lines and for joining addresses.
QString SafeToString(const QUrl& uri);
// These work on text, since QUrl would change escapes, and twice-escaped paths must reach a server unchanged.
QString SafeAbsolutePathAndQuery(const QString& address);
QString SafeAbsolutePath(const QString& address);
/// Path and query of an absolute address; any other text as it is.
QString ToRelativeUri(const QString& address);

}  // namespace TavuNet
