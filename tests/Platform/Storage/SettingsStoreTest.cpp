#include <Async/Clock.h>
#include <Platform/Storage/SettingsStore.h>
#include <Platform/Storage/WholeFile.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>
#include <Support/ReadOnly.h>

#include <QFileInfo>
#include <QTemporaryDir>

#include <sys/resource.h>
#include <csignal>
#include <thread>

using Platform::Setting, Platform::SettingsStore;

namespace {

/// Two stores on one file behave like two processes.
struct SettingsStoreTest : testing::Test {
    const QTemporaryDir folder;
    const QString file = folder.filePath("settings.db");
};

}  // namespace

TEST_F(SettingsStoreTest, KeepsValuesWithTheirTypes) {
    const std::vector<Setting> values{{},          true, qint32(-5),         qint64(-1) << 40,
                                      quint64(-1), 0.1,  QStringLiteral(""), QStringLiteral("a\nü")};
    {
        SettingsStore store(file);
        for (std::size_t i = 0; i < values.size(); ++i) store.Set("types", QString::number(i), values[i]);
        store.Set("types", "gone", 1);
        store.Remove("types", "gone");
    }
    SettingsStore store(file);
    for (std::size_t i = 0; i < values.size(); ++i) EXPECT_EQ(store.Find("types", QString::number(i)), values[i]) << i;
    EXPECT_EQ(store.Find("types", "gone"), std::nullopt);
    EXPECT_EQ(store.Find("others", "0"), std::nullopt);
    for (const QFileInfo& each : QDir(folder.path()).entryInfoList(QDir::Files))
        EXPECT_EQ(each.permissions() & ~(QFile::ReadUser | QFile::WriteUser), QFile::ReadOwner | QFile::WriteOwner)
            << each.fileName().toStdString();
}

TEST_F(SettingsStoreTest, TakesOverWhatOthersWriteButForOwnChangesUnderWay) {
    SettingsStore one(file), other(file);
    std::atomic<int> heard = 0;
    one.Follow([&] { ++heard; });
    other.Follow([] {});
    for (int i = 1; i <= 100; ++i) {
        auto& writer = i % 2 ? one : other;
        auto& reader = i % 2 ? other : one;
        writer.Set("", "number", i);
        ASSERT_TRUE(Eventually([&] { return reader.Find("", "number") == Setting(i); })) << i;
    }
    EXPECT_TRUE(Eventually([&] { return heard == 50; }));

    {
        const auto change = one.Begin();
        one.Set("", "number", 1);  // not written before the other's number has arrived
        std::thread([&] {
            other.Set("", "number", 2);
            other.Set("", "word", 3);
            for (const auto saved = other.SavedAsync(); !saved.IsDone();) std::this_thread::yield();
        }).join();
    }
    EXPECT_TRUE(Eventually([&] { return one.Find("", "word") == Setting(3); }));
    EXPECT_EQ(one.Find("", "number"), Setting(1));
    EXPECT_TRUE(Eventually([&] { return other.Find("", "number") == Setting(1); }));
}

TEST_F(SettingsStoreTest, WritesWhatBelongsTogetherInOneGo) {
    SettingsStore writer(file), reader(file);
    std::atomic<bool> isTorn = false;
    reader.Follow([&] {
        const auto change = reader.Begin();
        if (reader.Find("", "a") != reader.Find("", "b")) isTorn = true;
    });
    for (int i = 0; i < 500; ++i) {
        const auto change = writer.Begin();
        writer.Set("", "a", i);
        std::this_thread::yield();
        writer.Set("", "b", i);
    }
    EXPECT_TRUE(Eventually([&] { return reader.Find("", "b") == Setting(499); }));
    EXPECT_FALSE(isTorn);
}

TEST_F(SettingsStoreTest, CanBeOpenedForTheFirstTimeByManyAtOnce) {
    std::vector<std::thread> processes;
    std::array<std::optional<Setting>, 8> identities;
    for (int i = 0; i < 8; ++i)
        processes.emplace_back([this, i, &identity = identities[i]] {
            SettingsStore store(file, {}, {{{"", "identity"}, i}});
            store.Set("", QString::number(i), i);
            identity = store.Find("", "identity");
        });
    for (auto& process : processes) process.join();
    SettingsStore store(file);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(store.Find("", QString::number(i)), Setting(i));
    for (const auto& identity : identities) EXPECT_EQ(identity, store.Find("", "identity"));
}

TEST_F(SettingsStoreTest, SavesWithTheNextChangeWhatAFullDiskDidNotTake) {
    std::signal(SIGXFSZ, SIG_IGN);
    const auto limitFiles = [](rlim_t size) {
        const rlimit limit{size, RLIM_INFINITY};
        ASSERT_EQ(::setrlimit(RLIMIT_FSIZE, &limit), 0);
    };
    std::atomic<int> failures = 0;
    SettingsStore store(file, [&](const std::exception_ptr&) { ++failures; });
    limitFiles(1);
    store.Set("", "a", 1);
    EXPECT_TRUE(Eventually([&] { return failures == 1; }));
    EXPECT_THROW(Await(store.SavedAsync()), std::runtime_error);
    limitFiles(RLIM_INFINITY);
    store.Set("", "b", 2);
    Await(store.SavedAsync());
    EXPECT_EQ(SettingsStore(file).Find("", "a"), Setting(1));
    EXPECT_EQ(failures, 1);
}

