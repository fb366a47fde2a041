#include <Platform/Process/SleepWatch.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusMessage>

using Platform::SleepWatch;

namespace {

/// A program on the system bus that says that the machine goes to sleep.
struct Speaker {
    Speaker(const PrivateBus& bus, const QString& name)
        : connection(QDBusConnection::connectToBus(bus.Address(), name)) {}

    void Tell(bool isComing) {
        QDBusMessage signal =
            QDBusMessage::createSignal("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep");
        connection.send(signal << isComing);
    }

    QDBusConnection connection;
};

}  // namespace

TEST(SleepWatch, BelievesOnlyTheLoginService) {
    const PrivateBus bus;
    Speaker stranger(bus, "stranger"), service(bus, "service");
    const auto watch = Async::Make<SleepWatch>();
    QStringList heard;
    QObject::connect(watch.get(), &SleepWatch::fallingAsleep, [&] { heard << "asleep"; });
    QObject::connect(watch.get(), &SleepWatch::wokeUp, [&] { heard << "awake"; });

    ASSERT_TRUE(service.connection.registerService("org.freedesktop.login1"));
    EXPECT_TRUE(Eventually([&] {
        stranger.Tell(true);
        service.Tell(false);
        return !heard.empty();
    }));
    EXPECT_FALSE(heard.contains("asleep"));
    service.Tell(true);
    EXPECT_TRUE(Eventually([&] { return heard.contains("asleep"); }));
}
