#pragma once

#include <Platform/Process/ProcessWide.h>

#include <QHostAddress>
#include <QObject>
#include <QStringList>

#include <optional>

namespace Platform {

/// How far the present connection reaches.
enum class ConnectivityLevel { None, LocalAccess, ConstrainedInternetAccess, InternetAccess };

/// The interface types, as numbered by IANA, that matter here.
namespace InterfaceType {
inline constexpr int Other = 1;
inline constexpr int Ethernet = 6;
inline constexpr int WiFi = 71;
inline constexpr int Cellular = 243;
inline constexpr int CellularCdma = 244;
}  // namespace InterfaceType

/// The connection that leads to the internet, or at least to the local network.
struct ConnectionProfile {
    int interfaceType = InterfaceType::Other;  ///< a VPN or bridge counts as the interface beneath it
    ConnectivityLevel connectivity = ConnectivityLevel::None;
    bool isMetered = false;
    bool isRoaming = false;                    ///< on cellular connections
    bool isOverDataLimit = false;              ///< no service of the Linux desktop reports this yet
    std::optional<int> signalBars;             ///< 0 to 5, on Wi-Fi
    QByteArray wirelessName = {};              ///< name of the network (SSID), on Wi-Fi
    std::optional<QString> serviceProviderId;  ///< country and network code, "26201", on cellular connections
    std::optional<qint64> inboundBitsPerSecond;
};

/// An address within it, and the length of the prefix that all of its addresses share.
using Subnet = QPair<QHostAddress, int>;

/// The state of the network at one moment.
struct NetworkState {
    std::optional<ConnectionProfile> internetConnection;  ///< none when offline
    QStringList hostNames;                                ///< every name and address of this machine
    QList<Subnet> subnets = {};                           ///< reached without a router
    bool hasCellularAdapter = false;                      ///< in use or not
};

/// The present state of the network, kept up to date in the background. Lives on the main thread; any thread may ask.
class NetworkInformation : public QObject, public ProcessWide<NetworkInformation> {
    Q_OBJECT
public:
    /// None when offline.
    virtual std::optional<ConnectionProfile> InternetConnectionProfile() const = 0;
    /// Every name and address of this machine.
    virtual QStringList HostNames() const = 0;
    /// The subnets that this machine reaches without a router.
    virtual QList<Subnet> Subnets() const { return {}; }
    /// How many addresses of this machine were lost so far, each with all connections that it had.
    virtual int LostAddresses() const { return 0; }
    /// Whether there is a cellular adapter, in use or not.
    virtual bool HasCellularAdapter() const { return false; }

signals:
    /// Another type of connection, other connectivity or other addresses; not for a mere change of signal or speed.
    void networkStatusChanged();
};

}  // namespace Platform
