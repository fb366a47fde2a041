#pragma once

#include <QProcess>

#include <sys/prctl.h>
#include <csignal>

/// A message bus for this test, in place of both the system bus and the session bus. Construct it before anything
/// connects to either; a fake service takes a connection of its own with `QDBusConnection::connectToBus(Address(),
/// name)`.
class PrivateBus {
public:
    PrivateBus() {
        daemon_.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
        daemon_.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        if (!daemon_.waitForReadyRead()) qFatal("No dbus-daemon: %s", qPrintable(daemon_.errorString()));
        address_ = daemon_.readLine().trimmed();
        qputenv("DBUS_SYSTEM_BUS_ADDRESS", address_);
        qputenv("DBUS_SESSION_BUS_ADDRESS", address_);
    }
    PrivateBus(const PrivateBus&) = delete;
    ~PrivateBus() {
        daemon_.kill();
        daemon_.waitForFinished();
    }

    QString Address() const { return address_; }

private:
    QProcess daemon_;
    QByteArray address_;
};