TEST_F(SettingsStoreTest, BeginsItsFileWhenThereIsRoom) {
    auto disk = std::make_optional<FullDisk>();
    SettingsStore store(file, [](auto&) {}, {{{"", "identity"}, 5}});
    std::atomic<bool> isTold = false;
    store.Follow([&] { isTold = true; });
    store.Set("", "a", 1);
    EXPECT_THROW(Await(store.SavedAsync()), std::runtime_error);
    disk.reset();
    Await(store.SavedAsync());
    SettingsStore other(file);
    EXPECT_EQ(other.Find("", "identity"), Setting(5));
    EXPECT_EQ(other.Find("", "a"), Setting(1));
    other.Set("", "b", 2);
    EXPECT_TRUE(Eventually([&] { return isTold && store.Find("", "b") == Setting(2); }));
}

TEST_F(SettingsStoreTest, SavesByItselfWhenThereIsRoomAgain) {
    Async::ManualClock clock;
    Platform::WriteWholeFile(file, QByteArray(5000, 'x'));  // a damaged one
    auto disk = std::make_optional<FullDisk>();
    std::atomic<int> failures = 0;
    SettingsStore store(file, [&](auto&) { ++failures; });
    store.Set("", "a", 1);
    ASSERT_TRUE(Eventually([&] { return failures == 1; }));
    disk.reset();
    clock.Advance(std::chrono::seconds(60));
    EXPECT_TRUE(Eventually([&] { return SettingsStore(file).Find("", "a") == Setting(1); }));
}

TEST_F(SettingsStoreTest, ReadsItsFileWhenThereIsNoRoomForThoseBesideIt) {
    SettingsStore(file, {}, {{{"", "identity"}, 5}}).Set("", "a", 1);
    ASSERT_TRUE(QFile::remove(file + "-shm"));  // as from a backup
    auto disk = std::make_optional<FullDisk>();
    SettingsStore store(file, [](auto&) {}, {{{"", "identity"}, 6}});
    EXPECT_TRUE(store.HasRead());
    EXPECT_EQ(store.Find("", "identity"), Setting(5));
    EXPECT_EQ(store.Find("", "a"), Setting(1));
    store.Set("", "a", 2);
    EXPECT_THROW(Await(store.SavedAsync()), std::runtime_error);
    disk.reset();
    Await(store.SavedAsync());
    SettingsStore other(file);
    EXPECT_EQ(other.Find("", "identity"), Setting(5));
    EXPECT_EQ(other.Find("", "a"), Setting(2));
}

TEST_F(SettingsStoreTest, KeepsNoThreadFromLeaving) {
    const std::unique_ptr<QThread> thread(QThread::create([this] {
        Async::Home::Declare();
        SettingsStore store(file);
        store.Follow([] {});
        EXPECT_TRUE(Async::Home::Leave(std::chrono::seconds(10)).empty());
    }));
    thread->start();
    thread->wait();
}

TEST_F(SettingsStoreTest, PutsADamagedFileAsideAndBeginsAnew) {
    {
        SettingsStore store(file);
        for (int i = 0; i < 500; ++i) store.Set("", QString::number(i), i);
    }
    QFile whole(file);
    ASSERT_TRUE(whole.open(QIODevice::ReadOnly));
    const QByteArray content = whole.readAll();
    const QByteArray noise(content.size(), 'x');
    for (const QByteArray& damage : {noise, content.first(content.size() / 2), content.first(4096) + noise}) {
        Platform::WriteWholeFile(file, damage);
        std::vector<std::thread> processes;
        std::array<std::optional<Setting>, 4> identities;
        for (int i = 0; i < 4; ++i)
            processes.emplace_back([this, i, &identity = identities[i]] {
                identity = SettingsStore(file, [](auto&) {}, {{{"", "identity"}, i}}).Find("", "identity");
            });
        for (auto& process : processes) process.join();
        SettingsStore store(file);
        EXPECT_FALSE(store.Failure());
        for (const auto& identity : identities) EXPECT_EQ(identity, store.Find("", "identity"));
        QFile aside(file + ".damaged");
        ASSERT_TRUE(aside.open(QIODevice::ReadOnly));
        EXPECT_EQ(aside.readAll(), damage);
    }
}

TEST_F(SettingsStoreTest, ReadsAFileThatNobodyMayChange) {
    {
        SettingsStore(file).Set("", "a", 1);
    }
    const ReadOnly home(folder.path());
    SettingsStore store(file, [](auto&) {}, {{{"", "b"}, 2}});
    EXPECT_EQ(store.Find("", "a"), Setting(1));
    EXPECT_EQ(store.Find("", "b"), Setting(2));
    store.Set("", "a", 2);
    EXPECT_THROW(Await(store.SavedAsync()), std::runtime_error);
}
