#include <Core/Application/PreferenceBehaviors.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>

namespace {

/// A fake screen saver service, which counts the open requests to keep the display on.
class ScreenSaver : public QDBusVirtualObject {
public:
    explicit ScreenSaver(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "ScreenSaver")) {
        bus_.registerVirtualObject("/org/freedesktop/ScreenSaver", this);
        bus_.registerService("org.freedesktop.ScreenSaver");
    }
    ~ScreenSaver() override { QDBusConnection::disconnectFromBus("ScreenSaver"); }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        inhibitions += message.member() == "Inhibit" ? 1 : -1;
        return bus.send(message.createReply(1u));
    }

    int inhibitions = 0;

private:
    QDBusConnection bus_;
};

}  // namespace

TEST(PreferenceBehaviors, KeepTheDisplayOnWhileTheUserWantsIt) {
    const PrivateBus bus;
    const ScreenSaver screenSaver(bus.Address());
    const Tavu::EventManager events;
    const auto preferences = Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    Tavu::KeepDisplayActiveAccordingToPreferenceApplicationBehavior behavior(*preferences);
    const auto isOn = [&](bool isOn) { return Eventually([&] { return screenSaver.inhibitions == int(isOn); }); };

    preferences->AlwaysKeepDisplayOn.Set(true);
    behavior.OnInitializingProcess();
    EXPECT_TRUE(isOn(true));
    behavior.OnSuspending();
    EXPECT_TRUE(isOn(false));
    behavior.OnResuming();
    EXPECT_TRUE(isOn(true));
    preferences->AlwaysKeepDisplayOn.Set(false);
    EXPECT_TRUE(isOn(false));
}
