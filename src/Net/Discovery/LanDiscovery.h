#pragma once

#include <Async/Task.h>
#include <Net/Devices/TavuDevice.h>

#include <QObject>

namespace TavuNet {

/// A device that announced itself in the local network, as a new object each time, and the connection that the message
/// named. Neither is added to the other.
struct ObservedDevice {
    std::shared_ptr<TavuDevice> device;
    std::shared_ptr<TavuConnection> connection;
};

/// Finds the servers, or the players, of the local network. Main thread only.
class LanDiscovery : public QObject {
    Q_OBJECT
public:
    /// Searches now and every two seconds, until `token` stops. Devices may also announce themselves at any other time.
    virtual Async::Task<> DiscoverAsync(std::stop_token token) = 0;

signals:
    /// The device answered a search, or joined the network. Repeated as long as it is there.
    void deviceAppeared(const TavuNet::ObservedDevice& observed);
    void deviceUpdated(const TavuNet::ObservedDevice& observed);
    void deviceDeparted(const TavuNet::ObservedDevice& observed);
};

}  // namespace TavuNet
