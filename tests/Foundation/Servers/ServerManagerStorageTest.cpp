#include <Foundation/Events/EventManager.h>
#include <Foundation/Servers/ServerManagerStorage.h>
#include <Net/Devices/ConnectionRules.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>

#include <QFile>

using namespace TavuNet;
using Tavu::ServerManagerStorage;

namespace {

struct ServerManagerStorageTest : testing::Test {
    /// The devices that the next run restores from the file. With `work`, that run changes and saves them.
    static std::shared_ptr<const KnownDevices> NextRun(const std::function<void(TavuServerManager&)>& work = {}) {
        TavuServerManager manager;
        const auto storage = Async::Make<ServerManagerStorage>(manager);
        Await(storage->RestoreAsync());
        if (work) {
            work(manager);
            Await(storage->SaveAsync());
        }
        return TavuServerManager::Published();
    }

    void TearDown() override { Async::Home::Leave(std::chrono::seconds(5)); }  // the last save uses the members below
    ServerManagerStorageTest() { TavuNet::allowInsecureConnections = AutoDowngradeToInsecureConnection::Never; }

    static void AddAttic(TavuServerManager& manager) {
        const auto server = std::make_shared<TavuServer>("attic");
        const auto connection = std::make_shared<TavuConnection>(QUrl("https://attic.example:32400"));
        connection->accessToken = "secret";
        connection->SetConnectionState(ConnectionState::Available);
        manager.MergeConnection(server, connection);
        manager.SetPrimaryServer(server);
    }

    const Tavu::EventManager events;
    TavuServerManager manager;  ///< stays until the last save has read it

