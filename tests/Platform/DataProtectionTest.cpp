#include <Platform/DataProtection.h>
#include <Platform/Folders.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusReply>
#include <QFileInfo>
#include <QTemporaryDir>

using Platform::DataProtection;

namespace {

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

private:
    QProcess daemon_;
};

QString KeyFile() { return Platform::ConfigFolder() + "/settings.key"; }

}  // namespace

TEST(DataProtection, KeepsItsKeyInTheSecretServiceAndNeverAsksTheUser) {
    static const PrivateBus bus;  // the end of a bus ends those who used the service
    const QByteArray secret = "3.1415926";
    const auto protectedBefore = Await(DataProtection::OpenAsync({})).Protect(secret);
    ASSERT_TRUE(QFile::exists(KeyFile()));
    QByteArray box;
    {
        const Keyring keyring(Keyring::Unlocked);
        const auto protection = Await(DataProtection::OpenAsync({}));
        EXPECT_EQ(protection.Unprotect(protectedBefore), secret);
        box = protection.Protect(secret);
        EXPECT_FALSE(box.contains(secret));
        ASSERT_TRUE(QFile::remove(KeyFile()));
        EXPECT_EQ(Await(DataProtection::OpenAsync({})).Unprotect(box), secret);
    }
    {
        const Keyring keyring(Keyring::Locked);  // nobody is there who could answer a question
        EXPECT_THROW(static_cast<void>(Await(DataProtection::OpenAsync({})).Unprotect(box)), std::runtime_error);
    }
}

TEST(DataProtection, HasAKeyFileWithoutSecretService) {
    const PrivateBus bus;
    // The first two are started at the same time, and have to agree on a key.
    const auto first = DataProtection::OpenAsync({}), second = DataProtection::OpenAsync({});
    const QByteArray box = Await(first).Protect("secret");
    EXPECT_EQ(Await(second).Unprotect(box), "secret");
    EXPECT_EQ(Await(DataProtection::OpenAsync({})).Unprotect(box), "secret");
    EXPECT_EQ(QFileInfo(KeyFile()).permissions() & ~(QFile::ReadUser | QFile::WriteUser),
              QFile::ReadOwner | QFile::WriteOwner);

    for (const QByteArray& damaged : {QByteArray(), QByteArray("short"), box.chopped(1), box + 'x'})
        EXPECT_THROW(static_cast<void>(Await(first).Unprotect(damaged)), std::runtime_error);
}
