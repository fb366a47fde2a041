#include "NetworkBehavior.h"

#include <QHostAddress>

namespace TavuNet {

using namespace std::chrono_literals;

std::optional<Platform::ConnectionProfile> GetInternetConnectionProfile() {
    const auto* network = Platform::NetworkInformation::Current();
    return network ? network->InternetConnectionProfile() : std::nullopt;
}

NetworkType GetConnectionType(const std::optional<Platform::ConnectionProfile>& profile) {
    if (!profile) return NetworkType::None;
    switch (profile->interfaceType) {
        case Platform::InterfaceType::Ethernet: return NetworkType::Ethernet;
        case Platform::InterfaceType::WiFi: return NetworkType::WiFi;
        case Platform::InterfaceType::Cellular:
        case Platform::InterfaceType::CellularCdma: return NetworkType::Cellular;
        default: return NetworkType::Other;
    }
}

Platform::ConnectivityLevel GetNetworkConnectivityLevel() {
    const auto profile = GetInternetConnectionProfile();
    return profile ? profile->connectivity : Platform::ConnectivityLevel::None;
}

bool HasLocalConnectivity() { return GetNetworkConnectivityLevel() != Platform::ConnectivityLevel::None; }
bool HasInternetConnectivity() { return GetNetworkConnectivityLevel() == Platform::ConnectivityLevel::InternetAccess; }

NetworkBehavior GetBehavior() {
    const auto profile = GetInternetConnectionProfile();
    if (!profile) return NetworkBehavior::Normal;
    if (profile->isRoaming) return NetworkBehavior::OptInRoaming;
    if (profile->isOverDataLimit) return NetworkBehavior::OptInOverDataLimit;
    return profile->isMetered ? NetworkBehavior::Conservative : NetworkBehavior::Normal;
}

bool IsNetworkMetered() {
    return GetBehavior() != NetworkBehavior::Normal ||
           GetConnectionType(GetInternetConnectionProfile()) == NetworkType::Cellular;
}

std::size_t GetNetworkNumber() {
    const auto* network = Platform::NetworkInformation::Current();
    return network ? qHashMulti(1, network->LostAddresses(), network->Subnets()) : 1;
}

bool HasCellularNIC() {
    const auto* network = Platform::NetworkInformation::Current();
    return network && network->HasCellularAdapter();
}

QStringList GetPublicAddresses() {
    const auto* network = Platform::NetworkInformation::Current();
    QStringList addresses = network ? network->HostNames() : QStringList();
    addresses.removeIf([](const QString& name) {
        const QHostAddress address(name);
        return address.protocol() != QAbstractSocket::IPv4Protocol || address.isLoopback() || address.isLinkLocal();
    });
    return addresses;
}

std::chrono::milliseconds GetCompensatedTimeout(std::chrono::milliseconds timeout) {
    return GetConnectionType(GetInternetConnectionProfile()) == NetworkType::Cellular ? timeout + 15s : timeout;
}

}  // namespace TavuNet
