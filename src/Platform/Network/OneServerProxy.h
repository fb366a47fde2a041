#pragma once

#include <QHostAddress>
#include <QTcpServer>
#include <QUrl>

#include <functional>

namespace Platform {

/// How to reach a server.
struct Way {
    QByteArray proxy = {};    ///< leads out of the house: "http://proxy.example:3128"; empty for the direct way
    QHostAddress place = {};  ///< where the server's name leads, when nobody needs to look it up
    /// Whether a name may lead to this address, each time that it is looked up. Empty when it may lead anywhere.
    std::function<bool(const QHostAddress&)> mayLeadTo = {};
};

/// The way of a player to one server, and to no other: a proxy on this machine. Over plain HTTP, lists of pieces name
/// the address of each, and a player believes them, as it does the name server. Over HTTPS the certificate confines it,
/// and the proxy takes it to a server whose name no name server needs to know.
class OneServerProxy : public QObject {
public:
    OneServerProxy(const QUrl& server, const Way& way);

    /// "http://127.0.0.1:40123"
    QByteArray Address() const;
    bool LeadsTo(const QUrl& server, const Way& way) const;

private:
    const QUrl server_;
    const Way way_;
    QTcpServer listener_;
};

}  // namespace Platform
