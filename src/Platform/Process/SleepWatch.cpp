#include "SleepWatch.h"

#include <Async/Cancellation.h>

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

namespace Platform {

namespace {

const QString loginService = QStringLiteral("org.freedesktop.login1");
const QString loginPath = QStringLiteral("/org/freedesktop/login1");
const QString loginManager = QStringLiteral("org.freedesktop.login1.Manager");

}  // namespace

SleepWatch::SleepWatch() {
    const auto follow = [this] {
        if (!Token().stop_requested()) static_cast<void>(FollowAsync(Token()));
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);  // coroutines need a finished constructor
}

Async::Task<> SleepWatch::FollowAsync(std::stop_token token) {
    // Waits for the bus, also to resolve the service's name: any user of this machine can send such a signal.
    bus_ = co_await Async::RunInBackground([this] {
        auto bus = QDBusConnection::systemBus();
        bus.connect(loginService, loginPath, loginManager, "PrepareForSleep", this, SLOT(OnPrepareForSleep(bool)));
        return bus;
    });
    co_await AskForDelayAsync(token);
}

Async::Task<> SleepWatch::AskForDelayAsync(std::stop_token token) {
    QDBusMessage message = QDBusMessage::createMethodCall(loginService, loginPath, loginManager, "Inhibit");
    message.setAutoStartService(false);
    message << "sleep" << "Tavu" << "Saves what is open" << "delay";
    QDBusPendingCallWatcher answer(bus_.asyncCall(message, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    const QDBusPendingReply<QDBusUnixFileDescriptor> delay = answer;
    if (!delay.isError()) delay_ = delay.value();
}

Async::Task<> SleepWatch::FallAsleepAsync(std::stop_token token) {
    auto [deferral, over] = Async::Defer(token);
    emit fallingAsleep(std::move(deferral), QPrivateSignal());
    co_await over;
    delay_ = {};
}

void SleepWatch::OnPrepareForSleep(bool isComing) {
    if (isComing) {
        static_cast<void>(FallAsleepAsync(Token()));
    } else {
        static_cast<void>(AskForDelayAsync(Token()));
        emit wokeUp();
    }
}

}  // namespace Platform
