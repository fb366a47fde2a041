#include "SentrySink.h"

#include <QRegularExpression>
#include <QTcpSocket>

SentrySink::SentrySink() {
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        while (QTcpSocket* socket = server_.nextPendingConnection())
            QObject::connect(socket, &QTcpSocket::readyRead, &server_, [this, socket] { Read(socket); });
    });
    server_.listen(QHostAddress::LocalHost);
}

QString SentrySink::Dsn() const {
    return QStringLiteral("http://public:secret@127.0.0.1:%1/sentry/42").arg(server_.serverPort());
}

void SentrySink::Read(QTcpSocket* socket) {
    const QByteArray request = socket->peek(socket->bytesAvailable());
    const auto headSize = request.indexOf("\r\n\r\n") + 4;
    static const QRegularExpression length("\r\ncontent-length: *(\\d+)", QRegularExpression::CaseInsensitiveOption);
    const auto bodySize = length.match(QString::fromLatin1(request)).captured(1).toInt();
    if (headSize < 4 || request.size() < headSize + bodySize) return;  // more is to come
    socket->skip(headSize + bodySize);
    received.push_back({request.left(headSize), request.mid(headSize, bodySize)});
    socket->write(Answer(received.back()));
}

QByteArray SentrySink::Answer(const Report& report) const {
    const auto answer = [](const QByteArray& status, const QByteArray& body) {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
    };
    if (!report.head.startsWith("POST /sentry/api/42/store/ ")) return answer("404 Not Found", "");
    switch (mood) {
        case Mood::Accepts: return answer("200 OK", R"({"id": "fe0c"})");
        case Mood::Refuses: return answer("503 Service Unavailable", "");
        case Mood::SaysNothing: return {};
        case Mood::TalksNonsense: return answer("201 Created", "<html>Thanks!");
        case Mood::SendsElsewhere: return answer("307 Temporary Redirect\r\nLocation: /elsewhere", "");
    }
    return {};
}
