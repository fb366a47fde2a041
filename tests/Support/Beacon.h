#pragma once

#include "HttpServer.h"

#include <QUdpSocket>

/// Announces a server or player of the tests in the local network, as real ones do: it answers searches by itself, and
/// sends announcements when the test asks for them. Needs the event loop of the thread that made it. It joins no
/// multicast group, so it hears what is sent there only when somebody else on this machine has joined.
///
///     HttpServer server;
///     Beacon attic({{"Name", "Attic"}, {"Port", QByteArray::number(server.Url().port())}, …});
///     attic.Announce("BYE");
class Beacon {
public:
    struct Place {
        QString address = "127.0.0.2";  // of the simulated machine
        quint16 searchPort = 0;         // 0: any, so that tests that run at the same time do not meet
        quint16 announcementPort = 0;
        QString target = "255.255.255.255";  // destination of announcements
    };

    explicit Beacon(HttpHeaders headers) : Beacon(std::move(headers), Place()) {}
    Beacon(HttpHeaders headers, const Place& place);

    quint16 SearchPort() const { return searches_.localPort(); }
    quint16 AnnouncementPort() const { return announcements_.localPort(); }

    /// "HELLO", "UPDATE" or "BYE"
    void Announce(const QByteArray& verb) { Send(Message(verb + " * HTTP/1.0"), AnnouncementPort()); }
    /// Sends any message to all who listen at `port`.
    void Send(const QByteArray& message, quint16 port);

    HttpHeaders headers;
    std::vector<QByteArray> heard;  // datagrams from others, in the order of their arrival

private:
    QByteArray Message(const QByteArray& firstLine) const;
    void Read(QUdpSocket& socket);

    const QHostAddress address_;
    const QHostAddress target_;
    QUdpSocket sender_;  // on a port of its own: answers to a shared port reach only one of its sockets
    QUdpSocket searches_;
    QUdpSocket announcements_;
};
