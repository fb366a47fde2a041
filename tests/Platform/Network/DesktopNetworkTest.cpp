#include <Platform/Network/DesktopNetwork.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusVirtualObject>

#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>

#include <cstring>

using Platform::ConnectionProfile;
using Platform::ConnectivityLevel;
using Platform::DesktopNetwork;
using Platform::NetworkState;

namespace {

using Interfaces = QMap<QString, QVariantMap>;
using Objects = QMap<QDBusObjectPath, Interfaces>;

/// A NetworkManager with one device, which answers as the real one does.
class FakeNetworkManager : public QDBusVirtualObject {
public:
    explicit FakeNetworkManager(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "NetworkManager")) {
        qDBusRegisterMetaType<Interfaces>();
        qDBusRegisterMetaType<Objects>();
        bus_.registerVirtualObject("/org/freedesktop", this);
        Start();
    }
    ~FakeNetworkManager() override { bus_.unregisterObject("/org/freedesktop"); }

    void Start() { bus_.registerService(service_); }
    void Stop() { bus_.unregisterService(service_); }

    void Connect(uint deviceType, const QString& interface, const QVariantMap& details) {
        const QDBusObjectPath connection("/org/freedesktop/NetworkManager/ActiveConnection/7");
        const QDBusObjectPath device("/org/freedesktop/NetworkManager/Devices/3");
        Set(connection, ".Connection.Active", {{"Devices", QVariant::fromValue(QList{device})}});
        Set(device, ".Device", {{"DeviceType", deviceType}});
        Set(device, interface, details);
        Set({{"PrimaryConnection", QVariant::fromValue(connection)}, {"Connectivity", 4u}});
    }
    void ConnectWiFi(uint kilobitsPerSecond) {
        Connect(2, ".Device.Wireless",
                {{"Bitrate", kilobitsPerSecond}, {"ActiveAccessPoint", QVariant::fromValue(accessPoint_)}});
    }
    void SetStrength(uchar percent) { Set(accessPoint_, ".AccessPoint", {{"Strength", QVariant::fromValue(percent)}}); }
    void Set(const QVariantMap& properties) { Set(QDBusObjectPath("/org/freedesktop/NetworkManager"), "", properties); }

private:
    void Set(const QDBusObjectPath& object, const QString& interface, const QVariantMap& properties) {
        objects_[object][service_ + interface].insert(properties);
        QDBusMessage changed =
            QDBusMessage::createSignal(object.path(), "org.freedesktop.DBus.Properties", "PropertiesChanged");
        bus_.send(changed << service_ + interface << properties << QStringList());
    }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        if (message.member() != "GetManagedObjects") return false;
        return bus.send(message.createReply(QVariant::fromValue(objects_)));
    }
    QString introspect(const QString&) const override { return {}; }

    const QString service_ = "org.freedesktop.NetworkManager";
    const QDBusObjectPath accessPoint_{"/org/freedesktop/NetworkManager/AccessPoint/12"};
    QDBusConnection bus_;
    Objects objects_;
};

struct DesktopNetworkTest : testing::Test {
    void Start(std::optional<ConnectionProfile> kernel) {
        const NetworkState state{kernel, {"attic"}};
        network = Async::Make<DesktopNetwork>([state] { return state; });
    }

    bool Becomes(const std::function<bool(const ConnectionProfile&)>& expected) const {
        return Eventually([&] {
            const auto profile = network->InternetConnectionProfile();
            return profile && expected(*profile);
        });
    }

    PrivateBus bus;
    FakeNetworkManager networkManager{bus.Address()};
    std::shared_ptr<DesktopNetwork> network;
};

/// One modem, in the network of its own operator or abroad.
class FakeModemManager : public QDBusVirtualObject {
public:
    explicit FakeModemManager(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "ModemManager")) {
        bus_.registerVirtualObject("/org/freedesktop/ModemManager1", this);
        bus_.registerService("org.freedesktop.ModemManager1");
    }
    ~FakeModemManager() override { bus_.unregisterObject("/org/freedesktop/ModemManager1"); }

    void Register(uint state) {
        const QString interface = "org.freedesktop.ModemManager1.Modem.Modem3gpp";
        modem_[interface] = {{"RegistrationState", state}};
        QDBusMessage changed = QDBusMessage::createSignal("/org/freedesktop/ModemManager1/Modem/0",
                                                          "org.freedesktop.DBus.Properties", "PropertiesChanged");
        bus_.send(changed << interface << modem_[interface] << QStringList());
    }

private:
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        const Objects objects{{QDBusObjectPath("/org/freedesktop/ModemManager1/Modem/0"), modem_}};
        return bus.send(message.createReply(QVariant::fromValue(objects)));
    }
    QString introspect(const QString&) const override { return {}; }

    QDBusConnection bus_;
    Interfaces modem_;
};

}  // namespace

