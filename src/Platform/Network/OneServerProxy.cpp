#include "OneServerProxy.h"

#include <QNetworkProxy>
#include <QPointer>
#include <QSslSocket>

namespace Platform {

namespace {

constexpr int LongestHead = 64 * 1024;
/// How much is buffered for a player that reads slowly.
constexpr qint64 MostWaiting = 1024 * 1024;
constexpr int HttpPort = 80, HttpsPort = 443;

int PortOf(const QUrl& url) { return url.port(url.scheme() == "https" ? HttpsPort : HttpPort); }

bool IsSecure(const QUrl& url) { return url.scheme() == "https"; }

bool IsSamePlace(const QUrl& one, const QUrl& other) {
    return one.host() == other.host() && PortOf(one) == PortOf(other);
}

/// Handles one request: the connection ends with its answer, so that no other request can follow. In a tunnel both ends
/// talk directly.
class ProxiedRequest : public QObject {
public:
    ProxiedRequest(QTcpSocket* player, QUrl server, Route route)
        : QObject(player), player_(*player), server_(std::move(server)), route_(std::move(route)) {
        upstream_.setProxy(QNetworkProxy::NoProxy);
        upstream_.setReadBufferSize(MostWaiting);
        connect(player, &QTcpSocket::readyRead, this, &ProxiedRequest::TakeRequest);
        connect(player, &QTcpSocket::disconnected, player, &QObject::deleteLater);
        connect(player, &QTcpSocket::bytesWritten, this, &ProxiedRequest::PassOn);
        connect(&upstream_, &QTcpSocket::connected, this, &ProxiedRequest::OnConnected);
        connect(&upstream_, &QSslSocket::encrypted, this, &ProxiedRequest::SendRequest);
        connect(&upstream_, &QTcpSocket::readyRead, this, &ProxiedRequest::PassOn);
        connect(&upstream_, &QTcpSocket::stateChanged, this, &ProxiedRequest::PassOn);
    }
    ~ProxiedRequest() override { upstream_.disconnect(); }

private:
    void TakeRequest() {
        const QByteArray news = player_.readAll();
        if (isTunnel_) upstream_.write(news);  // the player sends nothing before it has heard that the tunnel is open
        if (isUnderWay_) return;
        head_ += news;
        const auto end = head_.indexOf("\r\n\r\n");
        if (end < 0 && head_.size() < LongestHead) return;
        isUnderWay_ = true;
        auto lines = head_.left(end).split('\n');
        const auto request = lines.takeFirst().trimmed().split(' ');
        const bool wantsTunnel = request[0] == "CONNECT";
        const QUrl target = QUrl::fromEncoded(wantsTunnel ? "https://" + request.value(1) : request.value(1));
        if (end < 0 || request.size() != 3 || !IsSamePlace(target, server_)) return Refuse();
        isTunnel_ = wantsTunnel;

        const QUrl proxy = QUrl::fromEncoded(route_.proxy);
        const bool asksProxy = !proxy.isEmpty() && !IsSecure(server_);
        const QUrl path = target.adjusted(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment);
        head_ = request[0] + ' ' + (asksProxy ? target : path).toEncoded() + " HTTP/1.1\r\nHost: " +
                server_.adjusted(QUrl::RemoveUserInfo).authority(QUrl::FullyEncoded).toLatin1() + "\r\n";
        for (const QByteArray& line : lines)
            if (const QByteArray name = line.toLower(); !name.startsWith("connection:") && !name.startsWith("host:"))
                head_ += line.trimmed() + "\r\n";
        const QString user = proxy.userName(), password = proxy.password();
        if (asksProxy && !user.isEmpty())
            head_ += "Proxy-Authorization: Basic " + (user + ':' + password).toUtf8().toBase64() + "\r\n";
        if (!proxy.isEmpty() && !asksProxy)
            upstream_.setProxy({QNetworkProxy::HttpProxy, proxy.host(), quint16(PortOf(proxy)), user, password});
        const QUrl& next = asksProxy ? proxy : server_;
        static_cast<void>(ConnectAsync(this, route_.address.isNull() ? next.host() : route_.address.toString(),
                                       quint16(PortOf(next))));
    }

    /// The player may hang up, which deletes the request, while the server is being asked who it is.
    static Async::Task<> ConnectAsync(QPointer<ProxiedRequest> request, QString host, quint16 port) {
        try {
            if (request->route_.identify) co_await request->route_.identify();
        } catch (const std::exception&) {  // the player takes it for a lost connection
            if (request) request->player_.disconnectFromHost();
            co_return;
        }
        if (request) request->upstream_.connectToHost(host, port);
    }

    void OnConnected() {
        if (route_.mayResolveTo && !route_.mayResolveTo(upstream_.peerAddress())) return Refuse();
        if (isTunnel_) {
            player_.write("HTTP/1.1 200 Connection established\r\n\r\n");
        } else if (IsSecure(server_)) {
            upstream_.setPeerVerifyName(server_.host());
            upstream_.startClientEncryption();
        } else {
            SendRequest();
        }
    }

    void SendRequest() { upstream_.write(head_ + "Connection: close\r\n\r\n"); }

    void Refuse() {
        player_.write("HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
        player_.disconnectFromHost();
    }

    void PassOn() {
        const qint64 room = MostWaiting - player_.bytesToWrite();
        if (room > 0 && upstream_.bytesAvailable()) player_.write(upstream_.read(room));
        const bool isOver = isUnderWay_ && upstream_.state() == QTcpSocket::UnconnectedState;
        if (isOver && !upstream_.bytesAvailable()) player_.disconnectFromHost();
    }

    QTcpSocket& player_;
    const QUrl server_;
    const Route route_;
    QSslSocket upstream_;
    QByteArray head_;
    bool isUnderWay_ = false;
    bool isTunnel_ = false;
};

}  // namespace

OneServerProxy::OneServerProxy(const QUrl& server, const Route& route) : server_(server), route_(route) {
    connect(&listener_, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket* player = listener_.nextPendingConnection()) new ProxiedRequest(player, server_, route_);
    });
    listener_.listen(QHostAddress::LocalHost);
}

QByteArray OneServerProxy::Address() const { return "http://127.0.0.1:" + QByteArray::number(listener_.serverPort()); }

bool OneServerProxy::LeadsTo(const QUrl& server, const Route& route) const {
    return listener_.isListening() && server.scheme() == server_.scheme() && IsSamePlace(server, server_) &&
           route.proxy == route_.proxy && bool(route.mayResolveTo) == bool(route_.mayResolveTo) &&
           route.serverId == route_.serverId;
}

QUrl OneServerProxy::ToUnencrypted(QUrl address) {
    address.setPort(PortOf(address));
    address.setScheme("http");
    return address;
}

void HideProxyExceptionsFromPlayers() {
    if (!qEnvironmentVariableIsSet("no_proxy")) return;
    qputenv("NO_PROXY", qgetenv("no_proxy"));
    qunsetenv("no_proxy");
}

}  // namespace Platform
