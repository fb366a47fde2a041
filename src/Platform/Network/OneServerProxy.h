#pragma once

#include <Async/Task.h>

#include <QHostAddress>
#include <QTcpServer>
#include <QUrl>

#include <functional>

namespace Platform {

/// How to reach a server.
struct Route {
    QByteArray proxy = {};      ///< the proxy to the internet, "http://user:password@proxy.example:3128"; or empty
    QHostAddress address = {};  ///< the server's address, when its name need not be resolved
    /// Whether the server may have this address, asked each time that its name is resolved. Empty when it may have any.
    std::function<bool(const QHostAddress&)> mayResolveTo = {};
    /// Asked before each request: fails when nobody answers at the address, or another server, which must not get what
    /// the request contains. Empty when a certificate proves who answers, or when nobody knows the server.
    std::function<Async::Task<>()> identify = {};
    QString serverId = {};  ///< whom `identify` expects
};

/// A proxy on this machine through which a player reaches one server, and no other. Playlists name the address of each
/// segment, and a player trusts them, as it trusts DNS. To an HTTPS server there are two ways:
/// - The player asks for a tunnel, and encrypts its requests. The server's name need not be in DNS.
/// - The player sends plain HTTP requests for `ToUnencrypted`, and this proxy encrypts them. So it can read where they
///   go, and the player needs no protocol that opens tunnels, which could lead anywhere.
class OneServerProxy : public QObject {
public:
    OneServerProxy(const QUrl& server, const Route& route);

    /// "http://127.0.0.1:40123"
    QByteArray Address() const;
    bool LeadsTo(const QUrl& server, const Route& route) const;

    static QUrl ToUnencrypted(QUrl address);

private:
    const QUrl server_;
    const Route route_;
    QTcpServer listener_;
};

/// FFmpeg goes past every proxy, this one included, to the hosts in the environment variable "no_proxy". Moves them to
/// "NO_PROXY", which FFmpeg does not read, but Qt and other programs do. Called before there are threads.
void HideProxyExceptionsFromPlayers();

}  // namespace Platform
