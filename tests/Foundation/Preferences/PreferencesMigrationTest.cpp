#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>

#include <QFile>

using namespace Tavu;
using Platform::Setting;

namespace {

struct MigrationTest : testing::Test {
    using Rows = std::map<QString, Setting>;

    /// Starts `version` with the settings of an earlier one, and returns the settings after the migration.
    Rows Migrate(const Rows& old, QVersionNumber version = Preferences::Version()) {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // former ones still use the file
        const QString file = Platform::ConfigFolder() + "/settings.db";
        QFile::remove(file);
        {
            Platform::SettingsStore store(file);
            for (const auto& [key, value] : old) store.Set("Local", key, value);
        }
        const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
        Await(preferences->MigrateAsync(version));
        migratedVersion = preferences->MigratedVersion();
        pinHash = preferences->MyTavuAutomaticSignInPinHash();
        Await(preferences->SavedAsync());
        Rows rows;
        Platform::SettingsStore store(file);
        for (const auto& [key, value] : old)
            for (const QString& each : {key, "_" + key})
                if (const auto kept = store.Find("Local", each)) rows[each] = *kept;
        previousVersion = store.Find("Local", "_PreviousVersion").value_or(Setting());
        return rows;
    }

    EventManager events;
    QVersionNumber migratedVersion;
    QString pinHash;
    Setting previousVersion;
};

}  // namespace

TEST_F(MigrationTest, BringsOldSettingsUpToNow) {
    const QString state = "<TavuServerManagerState><Servers/></TavuServerManagerState>";
    QFile playlist(Platform::DataFolder() + "/NowPlayingPlaylist.xml");
    ASSERT_TRUE(playlist.open(QIODevice::WriteOnly));
    const Rows rows = Migrate({{"PreviousVersion", "1.0.0.5"},
                               {"ServerManagerState", state},
                               {"VideoQualityRemote", 3},
                               {"VideoQuality", 3},
                               {"LogFileTraceLevel", 5},
                               {"MusicTranscodeBitrate", 160},
                               {"SyncStorageLimit", quint64(5)},
                               {"MyTavuAutomaticSignInPinHash", "4FD1A2"},
                               {"SyncCurrentUserId", qint64(7)},
                               {"AppState", 2},
                               {"ShowFirstRunWizard", false},
                               {"SubtitleSize", 120}});
    Rows expected{{"VideoQuality", 13},
                  {"LogFileTraceLevel", 0},
                  {"SyncStorageLimit", quint64(5)},
                  {"_SyncCurrentUserId", qint64(7)},
                  {"_AppState", 2},
                  {"_ShowFirstRunWizard", false},
                  {"SubtitleSize", 120}};
    expected["_PreviousVersion"] = Preferences::Version().toString();
    expected["_MyTavuAutomaticSignInPinHash"] = rows.at("_MyTavuAutomaticSignInPinHash");
    EXPECT_EQ(rows, expected);
    EXPECT_EQ(pinHash, "4FD1A2");
    EXPECT_NE(rows.at("_MyTavuAutomaticSignInPinHash"), Setting("4FD1A2"));
    EXPECT_FALSE(playlist.exists());
    QFile stateFile(Platform::DataFolder() + "/ServerManagerState.xml");
    ASSERT_TRUE(stateFile.open(QIODevice::ReadOnly));
    EXPECT_EQ(stateFile.readAll(), state);
}

TEST_F(MigrationTest, DoesNothingWithoutAnUpgrade) {
    const Rows some{{"SyncStorageLimit", quint64(5)}, {"MusicTranscodeBitrate", 160}};
    const auto with = [&](const QString& version) {
        Rows rows = some;
        rows["_PreviousVersion"] = version;
        return rows;
    };
    EXPECT_EQ(Migrate(some), some);
    EXPECT_TRUE(migratedVersion.isNull());
    EXPECT_EQ(previousVersion, Setting("4.0.0.0"));

    for (const char* version : {"4.0.0.0", "4.1.0.0"}) {
        EXPECT_EQ(Migrate(with(version), {4, 0, 0, 0}), with(version));
        EXPECT_EQ(migratedVersion.toString(), version);
    }
    Migrate(with("a bad day"));
    EXPECT_EQ(previousVersion, Setting("4.0.0.0"));

    EXPECT_EQ(Migrate(with("1.6.2.0")).count("SyncStorageLimit"), 0u);
    EXPECT_EQ(Migrate(with("1.6.2.1")).count("SyncStorageLimit"), 1u);
}

TEST_F(MigrationTest, LeavesTheSettingsOfOurOwnVersionsAlone) {
    const Rows chosen{{"VideoQuality", 3}, {"LogFileTraceLevel", 5}, {"MusicTranscodeBitrate", 160}};
    Rows old = chosen;
    old["_PreviousVersion"] = Preferences::Version().toString();
    const QVersionNumber next(Preferences::Version().majorVersion() + 1, 0, 0);
    Rows now = Migrate(old, next);
    now.erase("_PreviousVersion");
    EXPECT_EQ(now, chosen);
}

TEST_F(MigrationTest, IsOverBeforeAnybodyReads) {
    {
        Platform::SettingsStore store(Platform::ConfigFolder() + "/settings.db");
        store.Set("Local", "_PreviousVersion", QString("3.1.0.0"));
        store.Set("Local", "ShowFirstRunWizard", false);
    }
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const auto migration = preferences->MigrateAsync();
    EXPECT_FALSE(preferences->ShowFirstRunWizard());
    Await(migration);
}
