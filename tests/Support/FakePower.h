#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>

/// A fake UPower service on the test's bus. It has only the display device, which stands for all batteries.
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

    static inline const QString displayDevice = QStringLiteral("/org/freedesktop/UPower/devices/DisplayDevice");

    QDBusConnection bus_;
    QVariantMap properties_{{"IsPresent", false}, {"State", 0u}, {"Percentage", 0.0}};
};
