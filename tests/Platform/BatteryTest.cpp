#include <Platform/Battery.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>

using Status = Platform::BatteryReport::Status;

namespace {

const QString displayDevice = QStringLiteral("/org/freedesktop/UPower/devices/DisplayDevice");

/// All batteries as one, as UPower shows them.
class FakePower : public QDBusVirtualObject {
public:
    explicit FakePower(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "UPower")) {
        bus_.registerVirtualObject(displayDevice, this);
        bus_.registerService("org.freedesktop.UPower");
    }
    ~FakePower() override { bus_.unregisterObject(displayDevice); }

    void Change(const QVariantMap& properties) {
        properties_.insert(properties);
        QDBusMessage changed =
            QDBusMessage::createSignal(displayDevice, "org.freedesktop.DBus.Properties", "PropertiesChanged");
        bus_.send(changed << "org.freedesktop.UPower.Device" << properties << QStringList());
    }

private:
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        return bus.send(message.createReply(properties_));
    }
    QString introspect(const QString&) const override { return {}; }

    QDBusConnection bus_;
    QVariantMap properties_{{"IsPresent", false}, {"State", 0u}, {"Percentage", 0.0}};
};

}  // namespace

TEST(BatteryTest, FollowsWhatTheMachineLivesOn) {
    PrivateBus bus;
    FakePower power(bus.Address());
    const auto battery = Async::Make<Platform::Battery>();
    EXPECT_FALSE(battery->Report());
    ASSERT_TRUE(Eventually([&] { return battery->Report().has_value(); }));
    EXPECT_EQ(battery->Report()->status, Status::NotPresent);
    EXPECT_FALSE(battery->Report()->percentage);

    power.Change({{"IsPresent", true}, {"State", 2u}, {"Percentage", 62.5}});
    EXPECT_TRUE(Eventually([&] { return battery->Report()->status == Status::Discharging; }));
    EXPECT_EQ(battery->Report()->percentage, 62.5);
    power.Change({{"State", 1u}});
    EXPECT_TRUE(Eventually([&] { return battery->Report()->status == Status::Charging; }));
}
