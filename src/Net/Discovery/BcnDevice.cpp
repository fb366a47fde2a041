#include "BcnDevice.h"

#include <Async/Cancellation.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/TavuException.h>
#include <Net/Tools/VersionParser.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Network/KernelNetwork.h>

#include <QLocale>
#include <QNetworkDatagram>

#include <algorithm>
#include <ranges>

namespace TavuNet {

using namespace std::chrono_literals;

namespace {

const QHostAddress multicastGroup("239.0.0.250");

/// Ignores a line whose value contains a colon.
QHash<QString, QString> ParseTavuDevice(const QByteArray& message) {
    QHash<QString, QString> headers;
    for (const QString& line : QString::fromUtf8(message).split("\r\n")) {
        const QStringList parts = line.split(':');
        if (parts.size() == 2 && parts[1].size() > 1) headers[parts[0]] = parts[1].mid(1);
    }
    return headers;
}

}  // namespace

BcnDevice::BcnDevice(const char* name, BcnPlace place, Async::Clock& clock)
    : name_(name), place_(std::move(place)), clock_(clock) {}

Async::Task<> BcnDevice::OpenAsync() {
    const auto addresses = co_await Async::RunInBackground(place_.readAddresses);
    Listen(searches_, place_.searchPort);
    Listen(announcements_, place_.announcementPort);
    isOpen_ = true;
    UseAddresses(addresses);
}

void BcnDevice::Listen(QUdpSocket& socket, quint16 port) {
    if (!socket.bind(QHostAddress::AnyIPv4, port, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint))
        throw TavuException(QStringLiteral("Port %1: %2").arg(port).arg(socket.errorString()));
    connect(&socket, &QUdpSocket::readyRead, this, [this, &socket] { ReadMessages(socket); });
}

/// The search port, so that a firewall can be set to let answers in. When another program listens there, too, the
/// answers to its searches would arrive here, so any other port is used.
quint16 BcnDevice::SenderPort() const {
    const auto isThere = [this](const QUdpSocket& socket) { return socket.localPort() == place_.searchPort; };
    const auto own = isThere(searches_) + std::ranges::count_if(std::views::values(senders_), isThere);
    return Platform::CountUdpSockets(place_.searchPort) > own ? 0 : place_.searchPort;
}

/// Updates the sockets, since this machine may have joined another network.
void BcnDevice::UseAddresses(const QList<LanAddress>& addresses) {
    const quint16 port = SenderPort();
    if (std::exchange(senderPort_, port) != port) senders_.clear();
    std::erase_if(senders_, [&](const auto& sender) {
        return std::ranges::find(addresses, QHostAddress(sender.first), &LanAddress::address) == addresses.end();
    });
    for (const LanAddress& own : addresses) {
        const auto [sender, isNew] = senders_.try_emplace(own.address.toIPv4Address());
        if (isNew) {
            QUdpSocket* socket = &sender->second;
            connect(socket, &QUdpSocket::readyRead, this, [this, socket] { ReadMessages(*socket); });
            socket->bind(own.address, port, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint);
        }
        if (isOpen_)
            for (QUdpSocket* listener : {&searches_, &announcements_})
                listener->joinMulticastGroup(multicastGroup, own.interface);  // does nothing the second time
    }
}

Async::Task<> BcnDevice::DiscoverAsync(std::stop_token token) {
    Async::ThrowIfCanceled(token);
    for (;;) {
        Broadcast("M-SEARCH * HTTP/1.0\r\n", place_.searchPort);
        co_await clock_.DelayAsync(2s, token);
    }
}

void BcnDevice::SetAdvertise(bool advertise) {
    if (std::exchange(advertise_, advertise) == advertise) return;
    if (advertise) {
        LogExceptionIfFaulted(AdvertiseAsync(advertising_.Begin()));
    } else {
        advertising_.End();
        Broadcast(GetAdvertisementMessage("BYE * HTTP/1.0"), place_.announcementPort);
    }
}

Async::Task<> BcnDevice::AdvertiseAsync(std::stop_token token) {
    for (;;) {
        Broadcast(GetAdvertisementMessage("HELLO * HTTP/1.0"), place_.announcementPort);
        co_await clock_.DelayAsync(30s, token);
    }
}

QByteArray BcnDevice::GetAdvertisementMessage(const char* firstLine) const {
    QByteArray message = QByteArray(firstLine) + "\r\n";
    for (const auto& [header, value] : CreateAdvertisementMessage())
        message += QByteArray(header) + ": " + value.toUtf8() + "\r\n";
    return message;
}

void BcnDevice::Broadcast(const QByteArray& message, quint16 port) {
    LogExceptionIfFaulted(BroadcastAsync(message, port));
}

Async::Task<> BcnDevice::BroadcastAsync(QByteArray message, quint16 port) {
    const auto turn = co_await sending_.Obtain();  // a "BYE" must not overtake the "HELLO" before it
    const auto addresses = co_await Async::RunInBackground(place_.readAddresses);
    UseAddresses(addresses);
    for (const LanAddress& own : addresses) {
        QUdpSocket& sender = senders_[own.address.toIPv4Address()];
        auto targets = GetAllBroadcastAddresses(own);
        targets.append(multicastGroup);
        for (const QHostAddress& target : targets)
            if (sender.writeDatagram(message, target, port) == -1)
                Log(name_).Warning("sending message to {0}: {1}", target.toString(), sender.errorString());
    }
}

void BcnDevice::ReadMessages(QUdpSocket& socket) {
    // The socket signals the rest again, after other events of this thread.
    constexpr int mostAtOnce = 50;
    for (int i = 0; i < mostAtOnce && socket.hasPendingDatagrams(); ++i)
        OnMessageReceived(socket, socket.receiveDatagram());
}

void BcnDevice::OnMessageReceived(QUdpSocket& socket, const QNetworkDatagram& datagram) {
    if (IsLocalhost(datagram.senderAddress().toString())) return;  // mostly what we sent ourselves
    const QByteArray message = datagram.data();
    const auto tell = [&](auto signal) {
        if (const auto observed = Observe(datagram)) emit(this->*signal)(*observed);
    };
    if (message.startsWith("M-SEARCH * HTTP/1.")) {
        if (!advertise_) return;
        const QByteArray reply = GetAdvertisementMessage("HTTP/1.0 200 OK");
        if (socket.writeDatagram(reply, datagram.senderAddress(), quint16(datagram.senderPort())) == -1)
            Log(name_).Warning("sending reply: {0}", socket.errorString());
    } else if (message.startsWith("HTTP/1.") || message.startsWith("HELLO * HTTP/1.")) {
        tell(&LanDiscovery::deviceAppeared);
    } else if (message.startsWith("BYE * HTTP/1.")) {
        tell(&LanDiscovery::deviceDeparted);
    } else if (message.startsWith("UPDATE * HTTP/1.")) {
        tell(&LanDiscovery::deviceUpdated);
    }
}

/// None when the message is incomplete, or this application's own.
std::optional<ObservedDevice> BcnDevice::Observe(const QNetworkDatagram& datagram) const {
    const Headers headers = ParseTavuDevice(datagram.data());
    const QString id = headers["Resource-Identifier"];
    bool isNumber = false;
    const int port = QLocale::c().toInt(headers["Port"], &isNumber);  // some write "32,400"
    if (id.isEmpty() || id == TavuDefaultHttpHeaders::Current().clientIdentifier) return {};
    if (!isNumber || !IsValidPort(port)) return {};

    const auto device = CreateDevice(headers);
    if (!device) return {};
    device->name = headers["Name"];
    device->version = VersionParser::TryParse(headers["Version"]).value_or(QVersionNumber());
    device->isOnOurNetwork = true;
    device->heardAt = Async::Clock::Current().Uptime();

    const QUrl plain = TryCreateUri(UriSchemes::Http, datagram.senderAddress().toString(), port);
    const auto connection = std::make_shared<TavuConnection>(AddressOf(plain, headers));
    connection->type = TavuConnectionType::Local;
    connection->origin = ConnectionOrigin::Discovered;
    return ObservedDevice{device, connection};
}

}  // namespace TavuNet
