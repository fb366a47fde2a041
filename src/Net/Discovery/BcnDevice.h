#pragma once

#include "BroadcastAddresses.h"
#include "LanDiscovery.h"

#include <Async/Lock.h>
#include <Async/Scope.h>

#include <QHash>
#include <QUdpSocket>

#include <map>

namespace TavuNet {

/// The ports of the discovery protocol for one kind of device, and the addresses of this machine from which to search.
struct BcnPlace {
    quint16 searchPort;
    quint16 announcementPort;
    std::function<QList<LanAddress>()> readAddresses = ReadLanAddresses;
};

/// Implements the discovery protocol for one kind of device: finds others, and announces this application as one.
/// Its messages are UDP datagrams that look like HTTP without a body.
class BcnDevice : public LanDiscovery, public Async::Object {
public:
    /// Begins to listen. Fails when another program has one of the ports for itself; searching works all the same.
    Async::Task<> OpenAsync();
    bool IsOpen() const { return isOpen_; }

    Async::Task<> DiscoverAsync(std::stop_token token) override;

    /// Whether other devices can find this application.
    void SetAdvertise(bool advertise);

protected:
    using Headers = QHash<QString, QString>;
    using Advertisement = std::vector<std::pair<const char*, QString>>;

    BcnDevice(const char* name, BcnPlace place, Async::Clock& clock);

    /// This application as a device of this kind.
    virtual Advertisement CreateAdvertisementMessage() const = 0;
    /// Reads the headers that only this kind has; null when the message is about another kind.
    virtual std::shared_ptr<TavuDevice> CreateDevice(const Headers& headers) const = 0;
    /// `plain` is the sender's address with the port that the message names.
    virtual QUrl AddressOf(const QUrl& plain, const Headers&) const { return plain; }

private:
    void Listen(QUdpSocket& socket, quint16 port);
    quint16 SenderPort() const;
    void UseAddresses(const QList<LanAddress>& addresses);
    void ReadMessages(QUdpSocket& socket);
    void OnMessageReceived(QUdpSocket& socket, const QNetworkDatagram& datagram);
    std::optional<ObservedDevice> Observe(const QNetworkDatagram& datagram) const;

    QByteArray GetAdvertisementMessage(const char* firstLine) const;
    void Broadcast(const QByteArray& message, quint16 port);
    Async::Task<> BroadcastAsync(QByteArray message, quint16 port);
    Async::Task<> AdvertiseAsync(std::stop_token token);

    const char* const name_;
    const BcnPlace place_;
    Async::Clock& clock_;

    // Messages are sent from these sockets, one for each address of this machine, since a broadcast leaves through the
    // interface of its sender's address. Answers arrive here, and not at another program that shares the ports below.
    std::map<quint32, QUdpSocket> senders_;
    quint16 senderPort_ = 0;  ///< 0: any
    QUdpSocket searches_;
    QUdpSocket announcements_;
    bool isOpen_ = false;

    Async::Lock sending_;
    bool advertise_ = false;
    Async::Latest advertising_{Token()};
};

}  // namespace TavuNet
