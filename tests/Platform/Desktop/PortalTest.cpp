#include <Async/Clock.h>
#include <Platform/Desktop/Mail.h>
#include <Platform/Desktop/OpenWith.h>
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

/// The desktop's portal, whose user answers each question with `response`.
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
        method = message.member();
        options = qdbus_cast<QVariantMap>(message.arguments().constLast());
        auto files = qdbus_cast<QList<QDBusUnixFileDescriptor>>(options["attachment_fds"]);
        if (method == "OpenFile") files << message.arguments().at(1).value<QDBusUnixFileDescriptor>();
        QFile read;
        if (!files.isEmpty() &&
            read.open(::dup(files.first().fileDescriptor()), QFile::ReadOnly, QFile::AutoCloseHandle))
            file = read.readAll();
        const QString path = "/org/freedesktop/portal/desktop/request/" + message.service().mid(1).replace('.', '_') +
                             '/' + options["handle_token"].toString();
        bus.send(QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response")
                 << response_ << QVariantMap());
        bus.send(message.createReply(QVariant::fromValue(QDBusObjectPath(path))));
        return true;
    }

    QString method;
    QVariantMap options;
    QByteArray file;

private:
    const uint response_;
    QDBusConnection bus_;
};

}  // namespace

class PortalTest : public testing::Test {
protected:
    void SetUp() override {
        qputenv("PATH", programs.path().toUtf8() + ":/usr/bin:/bin");
        WriteFile(file, "PK");
    }
    void TearDown() override { qputenv("PATH", path); }

    static void WriteFile(const QString& path, const QByteArray& content) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    /// Installs a command for desktops without a portal, which records its arguments.
    void Install(const QString& command, const QByteArray& end) {
        WriteFile(programs.filePath(command), "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"${0%/*}/asked\"\n" + end + '\n');
    }
    QByteArray Asked() const {
        QFile file(programs.filePath("asked"));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    const QByteArray path = qgetenv("PATH");
    const PrivateBus bus;
    const QTemporaryDir programs;
    const QString file = programs.filePath("Diagnostics.zip");
    const Platform::Mail mail{
        .recipient = "ada@example.org", .subject = "Tavu's $(logs)", .body = "One; two", .attachment = file};
};

TEST_F(PortalTest, TakesMail) {
    const Portal portal(bus.Address(), 0);
    Await(Platform::ComposeMailAsync(mail, {}));
    EXPECT_EQ(portal.options["address"], "ada@example.org");
    EXPECT_EQ(portal.options["subject"], "Tavu's $(logs)");
    EXPECT_EQ(portal.options["body"], "One; two");
    EXPECT_EQ(portal.file, "PK");
    EXPECT_EQ(Asked(), "");
}

TEST_F(PortalTest, LeavesMailToTheMailProgramWhereNobodyAnswers) {
    Install("xdg-email", "exit 0");
    const Portal portal(bus.Address(), 2);
    Await(Platform::ComposeMailAsync(mail, {}));
    EXPECT_EQ(Asked().toStdString(), "--utf8\n--subject\nTavu's $(logs)\n--body\nOne; two\n--attach\n" +
                                         file.toStdString() + "\nada@example.org\n");
}

TEST_F(PortalTest, LetsTheUserChooseWhatOpensAFile) {
    {
        const Portal portal(bus.Address(), 0);
        Await(Platform::OpenWithAsync(file, {}));
        EXPECT_EQ(portal.method, "OpenFile");
        EXPECT_EQ(portal.options["ask"], true);
        EXPECT_EQ(portal.file, "PK");
    }
    Install("xdg-open", "exit 0");
    Await(Platform::OpenWithAsync(file, {}));
    EXPECT_EQ(Asked().toStdString(), file.toStdString() + '\n');
}

TEST_F(PortalTest, SaysWhenNobodyTakesMail) {
    qputenv("PATH", programs.path().toUtf8());  // hides a mail program that this machine may have
    EXPECT_THROW(Await(Platform::ComposeMailAsync(mail, {})), std::runtime_error) << "no program";
    SetUp();
    Install("xdg-email", "exit 3");
    EXPECT_THROW(Await(Platform::ComposeMailAsync(mail, {})), std::runtime_error) << "it found none either";
}

TEST_F(PortalTest, GivesASlowMachineTimeToFindNoMailProgramButNotUntilOneCloses) {
    Install("xdg-email", "while [ ! -e \"${0%/*}/end\" ]; do sleep 0.05; done; exit 3");
    Async::ManualClock clock;
    const auto begin = [&] {
        auto composed = Platform::ComposeMailAsync(mail, {});
        EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty(); }));
        return composed;
    };
    const auto open = begin();
    clock.Advance(std::chrono::minutes(1));
    Await(open);

    QFile::remove(programs.filePath("asked"));
    const auto searching = begin();
    clock.Advance(std::chrono::seconds(20));
    WriteFile(programs.filePath("end"), {});
    EXPECT_THROW(Await(searching), std::runtime_error);
}