    static QByteArray File() {
        QFile file(Platform::DataFolder() + "/ServerManagerState.xml");
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
};

}  // namespace

TEST_F(ServerManagerStorageTest, BringsBackServersAndTokensThatNobodyCanRead) {
    EXPECT_EQ(NextRun(AddAttic)->PrimaryServer()->id, "attic");
    EXPECT_TRUE(File().contains("<AccessToken>protected:"));
    EXPECT_FALSE(File().contains("secret"));

    const auto known = NextRun();
    ASSERT_TRUE(known->PrimaryServer());
    EXPECT_EQ(known->PrimaryServer()->ActiveConnection()->accessToken, "secret");
    EXPECT_EQ(known->PrimaryServer()->ActiveConnection()->State(), ConnectionState::Untested);
}

TEST_F(ServerManagerStorageTest, KeepsTheAccountLocked) {
    const MyTavuAccount tom{.userName = "tom", .accessToken = "secret", .id = 7, .isInHome = true, .pinHash = "A1"};
    NextRun([&](TavuServerManager& manager) { manager.SetMyTavuAccount(tom); });
    EXPECT_FALSE(File().contains("secret"));
    const auto known = NextRun();
    EXPECT_EQ(known->MyTavuAccount(), tom);
    EXPECT_TRUE(known->MyTavuAccount().isLocked);
}

TEST_F(ServerManagerStorageTest, KeepsTokensWhoseKeyIsNotThereForTheSameUser) {
    const auto signIn = [](TavuServerManager& manager) {
        AddAttic(manager);
        manager.SetMyTavuAccount({.accessToken = "secret", .id = 7});
    };
    const QString key = Platform::ConfigFolder() + "/settings.key";
    const auto work = [](TavuServerManager& manager) { manager.Publish(); };
    const auto signOut = [](TavuServerManager& manager) { manager.SetMyTavuAccount({}); };
    for (const auto& [meanwhile, token] :
         {std::pair<std::function<void(TavuServerManager&)>, QString>(work, "secret"), {signOut, QString()}}) {
        NextRun(signIn);
        ASSERT_TRUE(QFile::rename(key, key + ".away"));
        const auto known = NextRun(meanwhile);
        EXPECT_EQ(known->PrimaryServer()->GetAnyAccessToken(), "");
        EXPECT_FALSE(known->MyTavuAccount().IsSignedIn());

        QFile::remove(key);
        ASSERT_TRUE(QFile::rename(key + ".away", key));
        EXPECT_EQ(NextRun()->PrimaryServer()->GetAnyAccessToken(), token);
        EXPECT_EQ(NextRun()->MyTavuAccount().accessToken, token);
    }
}

TEST_F(ServerManagerStorageTest, ForgetsWhoSignedOutWhileTheDiskWasFull) {
    const auto storage = Async::Make<ServerManagerStorage>(manager);
    Await(storage->RestoreAsync());
    manager.SetMyTavuAccount({.accessToken = "secret", .id = 7});
    Await(storage->SaveAsync());
    {
        const FullDisk disk;
        AddAttic(manager);
        EXPECT_THROW(Await(storage->SaveAsync()), Tavu::FileStorageException);
        EXPECT_EQ(NextRun()->MyTavuAccount().accessToken, "secret");
        manager.SetMyTavuAccount({});
        EXPECT_THROW(Await(storage->SaveAsync()), Tavu::FileStorageException);
    }
    EXPECT_EQ(NextRun()->MyTavuAccount(), MyTavuAccount());
}

TEST_F(ServerManagerStorageTest, KeepsWhoSignedInBeforeThereWasRoomForAKey) {
    Async::ManualClock clock;
    for (const bool isKilled : {false, true}) {
        QFile::remove(Platform::ConfigFolder() + "/settings.key");
        QFile::remove(Platform::DataFolder() + "/ServerManagerState.xml");
        manager.SetMyTavuAccount({});
        auto storage = Async::Make<ServerManagerStorage>(manager);
        int warnings = 0;
        QObject::connect(storage.get(), &ServerManagerStorage::userUnsaved, [&] { ++warnings; });
        {
            const FullDisk disk;
            Await(storage->RestoreAsync());
            storage->FollowChanges();
            manager.SetMyTavuAccount({.accessToken = "secret", .id = 7}, AccountChange::SignedIn);
            EXPECT_TRUE(Eventually([&] { return warnings == 1; }));
            clock.Advance(std::chrono::minutes(2));
        }
        if (isKilled) clock.Advance(std::chrono::minutes(2));  // there was room again until then
        else storage.reset();
        EXPECT_TRUE(Eventually([] { return File().contains("<AccessToken>protected:"); })) << isKilled;
        EXPECT_EQ(NextRun()->MyTavuAccount().accessToken, "secret");
        EXPECT_EQ(warnings, 1);
    }
}

TEST_F(ServerManagerStorageTest, WritesEveryChange) {
    const auto storage = Async::Make<ServerManagerStorage>(manager);
    Await(storage->RestoreAsync());
    storage->FollowChanges();
    AddAttic(manager);
    EXPECT_TRUE(Eventually([] { return File().contains("<StoredPrimaryServerId>attic<"); }));
}

TEST_F(ServerManagerStorageTest, WritesAtOnceWhoIsThere) {
    const Async::ManualClock clock;  // so the delay before a save never ends
    const auto storage = Async::Make<ServerManagerStorage>(manager);
    Await(storage->RestoreAsync());
    storage->FollowChanges();
    manager.SetMyTavuAccount({.accessToken = "secret", .id = 7}, AccountChange::SignedIn);
    EXPECT_TRUE(Eventually([] { return File().contains("<Id>7<"); }));
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    EXPECT_TRUE(Eventually([] { return File().contains("<Id>-1<"); }));
}

TEST_F(ServerManagerStorageTest, WritesWhatHappenedJustBeforeTheEnd) {
    const Async::ManualClock clock;  // so the delay before a save never ends
    auto storage = Async::Make<ServerManagerStorage>(manager);
    Await(storage->RestoreAsync());
    storage->FollowChanges();
    AddAttic(manager);
    storage.reset();
    EXPECT_TRUE(Eventually([] { return File().contains("<StoredPrimaryServerId>attic<"); }));
}
