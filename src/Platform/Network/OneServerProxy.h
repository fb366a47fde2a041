#pragma once

#include <QHostAddress>
#include <QTcpServer>
#include <QUrl>

#include <functional>

namespace Platform {

/// How to reach a server.
struct Route {
    QByteArray proxy = {};  ///< the proxy to the internet, "http://proxy.example:3128"; empty for a direct connection
    QHostAddress address = {};  ///< the server's address, when its name need not be resolved
    /// Whether the server may have this address, asked each time that its name is resolved. Empty when it may have any.
    std::function<bool(const QHostAddress&)> mayResolveTo = {};
};

/// A proxy on this machine through which a player reaches one server, and no other. Over plain HTTP, playlists name the
/// address of each segment, and a player trusts them, as it trusts DNS. Over HTTPS the certificate restricts the
/// player, and the proxy leads it to a server whose name need not be in DNS.
class OneServerProxy : public QObject {
public:
    OneServerProxy(const QUrl& server, const Route& route);

    /// "http://127.0.0.1:40123"
    QByteArray Address() const;
    bool LeadsTo(const QUrl& server, const Route& route) const;

private:
    const QUrl server_;
    const Route route_;
    QTcpServer listener_;
};

}  // namespace Platform
