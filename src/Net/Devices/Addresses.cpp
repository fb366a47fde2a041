#include "Addresses.h"

#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Network/NetworkInformation.h>

#include <QRegularExpression>

#include <atomic>

namespace TavuNet {

namespace {

QString secureDirectHostSuffix;
std::atomic<int> selfServerPort = -1;

/// The address in the name of a secure direct host, and the host itself for any other address.
QString FallbackHost(const QUrl& uri) {
    return IsSecureTavuDirectHost(uri) ? ConvertTavuDirectHostToFallbackHost(uri) : uri.host();
}

/// How long scheme and authority of an address are; 0 for a relative one.
qsizetype AuthorityEnd(const QString& address) {
    static const QRegularExpression authority("^[A-Za-z][A-Za-z0-9+.-]*://[^/?#]*");
    return authority.match(address).capturedLength();
}

}  // namespace

void SetSecureDirectHostSuffix(const QString& suffix) { secureDirectHostSuffix = suffix.toLower(); }
void SetSelfServerPort(std::optional<quint16> port) { selfServerPort = port ? *port : -1; }
std::optional<quint16> SelfServerPort() {
    const int port = selfServerPort;
    return port == -1 ? std::nullopt : std::optional(quint16(port));
}

QUrl TryCreateUri(const QString& scheme, const QString& host, int port) {
    QUrl uri;
    uri.setScheme(scheme);
    uri.setHost(host);
    uri.setPort(port);
    if (!uri.scheme().isEmpty() && !uri.host().isEmpty() && IsValidPort(port)) return uri;
    TavuTrace::Error("[UriHelper] - creating uri from invalid parameters: {0}, {1}, {2}", scheme, host, port);
    return {};
}

bool IsHttpsScheme(const QUrl& uri) { return uri.scheme() == "https"; }

bool IsSecureTavuDirectHost(const QUrl& uri) {
    return !secureDirectHostSuffix.isEmpty() && IsHttpsScheme(uri) && uri.host().endsWith(secureDirectHostSuffix);
}

QString ConvertTavuDirectHostToFallbackHost(const QUrl& uri) {
    Invariant::Assert(IsSecureTavuDirectHost(uri), "a secure direct host");
    return uri.host().section('.', 0, 0).replace('-', '.');
}

QHostAddress AddressInHostName(const QUrl& uri) {
    const QString number = IsSecureTavuDirectHost(uri) ? ConvertTavuDirectHostToFallbackHost(uri) : QString();
    return number.count('.') == 3 ? QHostAddress(number) : QHostAddress();  // `QHostAddress` also accepts shorter forms
}

QString DomainOfTavuDirectHost(const QUrl& uri) {
    Invariant::Assert(IsSecureTavuDirectHost(uri), "a secure direct host");
    return uri.host().section('.', 1);
}

bool IsLocalhost(const QUrl& uri) { return IsLocalhost(FallbackHost(uri)); }

bool IsLocalhost(const QString& host) {
    if (host.isEmpty()) return false;
    if (host == "127.0.0.1" || host.compare("localhost", Qt::CaseInsensitive) == 0) return true;
    const auto* network = Platform::NetworkInformation::Current();
    return network && network->HostNames().contains(host, Qt::CaseInsensitive);
}

bool IsSelfServer(const QUrl& uri) { return uri.port() != -1 && uri.port() == selfServerPort && IsLocalhost(uri); }

bool IsPrivateNetworkHost(const QUrl& uri) { return IsPrivateNetworkHost(FallbackHost(uri)); }

bool IsPrivateNetworkHost(const QString& host) {
    if (host.count('.') != 3) return false;  // QHostAddress also takes shorter forms
    const QHostAddress address(host);
    const auto isIn = [&](const char* network, int bits) { return address.isInSubnet(QHostAddress(network), bits); };
    return isIn("10.0.0.0", 8) || isIn("172.16.0.0", 12) || isIn("192.168.0.0", 16);
}

bool IsApipa(const QString& host) { return QHostAddress(host).isInSubnet(QHostAddress("169.254.0.0"), 16); }

bool IsValidPort(int port) { return port >= 0 && port <= 65535; }
bool IsHttp11OrGreater(const QVersionNumber& version) { return version >= QVersionNumber(1, 1); }

QString SafeToString(const QUrl& uri) { return QString::fromLatin1(uri.toEncoded()); }
QString SafeAbsolutePathAndQuery(const QString& address) { return address.mid(AuthorityEnd(address)); }
QString SafeAbsolutePath(const QString& address) { return SafeAbsolutePathAndQuery(address).section('?', 0, 0); }

QString ToRelativeUri(const QString& address) {
    const qsizetype path = AuthorityEnd(address);
    if (path == 0) return address;
    const QString relative = address.mid(path).section('#', 0, 0);
    return relative.startsWith('/') ? relative : '/' + relative;
}

}  // namespace TavuNet
