#pragma once

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QDBusVirtualObject>
#include <QRect>

#include <vector>

namespace Evening {

/// An object in a window as screen readers get it. The enums have the values of the accessibility service (AT-SPI).
struct AccessibleObject {
    enum Role { CheckBox = 7, Label = 29, Heading = 83 };
    enum State { Checked = 4, Enabled = 8, Focused = 12, Showing = 25 };

    QString program;
    QDBusObjectPath path;
    QString name = {};
    uint role = 0;
    quint64 states = 0;

    bool Is(State state) const { return states >> state & 1; }
};

/// Reads the content of all windows on a session bus. It takes the place of the desktop's accessibility service, with
/// which programs register when they start, so construct it before them.
class ScreenReader : public QDBusVirtualObject {
public:
    explicit ScreenReader(const QString& bus);

    /// Everything that is visible, in reading order.
    std::vector<AccessibleObject> Read() const;
    /// The object's rectangle on the screen.
    QRect PlaceOf(const AccessibleObject& object) const;

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override;

private:
    const QString address_;
    QDBusConnection bus_;
    QStringList programs_;
};

}  // namespace Evening
