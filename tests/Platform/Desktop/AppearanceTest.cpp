#include <Platform/Desktop/Appearance.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusVariant>
#include <QDBusVirtualObject>

using Platform::Appearance;

namespace {

using Settings = QMap<QString, QVariantMap>;

class FakePortal : public QDBusVirtualObject {
public:
    explicit FakePortal(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "Portal")) {
        qDBusRegisterMetaType<Settings>();
        bus_.registerVirtualObject(path_, this);
        bus_.registerService("org.freedesktop.portal.Desktop");
    }
    ~FakePortal() override { bus_.unregisterObject(path_); }

    void Set(const QString& group, const QString& key, const QVariant& value) {
        settings_[group][key] = value;
        QDBusMessage changed = QDBusMessage::createSignal(path_, "org.freedesktop.portal.Settings", "SettingChanged");
        bus_.send(changed << group << key << QVariant::fromValue(QDBusVariant(value)));
    }

private:
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        return message.member() == "ReadAll" && bus.send(message.createReply(QVariant::fromValue(settings_)));
    }
    QString introspect(const QString&) const override { return {}; }

    const QString path_ = "/org/freedesktop/portal/desktop";
    QDBusConnection bus_;
    Settings settings_;
};

}  // namespace

TEST(AppearanceTest, FollowsTheDesktop) {
    const PrivateBus bus;
    FakePortal portal(bus.Address());
    portal.Set("org.gnome.desktop.interface", "text-scaling-factor", 1.25);
    const auto appearance = Async::Make<Appearance>();
    EXPECT_EQ(appearance->Present(), Appearance::Preferences{});
    const auto becomes = [&](const Appearance::Preferences& preferences) {
        return Eventually([&] { return appearance->Present() == preferences; });
    };
    EXPECT_TRUE(becomes({.textScale = 1.25}));

    portal.Set("org.gnome.desktop.interface", "enable-animations", false);
    EXPECT_TRUE(becomes({.textScale = 1.25, .reducedMotion = true}));
    portal.Set("org.freedesktop.appearance", "contrast", 1u);
    portal.Set("org.gnome.desktop.interface", "text-scaling-factor", "large");
    EXPECT_TRUE(becomes({.reducedMotion = true, .highContrast = true}));
}
