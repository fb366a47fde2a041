#pragma once

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QDBusVirtualObject>
#include <QRect>

#include <vector>

namespace Evening {

/// Something in a window, as people hear of it who do not see it. The numbers are those of the desktop's service.
struct Thing {
    enum Role { CheckBox = 7, Label = 29, Heading = 83 };
    enum State { Checked = 4, Enabled = 8, Focused = 12, Showing = 25 };

    QString program;
    QDBusObjectPath path;
    QString name = {};
    uint role = 0;
    quint64 states = 0;

    bool Is(State state) const { return states >> state & 1; }
};

/// Knows what the windows on a session bus show. It stands for the desktop's accessibility service, to which programs
/// say that they are there, so it has to come first.
class ScreenReader : public QDBusVirtualObject {
public:
    explicit ScreenReader(const QString& bus);

    /// Everything in sight, in the order in which it is read.
    std::vector<Thing> Read() const;
    /// On the screen.
    QRect PlaceOf(const Thing& thing) const;

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override;

private:
    const QString address_;
    QDBusConnection bus_;
    QStringList programs_;
};

}  // namespace Evening
