#pragma once

#include <Async/Completion.h>

#include <QDBusConnection>
#include <QObject>

namespace Platform {

/// What the user has set for the whole desktop to make it easier to see, as reported by the desktop's portal; defaults
/// without a portal. Made with `Async::Make`; main thread.
class Appearance : public QObject, public Async::Object {
    Q_OBJECT
public:
    struct Preferences {
        double textScale = 1;
        bool reducedMotion = false;
        bool highContrast = false;

        bool operator==(const Preferences&) const = default;
    };

    Appearance();

    const Preferences& Present() const { return present_; }

signals:
    void changed(QPrivateSignal);

private:
    Async::Task<> FollowAsync(std::stop_token token);
    Async::Task<> ReadAsync(std::stop_token token);
    Q_SLOT void Read();

    QDBusConnection bus_{QString()};
    Preferences present_;
};

}  // namespace Platform
