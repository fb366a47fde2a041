#include "Beacon.h"

#include <QNetworkDatagram>

Beacon::Beacon(HttpHeaders headers, const Place& place)
    : headers(std::move(headers)), address_(place.address), target_(place.target) {
    const auto open = [&](QUdpSocket& socket, const QHostAddress& address, quint16 port) {
        QObject::connect(&socket, &QUdpSocket::readyRead, [this, &socket] { Read(socket); });
        if (!socket.bind(address, port, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint))
            qFatal("%s: %s", qPrintable(address.toString()), qPrintable(socket.errorString()));
    };
    open(sender_, address_, 0);
    open(searches_, QHostAddress::AnyIPv4, place.searchPort);
    open(announcements_, QHostAddress::AnyIPv4, place.announcementPort);
}

void Beacon::Send(const QByteArray& message, quint16 port) {
    if (sender_.writeDatagram(message, target_, port) == -1) qWarning("%s", qPrintable(sender_.errorString()));
}

QByteArray Beacon::Message(const QByteArray& firstLine) const {
    QByteArray message = firstLine + "\r\n";
    for (const auto& [name, value] : headers) message += name + ": " + value + "\r\n";
    return message;
}

void Beacon::Read(QUdpSocket& socket) {
    while (socket.hasPendingDatagrams()) {
        const QNetworkDatagram datagram = socket.receiveDatagram();
        if (datagram.senderAddress() == address_) continue;  // its own
        heard.push_back(datagram.data());
        if (datagram.data().startsWith("M-SEARCH"))
            sender_.writeDatagram(Message("HTTP/1.0 200 OK"), datagram.senderAddress(), quint16(datagram.senderPort()));
    }
}
