#pragma once

#include <Async/Task.h>
#include <Net/Devices/TavuDevice.h>

#include <QObject>

namespace TavuNet {

/// A device that showed itself on the local network, new each time, and the one way to it that this told of. Neither is
/// added to the other.
struct ObservedDevice {
    std::shared_ptr<TavuDevice> device;
    std::shared_ptr<TavuConnection> connection;
};

/// Finds the servers, or the players, of the local network. Main thread only.
class LanDiscovery : public QObject {
    Q_OBJECT
public:
    /// Searches now and every two seconds, until `token` stops. Devices may show themselves at any other time, too.
    virtual Async::Task<> DiscoverAsync(std::stop_token token) = 0;

signals:
    /// It answered a search, or came into the network; again and again while it is there.
    void deviceAppeared(const TavuNet::ObservedDevice& observed);
    void deviceUpdated(const TavuNet::ObservedDevice& observed);
    void deviceDeparted(const TavuNet::ObservedDevice& observed);
};

}  // namespace TavuNet
