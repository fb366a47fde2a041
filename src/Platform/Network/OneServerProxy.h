#pragma once

#include <QTcpServer>
#include <QUrl>

namespace Platform {

/// The way of a player to one server, and to no other: a proxy for plain HTTP on this machine. Lists of pieces name the
/// address of each, and a player believes them. Over HTTPS the certificate's name does the same.
class OneServerProxy : public QObject {
public:
    /// `proxy` leads out of the house: "http://proxy.example:3128"; empty when the server is reached without one.
    OneServerProxy(const QUrl& server, const QByteArray& proxy);

    /// "http://127.0.0.1:40123"
    QByteArray Address() const;
    bool LeadsTo(const QUrl& server, const QByteArray& proxy) const;

private:
    const QUrl server_;
    const QUrl proxy_;
    QTcpServer listener_;
};

}  // namespace Platform