TEST_F(DesktopNetworkTest, KnowsWhenWeAreAbroad) {
    FakeModemManager modemManager(bus.Address());
    networkManager.Connect(8, ".Device.Modem", {});
    Start(std::nullopt);
    modemManager.Register(1);
    EXPECT_TRUE(Becomes([](const auto& phone) { return phone.interfaceType == 243 && !phone.isRoaming; }));
    modemManager.Register(5);
    EXPECT_TRUE(Becomes([](const auto& phone) { return phone.isRoaming; }));
}

TEST_F(DesktopNetworkTest, TellsWhatNetworkManagerKnows) {
    Start(std::nullopt);
    EXPECT_FALSE(network->InternetConnectionProfile()) << "offline";
    EXPECT_EQ(network->HostNames(), QStringList("attic"));

    networkManager.SetStrength(63);
    networkManager.ConnectWiFi(866'700);
    EXPECT_TRUE(Becomes([](const auto& wiFi) {
        return wiFi.interfaceType == 71 && wiFi.connectivity == ConnectivityLevel::InternetAccess && !wiFi.isMetered &&
               wiFi.signalBars == 3 && wiFi.inboundBitsPerSecond == 866'700'000 && !wiFi.serviceProviderId;
    }));
    networkManager.Set({{"Connectivity", 2u}});
    EXPECT_TRUE(
        Becomes([](const auto& hotel) { return hotel.connectivity == ConnectivityLevel::ConstrainedInternetAccess; }));
    networkManager.Set({{"Connectivity", 4u}, {"Metered", 3u}});
    networkManager.Connect(8, ".Device.Modem", {{"OperatorCode", "26201"}});
    EXPECT_TRUE(Becomes([](const auto& phone) {
        return phone.interfaceType == 243 && phone.isMetered && phone.serviceProviderId == "26201";
    }));
}

TEST_F(DesktopNetworkTest, BelievesTheKernelWhereNetworkManagerKnowsNothing) {
    Start(ConnectionProfile{.interfaceType = 71, .connectivity = ConnectivityLevel::LocalAccess});
    const auto isKernels = [](const auto& line) { return line.connectivity == ConnectivityLevel::LocalAccess; };
    const auto isManaged = [](const auto& line) { return line.connectivity == ConnectivityLevel::InternetAccess; };
    EXPECT_TRUE(Becomes(isKernels));

    constexpr uint wireGuard = 29;
    networkManager.Connect(wireGuard, ".Device.WireGuard", {});
    EXPECT_TRUE(Becomes(isManaged));
    EXPECT_EQ(network->InternetConnectionProfile()->interfaceType, 71) << "the line under the tunnel";

    networkManager.Set({{"PrimaryConnection", QVariant::fromValue(QDBusObjectPath("/"))}});
    EXPECT_TRUE(Becomes(isKernels)) << "others manage the line";

    networkManager.Connect(wireGuard, ".Device.WireGuard", {});
    EXPECT_TRUE(Becomes(isManaged));
    networkManager.Stop();
    EXPECT_TRUE(Becomes(isKernels));
    networkManager.Start();
    EXPECT_TRUE(Becomes(isManaged));
}

TEST_F(DesktopNetworkTest, AnnouncesAnotherNetworkButNotEverySignal) {
    networkManager.SetStrength(100);
    networkManager.ConnectWiFi(0);
    Start(std::nullopt);
    int announced = 0;
    QObject::connect(network.get(), &DesktopNetwork::networkStatusChanged, [&] { ++announced; });
    EXPECT_TRUE(Becomes([](const auto& wiFi) { return wiFi.signalBars == 5; }));
    EXPECT_EQ(announced, 1);

    networkManager.SetStrength(20);
    EXPECT_TRUE(Becomes([](const auto& wiFi) { return wiFi.signalBars == 1; }));
    EXPECT_EQ(announced, 1);
}

TEST(DesktopNetwork, WorksWithoutABus) {
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nowhere");
    static std::atomic<int> readings = 0;
    const auto network = Async::Make<DesktopNetwork>([] { return NetworkState{{}, {QString::number(++readings)}}; });
    EXPECT_EQ(network->HostNames(), QStringList("1"));
    EXPECT_TRUE(Eventually([&] { return network->HostNames() != QStringList("1"); }));
    EXPECT_GT(network->LostAddresses(), 0);
}

TEST(KernelNetwork, TellsOfEachChange) {
    if (::unshare(CLONE_NEWNET) != 0 && ::unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        GTEST_SKIP() << "this machine gives tests no network of their own";
    int changes = 0;
    QObject receiver;
    Platform::FollowKernelNetwork(&receiver, [&] { ++changes; });
    EXPECT_FALSE(Platform::ReadKernelNetwork().hostNames.contains("127.0.0.1"));

    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP;
    EXPECT_EQ(::ioctl(socket, SIOCSIFFLAGS, &loopback), 0);
    ::close(socket);

    EXPECT_TRUE(Eventually([&] { return changes > 0; }));
    const NetworkState now = Platform::ReadKernelNetwork();
    EXPECT_TRUE(now.hostNames.contains("127.0.0.1"));
    EXPECT_TRUE(now.subnets.contains({QHostAddress("127.0.0.1"), 8}));
    EXPECT_FALSE(now.internetConnection);
}
