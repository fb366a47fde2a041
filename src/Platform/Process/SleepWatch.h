#pragma once

#include <Async/Completion.h>

#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QObject>

namespace Platform {

/// Tells that the machine goes to sleep and that it is awake again, as the login service has it. Without that service
/// neither comes. Made with `Async::Make`; main thread.
class SleepWatch : public QObject, public Async::Object {
    Q_OBJECT
public:
    SleepWatch();

signals:
    /// The machine waits a few seconds for those who keep the deferral.
    void fallingAsleep(Async::Deferral deferral, QPrivateSignal);
    void wokeUp();

private:
    Async::Task<> FollowAsync(std::stop_token token);
    /// Without it the machine would not wait for us.
    Async::Task<> AskForDelayAsync(std::stop_token token);
    Async::Task<> FallAsleepAsync(std::stop_token token);
    Q_SLOT void OnPrepareForSleep(bool isComing);

    QDBusConnection bus_{QString()};
    QDBusUnixFileDescriptor delay_;
};

}  // namespace Platform
