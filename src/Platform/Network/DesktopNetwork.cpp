#include "DesktopNetwork.h"

#include <Async/Cancellation.h>

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QScopedValueRollback>

#include <algorithm>

namespace Platform {

namespace {

const QString networkManager = QStringLiteral("org.freedesktop.NetworkManager");

const QString modemManager = QStringLiteral("org.freedesktop.ModemManager1");
const QString modemRegistration = modemManager + ".Modem.Modem3gpp";

/// Every object of a service with its interfaces and their properties.
using Interfaces = QMap<QString, QVariantMap>;
using ManagedObjects = QMap<QDBusObjectPath, Interfaces>;

/// Empty when the service is missing.
Async::Task<ManagedObjects> ReadObjects(QDBusConnection bus, QString service, QString path, std::stop_token token) {
    if (!bus.isConnected()) co_return {};
    QDBusMessage question =
        QDBusMessage::createMethodCall(service, path, "org.freedesktop.DBus.ObjectManager", "GetManagedObjects");
    question.setAutoStartService(false);
    QDBusPendingCallWatcher answer(bus.asyncCall(question, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    co_return qdbus_cast<ManagedObjects>(answer.reply().arguments().value(0));
}

/// The modem is in the network of another operator, with whatever services that allows.
bool IsRoaming(const Interfaces& modem) {
    const uint state = modem.value(modemRegistration).value("RegistrationState").toUInt();
    return state == 5 || state == 7 || state == 10;
}

ConnectivityLevel ConnectivityOf(uint connectivity) {
    if (connectivity == 2) return ConnectivityLevel::ConstrainedInternetAccess;  // behind a captive portal
    const bool isLimited = connectivity == 1 || connectivity == 3;
    return isLimited ? ConnectivityLevel::LocalAccess : ConnectivityLevel::InternetAccess;  // also when unchecked
}

/// None without a connection that NetworkManager manages itself.
std::optional<ConnectionProfile> ReadProfile(const ManagedObjects& objects, int typeBeneath) {
    const auto read = [&](const QDBusObjectPath& object, const char* interface) {
        return objects.value(object).value(networkManager + QLatin1String(interface));
    };
    const QVariantMap manager = read(QDBusObjectPath("/org/freedesktop/NetworkManager"), "");
    const auto connection = manager.value("PrimaryConnection").value<QDBusObjectPath>();
    const auto devices = qdbus_cast<QList<QDBusObjectPath>>(read(connection, ".Connection.Active").value("Devices"));
    if (devices.isEmpty()) return {};

    const QDBusObjectPath& device = devices.first();
    const uint deviceType = read(device, ".Device").value("DeviceType").toUInt();
    const QHash<uint, int> hardware{
        {1, InterfaceType::Ethernet}, {2, InterfaceType::WiFi}, {8, InterfaceType::Cellular}};
    const QVariantMap wireless = read(device, ".Device.Wireless");
    const auto accessPoint = wireless.value("ActiveAccessPoint").value<QDBusObjectPath>();
    const QVariant strength = read(accessPoint, ".AccessPoint").value("Strength");
    const QByteArray wirelessName = read(accessPoint, ".AccessPoint").value("Ssid").toByteArray();
    const QString operatorCode = read(device, ".Device.Modem").value("OperatorCode").toString();
    const qint64 bitsPerSecond = wireless.value("Bitrate").toLongLong() * 1'000 +
                                 read(device, ".Device.Wired").value("Speed").toLongLong() * 1'000'000;
    const uint metered = manager.value("Metered").toUInt();

    ConnectionProfile profile{
        .interfaceType = hardware.value(deviceType, typeBeneath),
        .connectivity = ConnectivityOf(manager.value("Connectivity").toUInt()),
        .isMetered = metered == 1 || metered == 3,  // yes, or probably
    };
    if (strength.isValid()) profile.signalBars = qRound(strength.toInt() / 20.0);
    profile.wirelessName = wirelessName;
    if (!operatorCode.isEmpty()) profile.serviceProviderId = operatorCode;
    if (bitsPerSecond > 0) profile.inboundBitsPerSecond = bitsPerSecond;
    return profile;
}

/// The properties that make it another network when they change.
auto Identity(const NetworkState& state) {
    const ConnectionProfile profile = state.internetConnection.value_or(ConnectionProfile());
    return std::tuple(state.internetConnection.has_value(), profile.interfaceType, profile.connectivity,
                      profile.isMetered, profile.isRoaming, profile.serviceProviderId, state.hostNames);
}

}  // namespace

DesktopNetwork::DesktopNetwork(std::function<NetworkState()> readKernel)
    : readKernel_(std::move(readKernel)), state_(readKernel_()) {
    FollowKernelNetwork(this, [this] { Refresh(); });
    const auto follow = [this] {
        if (!Token().stop_requested()) static_cast<void>(FollowNetworkManagerAsync(Token()));
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);  // coroutines need a finished constructor
}

std::optional<ConnectionProfile> DesktopNetwork::InternetConnectionProfile() const {
    std::scoped_lock lock(mutex_);
    return state_.internetConnection;
}

QStringList DesktopNetwork::HostNames() const {
    std::scoped_lock lock(mutex_);
    return state_.hostNames;
}

QList<Subnet> DesktopNetwork::Subnets() const {
    std::scoped_lock lock(mutex_);
    return state_.subnets;
}

bool DesktopNetwork::HasCellularAdapter() const {
    std::scoped_lock lock(mutex_);
    return state_.hasCellularAdapter;
}

Async::Task<> DesktopNetwork::FollowNetworkManagerAsync(std::stop_token) {
    bus_ = co_await Async::RunInBackground([] { return QDBusConnection::systemBus(); });  // waits for the bus
    const auto refreshAt = [this](const char* interface, const char* signal, const QString& firstArgument) {
        // No sender's name, since Qt would block until the bus has resolved it.
        bus_.connect({}, {}, interface, signal, {firstArgument}, {}, this, SLOT(Refresh()));
    };
    for (const char* changed : {"", ".Device.Wireless", ".AccessPoint"})
        refreshAt("org.freedesktop.DBus.Properties", "PropertiesChanged", networkManager + changed);
    refreshAt("org.freedesktop.DBus.Properties", "PropertiesChanged", modemRegistration);
    refreshAt("org.freedesktop.DBus", "NameOwnerChanged", networkManager);
    isFollowing_ = true;
    Refresh();
}

/// Reads once more when something changes during a reading, so a burst of changes costs two readings.
void DesktopNetwork::Refresh() {
    isStale_ = true;
    if (!isReading_ && !Token().stop_requested()) static_cast<void>(ReadAsync(Token()));
}

Async::Task<> DesktopNetwork::ReadAsync(std::stop_token token) {
    const QScopedValueRollback reading(isReading_, true);
    while (std::exchange(isStale_, false)) {
        NetworkState now = co_await Async::RunInBackground(readKernel_);
        KeepAddresses(now);  // NetworkManager can take seconds to answer while it changes the network
        const int typeBeneath = now.internetConnection ? now.internetConnection->interfaceType : InterfaceType::Other;
        const auto lines = co_await ReadObjects(bus_, networkManager, "/org/freedesktop", token);
        if (const auto managed = ReadProfile(lines, typeBeneath)) now.internetConnection = managed;
        if (now.internetConnection && now.internetConnection->interfaceType == InterfaceType::Cellular) {
            const auto modems = co_await ReadObjects(bus_, modemManager, "/org/freedesktop/ModemManager1", token);
            now.internetConnection->isRoaming = std::ranges::any_of(modems, IsRoaming);
        }
        Keep(std::move(now));
    }
    if (isFollowing_) asked_.Set();
}

void DesktopNetwork::KeepAddresses(const NetworkState& now) {
    const auto countLost = [](const auto& before, const auto& after) {
        return int(std::ranges::count_if(before, [&](const auto& own) { return !after.contains(own); }));
    };
    std::scoped_lock lock(mutex_);
    // Without its cable an address is of no use, but it may stay for some seconds, and so do the routes.
    lostAddresses_ += countLost(state_.subnets, now.subnets) + countLost(state_.hostNames, now.hostNames);
    state_.subnets = now.subnets;
}

void DesktopNetwork::Keep(NetworkState now) {
    const bool isOther = Identity(now) != Identity(state_);
    {
        std::scoped_lock lock(mutex_);
        state_ = std::move(now);
    }
    if (isOther) emit networkStatusChanged();
}

}  // namespace Platform
