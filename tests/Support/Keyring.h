#pragma once

#include "Await.h"
#include "PrivateBus.h"

#include <Platform/Storage/Folders.h>

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusReply>

#include <csignal>

/// A Secret Service with a password of its own, on the test's bus.
class Keyring {
public:
    enum State { Unlocked, Locked };

    explicit Keyring(State state) {
        auto environment = QProcessEnvironment::systemEnvironment();
        for (const char* folder : {"HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
            environment.insert(folder, Platform::DataFolder());
        daemon_.setProcessEnvironment(environment);
        daemon_.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
        QStringList arguments{"--foreground", "--components=secrets"};
        if (state == Unlocked) arguments << "--unlock";
        daemon_.start("gnome-keyring-daemon", arguments);
        if (state == Unlocked) daemon_.write("password");
        daemon_.closeWriteChannel();
        const auto bus = QDBusConnection::sessionBus();
        EXPECT_TRUE(
            Eventually([&] { return bus.interface()->isServiceRegistered("org.freedesktop.secrets").value(); }));
    }
    ~Keyring() {
        daemon_.kill();
        daemon_.waitForFinished();
    }

    /// Stops the process, so that calls to the service get no answer.
    void Hang() const { ::kill(pid_t(daemon_.processId()), SIGSTOP); }
    void GoOn() const { ::kill(pid_t(daemon_.processId()), SIGCONT); }

private:
    QProcess daemon_;
};
