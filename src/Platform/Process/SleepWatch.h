#pragma once

#include <Async/Completion.h>

#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QObject>

namespace Platform {

/// Reports when the machine goes to sleep and when it wakes up, according to the login service. Without that service,
/// nothing is reported. Made with `Async::Make`; main thread.
class SleepWatch : public QObject, public Async::Object {
    Q_OBJECT
public:
    SleepWatch();

signals:
    /// The machine waits a few seconds until all copies of the deferral are gone.
    void fallingAsleep(Async::Deferral deferral, QPrivateSignal);
    void wokeUp();

private:
    Async::Task<> FollowAsync(std::stop_token token);
    /// Without this request, the machine would not wait for us.
    Async::Task<> AskForDelayAsync(std::stop_token token);
    Async::Task<> FallAsleepAsync(std::stop_token token);
    Q_SLOT void OnPrepareForSleep(bool isComing);

    QDBusConnection bus_{QString()};
    QDBusUnixFileDescriptor delay_;
};

}  // namespace Platform
