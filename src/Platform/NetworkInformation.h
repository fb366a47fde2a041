#pragma once

#include <QObject>
#include <QStringList>

#include <optional>

namespace Platform {

/// How far the present connection reaches.
enum class ConnectivityLevel { None, LocalAccess, ConstrainedInternetAccess, InternetAccess };

/// The connection that leads to the internet.
struct ConnectionProfile {
    int interfaceType = 0;  ///< IANA's number: 6 Ethernet, 71 Wi-Fi, 243 and 244 cellular, others as they come
    ConnectivityLevel connectivity = ConnectivityLevel::None;
    std::optional<int> signalBars;  ///< 0 to 5, where there is a signal
    std::optional<QString> serviceProviderId;
    std::optional<qint64> inboundBitsPerSecond;
};

/// What is known of the network now, kept up to date in the background. Lives on the main thread; any thread may ask.
class NetworkInformation : public QObject {
    Q_OBJECT
public:
    NetworkInformation();
    ~NetworkInformation() override;

    /// The one of this process, null before it was made.
    static NetworkInformation* Current();

    /// None when offline.
    virtual std::optional<ConnectionProfile> InternetConnectionProfile() const = 0;
    /// Every name and address of this machine.
    virtual QStringList HostNames() const = 0;

signals:
    void networkStatusChanged();
};

}  // namespace Platform
