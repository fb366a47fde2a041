#include <Platform/Process/SingleInstance.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnectionInterface>
#include <QDBusInterface>
#include <QDBusPendingReply>

using Platform::SingleInstance;

TEST(SingleInstance, LeavesASmallProgramBesideItANameOfItsOwn) {
    const PrivateBus bus;
    SingleInstance application, tile("com.tavuapp.Tavu.Tile");
    EXPECT_TRUE(application.IsFirst());
    EXPECT_TRUE(tile.IsFirst());
    int applicationStarts = 0, tileStarts = 0;
    QObject::connect(&application, &SingleInstance::launched, &application, [&] { ++applicationStarts; });
    QObject::connect(&tile, &SingleInstance::launched, &tile, [&] { ++tileStarts; });
    const QString later = "a later start";
    QDBusConnection::connectToBus(bus.Address(), later)
        .asyncCall(QDBusMessage::createMethodCall("com.tavuapp.Tavu.Tile", "/com/tavuapp/Tavu/Tile",
                                                  "org.freedesktop.Application", "Activate")
                   << QVariantMap());
    EXPECT_TRUE(Eventually([&] { return tileStarts == 1; }));
    EXPECT_EQ(applicationStarts, 0);
    QDBusConnection::disconnectFromBus(later);
}

/// The previous instance takes its time to end, as when a server does not answer; the next one has waited and goes on.
/// A third start, or a link, has to reach it.
TEST(SingleInstance, IsReachedAfterTheOneBeforeHasEndedSlowly) {
    const PrivateBus bus;
    const QString name = "com.tavuapp.Tavu", before = "the one before", later = "a later start";
    ASSERT_TRUE(QDBusConnection::connectToBus(bus.Address(), before).registerService(name));
    std::optional<SingleInstance> next(std::in_place);
    EXPECT_FALSE(next->IsFirst());
    EXPECT_FALSE(next->HandOver("tavu:play"));
    QString launched;
    QObject::connect(&*next, &SingleInstance::launched, &*next, [&](const QString& argument) { launched = argument; });
    next->Succeed();
    QDBusConnection::disconnectFromBus(before);

    QDBusConnection desktop = QDBusConnection::connectToBus(bus.Address(), later);
    const auto hasOwner = [&] { return desktop.interface()->isServiceRegistered(name).value(); };
    ASSERT_TRUE(Eventually(hasOwner));
    QDBusMessage link =
        QDBusMessage::createMethodCall(name, "/com/tavuapp/Tavu", "org.freedesktop.Application", "Open");
    desktop.asyncCall(link << QStringList{"tavu:play?1"} << QVariantMap());
    EXPECT_TRUE(Eventually([&] { return launched == "tavu:play?1"; }));

    // The process itself lives on.
    next.reset();
    EXPECT_TRUE(Eventually([&] { return !hasOwner(); }));
    QDBusConnection::disconnectFromBus(later);
}
