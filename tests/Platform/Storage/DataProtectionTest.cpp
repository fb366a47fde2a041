#include <Platform/Storage/DataProtection.h>
#include <Platform/Storage/Folders.h>
#include <Support/Keyring.h>

#include <QElapsedTimer>
#include <QFileInfo>

using Platform::DataProtection;

namespace {

QString KeyFile() { return Platform::ConfigFolder() + "/settings.key"; }

}  // namespace

TEST(DataProtection, KeepsItsKeyInTheSecretServiceAndAsksBeforeItIsUnlocked) {
    static const PrivateBus bus;  // static, since the processes that used the service end with the bus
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
        const Keyring keyring(Keyring::Locked);  // nobody could answer a question
        EXPECT_THROW(static_cast<void>(Await(DataProtection::OpenAsync({}))), std::runtime_error);
        EXPECT_FALSE(QFile::exists(KeyFile())) << "only the user decides to go on with another key";

        int questions = 0;
        const auto refuse = []() -> Async::Task<> { co_return; };
        DataProtection::offerToUnlock = [&] {
            ++questions;
            return refuse();
        };
        const auto first = DataProtection::OpenAsync({}), second = DataProtection::OpenAsync({});
        EXPECT_THROW(static_cast<void>(Await(first).Unprotect(box)), std::runtime_error);
        EXPECT_EQ(Await(second).Unprotect(Await(first).Protect(secret)), secret);
        EXPECT_EQ(questions, 1);
        DataProtection::offerToUnlock = nullptr;
    }
}

TEST(DataProtection, GivesUpWithoutANewKeyWhenTheWindowClosesWhileTheKeyringAsks) {
    static const PrivateBus bus;
    {
        const Keyring keyring(Keyring::Unlocked);
        Await(DataProtection::OpenAsync({}));
    }
    const Keyring keyring(Keyring::Locked);
    static const auto unlock = [](std::stop_token token) -> Async::Task<> {
        co_await DataProtection::UnlockAsync(token);
    };
    std::stop_source window;
    bool isAsked = false;
    DataProtection::offerToUnlock = [&] {
        keyring.Hang();  // the service hangs as long as nobody answers its dialog
        isAsked = true;
        return unlock(window.get_token());
    };
    const auto opening = DataProtection::OpenAsync({});
    ASSERT_TRUE(Eventually([&] { return isAsked; }));
    window.request_stop();
    EXPECT_THROW(static_cast<void>(Await(opening)), Async::OperationCanceled);
    EXPECT_FALSE(QFile::exists(KeyFile()));
    DataProtection::offerToUnlock = nullptr;
}

TEST(DataProtection, KeepsItsKeyInTheSecretServiceOfPlasmaToo) {
    static const PrivateBus bus;
    const Keyring keyring(Keyring::Unlocked);
    qputenv("KDE_SESSION_VERSION", "5");
    const QByteArray box = Await(DataProtection::OpenAsync({})).Protect("secret");
    EXPECT_FALSE(QFile::exists(KeyFile()));
    EXPECT_EQ(Await(DataProtection::OpenAsync({})).Unprotect(box), "secret");
}

TEST(DataProtection, WaitsOnceForASecretServiceThatHangs) {
    static const PrivateBus bus;
    const Keyring keyring(Keyring::Unlocked);
    const QByteArray box = Await(DataProtection::OpenAsync({})).Protect("secret");
    keyring.Hang();
    Await(DataProtection::OpenAsync({}));
    QElapsedTimer time;
    time.start();
    EXPECT_THROW(static_cast<void>(Await(DataProtection::OpenAsync({})).Unprotect(box)), std::runtime_error);
    EXPECT_LT(time.elapsed(), 1500);
    keyring.GoOn();
    EXPECT_TRUE(Eventually([&] {
        try {
            return Await(DataProtection::OpenAsync({})).Unprotect(box) == "secret";
        } catch (const std::runtime_error&) {
            return false;
        }
    })) << "it is asked again";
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
