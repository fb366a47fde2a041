#include <Async/Clock.h>
#include <Platform/Mail.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <unistd.h>

namespace {

/// The desktop's portal, whose user closes each message with `response`.
class Portal : public QDBusVirtualObject {
public:
    Portal(const QString& bus, uint response)
        : response_(response), bus_(QDBusConnection::connectToBus(bus, "portal")) {
        bus_.registerVirtualObject("/org/freedesktop/portal/desktop", this, QDBusConnection::SubPath);
        bus_.registerService("org.freedesktop.portal.Desktop");
    }
    ~Portal() override { QDBusConnection::disconnectFromBus("portal"); }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        options = qdbus_cast<QVariantMap>(message.arguments().value(1));
        const auto files = qdbus_cast<QList<QDBusUnixFileDescriptor>>(options["attachment_fds"]);
        QFile file;
        if (!files.isEmpty() &&
            file.open(::dup(files.first().fileDescriptor()), QFile::ReadOnly, QFile::AutoCloseHandle))
            attachment = file.readAll();
        const QString path = "/org/freedesktop/portal/desktop/request/" + message.service().mid(1).replace('.', '_') +
                             '/' + options["handle_token"].toString();
        bus.send(QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response")
                 << response_ << QVariantMap());
        bus.send(message.createReply(QVariant::fromValue(QDBusObjectPath(path))));
        return true;
    }

    QVariantMap options;
    QByteArray attachment;

private:
    const uint response_;
    QDBusConnection bus_;
};

}  // namespace

class MailTest : public testing::Test {
protected:
    void SetUp() override {
        qputenv("PATH", programs.path().toUtf8() + ":/usr/bin:/bin");
        WriteFile(mail.attachment, "PK");
    }
    void TearDown() override { qputenv("PATH", path); }

    static void WriteFile(const QString& path, const QByteArray& content) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    /// The command of desktops without a portal. It notes down what it was asked for.
    void InstallMailProgram(const QByteArray& end) {
        WriteFile(programs.filePath("xdg-email"),
                  "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"${0%/*}/asked\"\n" + end + '\n');
    }
    QByteArray Asked() const {
        QFile file(programs.filePath("asked"));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    const QByteArray path = qgetenv("PATH");
    const PrivateBus bus;
    const QTemporaryDir programs;
    const Platform::Mail mail{.recipient = "ada@example.org",
                              .subject = "Tavu's $(logs)",
                              .body = "One; two",
                              .attachment = programs.filePath("Diagnostics.zip")};
};

TEST_F(MailTest, GoesThroughThePortal) {
    const Portal portal(bus.Address(), 0);
    Await(Platform::ComposeMailAsync(mail, {}));
    EXPECT_EQ(portal.options["address"], "ada@example.org");
    EXPECT_EQ(portal.options["subject"], "Tavu's $(logs)");
    EXPECT_EQ(portal.options["body"], "One; two");
    EXPECT_EQ(portal.attachment, "PK");
    EXPECT_EQ(Asked(), "");
}

TEST_F(MailTest, GoesToTheMailProgramWhereNoPortalTakesIt) {
    InstallMailProgram("exit 0");
    const Portal portal(bus.Address(), 2);
    Await(Platform::ComposeMailAsync(mail, {}));
    EXPECT_EQ(Asked().toStdString(), "--utf8\n--subject\nTavu's $(logs)\n--body\nOne; two\n--attach\n" +
                                         mail.attachment.toStdString() + "\nada@example.org\n");
}

TEST_F(MailTest, SaysWhenNobodyTakesIt) {
    EXPECT_THROW(Await(Platform::ComposeMailAsync(mail, {})), std::runtime_error) << "no program";
    InstallMailProgram("exit 3");
    EXPECT_THROW(Await(Platform::ComposeMailAsync(mail, {})), std::runtime_error) << "it found none either";
}

TEST_F(MailTest, DoesNotWaitForTheMailProgramToClose) {
    InstallMailProgram("exec sleep 30");
    Async::TurnedClock clock;
    const auto composed = Platform::ComposeMailAsync(mail, {});
    EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty(); }));
    clock.Turn(std::chrono::seconds(5));
    Await(composed);
}
