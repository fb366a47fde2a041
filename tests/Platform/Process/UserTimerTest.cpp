#include <Platform/Process/UserTimer.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QFile>

namespace {

/// The user's systemd, which notes down what it is asked to do.
class FakeSystemd : public QDBusVirtualObject {
public:
    explicit FakeSystemd(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "systemd")) {
        bus_.registerVirtualObject("/org/freedesktop/systemd1", this);
        bus_.registerService("org.freedesktop.systemd1");
    }
    ~FakeSystemd() override { bus_.unregisterObject("/org/freedesktop/systemd1"); }

    QStringList calls;
    QString refused;

private:
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        calls << message.member();
        return bus.send(message.member() == refused ? message.createErrorReply("no", "No") : message.createReply());
    }
    QString introspect(const QString&) const override { return {}; }

    QDBusConnection bus_;
};

QByteArray Unit(const QString& name) {
    QFile file(qEnvironmentVariable("XDG_CONFIG_HOME") + "/systemd/user/" + name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST(UserTimerTest, LeavesUnitsOnlyWhereSomebodyStartsThem) {
    const Platform::UserTimer timer{.name = "tavu-test",
                                    .description = "A test",
                                    .program = "/opt/100% Tavu/tavu-test",
                                    .pause = std::chrono::minutes(15)};
    PrivateBus bus;
    EXPECT_FALSE(Await(timer.StartAsync()));
    EXPECT_EQ(Unit("tavu-test.timer"), "");

    FakeSystemd systemd(bus.Address());
    EXPECT_TRUE(Await(timer.StartAsync()));
    EXPECT_TRUE(Unit("tavu-test.service").contains(R"(ExecStart="/opt/100%% Tavu/tavu-test")"));
    EXPECT_TRUE(Unit("tavu-test.service").contains("ConditionFileIsExecutable=/opt/100%% Tavu/tavu-test\n"))
        << "it may be uninstalled";
    EXPECT_TRUE(Unit("tavu-test.timer").contains("OnUnitInactiveSec=15min"));
    EXPECT_EQ(systemd.calls.last(), "StartUnit");

    Await(timer.StopAsync());
    EXPECT_TRUE(systemd.calls.contains("StopUnit") && systemd.calls.contains("DisableUnitFiles"));
    EXPECT_EQ(Unit("tavu-test.timer") + Unit("tavu-test.service"), "");

    systemd.refused = "EnableUnitFiles";
    EXPECT_FALSE(Await(timer.StartAsync()));
    EXPECT_EQ(Unit("tavu-test.timer") + Unit("tavu-test.service"), "");

    // A user who changes the setting twice at once gets the last choice.
    systemd.refused.clear();
    const auto start = timer.StartAsync();
    Await(timer.StopAsync());
    EXPECT_TRUE(Await(start));
    EXPECT_EQ(Unit("tavu-test.timer") + Unit("tavu-test.service"), "");
}
