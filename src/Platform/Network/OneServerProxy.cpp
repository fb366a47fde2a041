#include "OneServerProxy.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace Platform {

namespace {

constexpr int LongestHead = 64 * 1024;
/// What waits for a player that has enough for now.
constexpr qint64 MostWaiting = 1024 * 1024;
constexpr int HttpPort = 80;

bool IsSameServer(const QUrl& one, const QUrl& other) {
    return one.scheme() == other.scheme() && one.host() == other.host() && one.port(HttpPort) == other.port(HttpPort);
}

/// One request: the connection ends with its answer, so that no other request comes after it.
class Passage : public QObject {
public:
    Passage(QTcpSocket* player, QUrl server, QUrl proxy)
        : QObject(player), player_(*player), server_(std::move(server)), proxy_(std::move(proxy)) {
        upstream_.setProxy(QNetworkProxy::NoProxy);
        upstream_.setReadBufferSize(MostWaiting);
        connect(player, &QTcpSocket::readyRead, this, &Passage::TakeRequest);
        connect(player, &QTcpSocket::disconnected, player, &QObject::deleteLater);
        connect(player, &QTcpSocket::bytesWritten, this, &Passage::PassOn);
        connect(&upstream_, &QTcpSocket::readyRead, this, &Passage::PassOn);
        connect(&upstream_, &QTcpSocket::stateChanged, this, &Passage::PassOn);
    }
    ~Passage() override { upstream_.disconnect(); }

private:
    void TakeRequest() {
        const QByteArray news = player_.readAll();
        if (isUnderWay_) return;
        head_ += news;
        const auto end = head_.indexOf("\r\n\r\n");
        if (end < 0 && head_.size() < LongestHead) return;
        isUnderWay_ = true;
        auto lines = head_.left(end).split('\n');
        const auto request = lines.takeFirst().trimmed().split(' ');
        const QUrl target = QUrl::fromEncoded(request.value(1));
        if (end < 0 || request.size() != 3 || !IsSameServer(target, server_)) {
            player_.write("HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
            return player_.disconnectFromHost();
        }
        const QUrl path = target.adjusted(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment);
        QByteArray head = request[0] + ' ' + (proxy_.isEmpty() ? path.toEncoded() : request[1]) + " HTTP/1.1\r\n";
        for (const QByteArray& line : lines)
            if (!line.toLower().startsWith("connection:")) head += line.trimmed() + "\r\n";
        const QUrl& next = proxy_.isEmpty() ? server_ : proxy_;
        upstream_.connectToHost(next.host(), quint16(next.port(HttpPort)));
        upstream_.write(head + "Connection: close\r\n\r\n");
    }

    void PassOn() {
        const qint64 room = MostWaiting - player_.bytesToWrite();
        if (room > 0 && upstream_.bytesAvailable()) player_.write(upstream_.read(room));
        const bool isOver = isUnderWay_ && upstream_.state() == QTcpSocket::UnconnectedState;
        if (isOver && !upstream_.bytesAvailable()) player_.disconnectFromHost();
    }

    QTcpSocket& player_;
    const QUrl server_;
    const QUrl proxy_;
    QTcpSocket upstream_;
    QByteArray head_;
    bool isUnderWay_ = false;
};

}  // namespace

OneServerProxy::OneServerProxy(const QUrl& server, const QByteArray& proxy)
    : server_(server), proxy_(QUrl::fromEncoded(proxy)) {
    connect(&listener_, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket* player = listener_.nextPendingConnection()) new Passage(player, server_, proxy_);
    });
    listener_.listen(QHostAddress::LocalHost);
}

QByteArray OneServerProxy::Address() const { return "http://127.0.0.1:" + QByteArray::number(listener_.serverPort()); }

bool OneServerProxy::LeadsTo(const QUrl& server, const QByteArray& proxy) const {
    return listener_.isListening() && IsSameServer(server, server_) && QUrl::fromEncoded(proxy) == proxy_;
}

}  // namespace Platform
