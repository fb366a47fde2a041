#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/TavuException.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>

#include <QDir>
#include <QUuid>
#include <QXmlStreamWriter>

using namespace Tavu;
using Platform::Setting;

namespace {

std::shared_ptr<Preferences> MakePreferences() {
    return Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
}

TavuNet::MyTavuAccount Restricted(qint64 id) { return {.accessToken = "token", .id = id, .isRestricted = true}; }

struct PreferencesTest : testing::Test {
    EventManager events;
    std::shared_ptr<Preferences> preferences = MakePreferences();
    QStringList changed;
    QObject page;

    PreferencesTest() {
        page.connect(&events, &EventManager::preferenceChanged, &page,
                     [this](const QString& name) { changed += name; });
        page.connect(&events, &EventManager::preferenceSet, &page, [this](const QString& name, const QVariant& value) {
            EXPECT_EQ(changed.value(changed.size() - 1), name) << "what counts now is told first";
            changed.back() += '=' + value.toString();
        });
        Await(preferences->SavedAsync());
        changed.clear();  // what the start itself writes
    }

    /// Whether exactly these changes were announced since the last call. Waits for them, since some are announced by
    /// another thread.
    bool Announces(const QStringList& changes) {
        const bool isTold = Eventually([&] { return changed == changes; });
        if (!isTold) ADD_FAILURE() << changed.join(' ').toStdString();
        changed.clear();
        return isTold;
    }

    /// Creates the preferences anew, as the next process does.
    void Restart(const std::function<void()>& meanwhile = [] {}) {
        preferences.reset();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        meanwhile();
        preferences = MakePreferences();
    }

    QByteArray Xml(Sensitive included = Sensitive::No) {
        QByteArray xml;
        QXmlStreamWriter writer(&xml);
        preferences->ToXml(writer, included);
        return xml;
    }

    /// Stores a value that only another version would write.
    void Keep(const QString& name, const Setting& value) {
        Platform::SettingsStore(Platform::ConfigFolder() + "/settings.db").Set("Local", name, value);
    }
};

template <class Row, class Value>
concept Takes = requires(Row row, Value value) { row.Set(value); };

static_assert(Takes<Preference<bool>, bool> && !Takes<Preference<bool>, int>);
static_assert(Takes<Preference<int>, int> && !Takes<Preference<int>, bool> && !Takes<Preference<int>, double>);
static_assert(Takes<Preference<std::optional<int>>, int> && !Takes<Preference<std::optional<int>>, double>);
static_assert(Takes<Preference<std::optional<int>>, std::nullopt_t> && !Takes<Preference<int>, std::nullopt_t>);
static_assert(!Takes<Preference<VideoQualitySetting>, int> && !Takes<ReadOnlyPreference<QString>, QString>);

}  // namespace

TEST_F(PreferencesTest, KeepValuesOfEveryKind) {
    const QDateTime time(QDate(2026, 3, 25), QTime(18, 4, 59), Qt::UTC), never(QDate(1, 1, 1), QTime(0, 0), Qt::UTC);
    EXPECT_EQ(preferences->LastSuccessfulSessionTimestamp(), never);
    EXPECT_EQ(preferences->SyncStorageLimit(), 17'179'869'184u);
    EXPECT_EQ(preferences->SyncDefaultPhotoQualitySetting(), PhotoQualitySetting::Q1080p);
    EXPECT_TRUE(Xml().contains("<_LastSuccessfulSessionTimestamp/>"));

    preferences->EnableDirectPlay.Set(false);
    preferences->SubtitleSize.Set(120);
    preferences->SyncDefaultMusicBitrate.Set(std::nullopt);
    preferences->SubtitleBurnLevel.Set(SubtitleBurnLevel::Always);
    preferences->MusicPlayerVolume.Set(33.3);
    preferences->CameraUploadAlbumName.Set("");
    preferences->CameraUploadServerName.Set("Müllers <Attic>");
    preferences->LastSuccessfulSessionTimestamp.Set(time.toOffsetFromUtc(3600));
    preferences->MetricsCurrentItemPlaybackTime.Set(std::chrono::seconds(5));
    preferences->MusicPlayQueueSelectedItemProgress.Set(std::chrono::milliseconds(1234));
    Restart();
    EXPECT_EQ(preferences->EnableDirectPlay(), false);
    EXPECT_EQ(preferences->SubtitleSize(), 120);
    EXPECT_EQ(preferences->SyncDefaultMusicBitrate(), std::nullopt);
    EXPECT_EQ(preferences->SubtitleBurnLevel(), SubtitleBurnLevel::Always);
    EXPECT_EQ(preferences->MusicPlayerVolume(), 33.3);
    EXPECT_EQ(preferences->CameraUploadServerName(), "Müllers <Attic>");
    EXPECT_EQ(preferences->LastSuccessfulSessionTimestamp(), time);
    EXPECT_EQ(preferences->MetricsCurrentItemPlaybackTime(), std::chrono::seconds(5));
    EXPECT_EQ(preferences->MusicPlayQueueSelectedItemProgress(), std::chrono::milliseconds(1234));

    const QByteArray xml = Xml();
    for (const char* element :
         {"<Preferences><DeviceUuid>", "<EnableDirectPlay>false</EnableDirectPlay>", "<SubtitleSize>120</SubtitleSize>",
          "<SyncDefaultMusicBitrate/>", "<SubtitleBurnLevel>3</SubtitleBurnLevel>", "<MusicPlayerVolume>33.3</",
          "<_CameraUploadServerName>Müllers &lt;Attic&gt;</_CameraUploadServerName>", "<VideoQuality>13</VideoQuality>",
          "<_LastSuccessfulSessionTimestamp>03/25/2026 18:04:59</", "<_AppState>0</_AppState></Preferences>"})
        EXPECT_TRUE(xml.contains(element)) << element << " is not in " << xml.toStdString();
}

TEST_F(PreferencesTest, AnnounceWhatChanges) {
    preferences->EnableDirectPlay.Set(true);  // the default, but it was not set before
    preferences->EnableDirectPlay.Set(true);
    EXPECT_TRUE(Announces({"EnableDirectPlay=true"}));

    preferences->EnableDirectPlay.Follow(
        &page, [&] { preferences->EnableDirectStream.Set(!preferences->EnableDirectPlay()); });
    EXPECT_FALSE(preferences->EnableDirectStream());
    EXPECT_TRUE(Announces({"EnableDirectStream=false"}));

    Await(Async::RunInBackground([this] { preferences->EnableDirectPlay.Set(false); }));
    EXPECT_TRUE(Announces({"EnableDirectPlay=false", "EnableDirectStream=true"}));
    preferences->EnableDirectPlay.Reset();
    EXPECT_TRUE(Announces({"EnableDirectPlay=", "EnableDirectStream=false"}));
}

TEST_F(PreferencesTest, BelongToTheUserWhoIsSignedIn) {
    preferences->SetAccount({.accessToken = "token", .id = 1});
    preferences->SubtitleSize.Set(120);
    preferences->VideoPlayQueueId.Set(5);
    int switches = 0;
    page.connect(preferences.get(), &Preferences::storeChanged, &page, [&] { ++switches; });

    preferences->SetAccount(Restricted(7));
    EXPECT_EQ(preferences->SubtitleSize(), 120);
    EXPECT_EQ(preferences->VideoPlayQueueId(), std::nullopt);
    preferences->SubtitleSize.Set(80);
    preferences->AudioBoost.Set(3);  // shared by all users
    EXPECT_TRUE(Eventually([&] { return changed.endsWith("AudioBoost=3"); }));
    changed.clear();

    preferences->SetAccount({.accessToken = "token", .id = 1});
    EXPECT_EQ(preferences->SubtitleSize(), 120);
    EXPECT_EQ(preferences->VideoPlayQueueId(), 5);
    EXPECT_EQ(preferences->AudioBoost(), 3);
    EXPECT_TRUE(Announces({"SubtitleSize", "_VideoPlayQueueId"}));
    preferences->EnableThemeMusic.Set(false);  // does not reach the restricted user

    preferences->SetAccount({.accessToken = "token", .id = 2});
    EXPECT_EQ(preferences->SubtitleSize(), 120);
    EXPECT_EQ(preferences->VideoPlayQueueId(), std::nullopt) << "what somebody plays is his own";

    Restart();
    preferences->SetAccount(Restricted(7));
    EXPECT_EQ(preferences->SubtitleSize(), 80);
    EXPECT_EQ(preferences->EnableThemeMusic(), true);
    EXPECT_EQ(switches, 3);
}

TEST_F(PreferencesTest, ProtectWhatARestrictedOrLockedUserMayNotChange) {
    preferences->SyncUseCellularData.Set(true);
    const TavuNet::MyTavuAccount locked{.accessToken = "token", .id = 3, .isLocked = true};
    const TavuNet::MyTavuAccount withoutToken{.id = 7, .isRestricted = true};  // its key cannot be read now
    for (const auto& account : {Restricted(7), locked, withoutToken}) {
        preferences->SetAccount(account);
        EXPECT_FALSE(preferences->AreProtectedPreferencesAvailable());
        preferences->SyncUseCellularData.Set(true);
        preferences->SyncWhenAppStarts.Set(false);  // the default
        EXPECT_THROW(preferences->SyncUseCellularData.Set(false), TavuNet::TavuException);
        EXPECT_THROW(preferences->SyncUseCellularData.Reset(), TavuNet::TavuException);
        EXPECT_TRUE(preferences->SyncUseCellularData());
        preferences->EnableDirectPlay.Set(!preferences->EnableDirectPlay());
    }
    preferences->SetAccount({});  // signed out
    preferences->SyncUseCellularData.Set(false);
}

TEST_F(PreferencesTest, KeepSecretsUnreadable) {
    const QDateTime time = QDateTime::fromMSecsSinceEpoch(1'774'461'899'123, Qt::UTC);
    const QString hash = "4FD1A2B3C4";
    Await(preferences->MyTavuAutomaticSignInPinHash.SetAsync(hash));
    Await(preferences->MetricsSessionStartTimestamp.SetAsync(time));
    EXPECT_EQ(preferences->MetricsSessionStartTimestamp(), time);
    EXPECT_FALSE(Xml().contains("PinHash"));
    EXPECT_TRUE(Xml(Sensitive::Yes).contains("<_MyTavuAutomaticSignInPinHash>"));
    EXPECT_FALSE(Xml(Sensitive::Yes).contains(hash.toUtf8()));

    Await(preferences->SavedAsync());
    for (const QFileInfo& each : QDir(Platform::ConfigFolder()).entryInfoList(QDir::Files)) {
        QFile file(each.filePath());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_FALSE(file.readAll().contains(hash.toUtf8())) << each.fileName().toStdString();
    }

    Restart();
    EXPECT_TRUE(preferences->MyTavuAutomaticSignInPinHash().isNull());
    Await(preferences->InitializeAsync());
    EXPECT_EQ(preferences->MyTavuAutomaticSignInPinHash(), hash);
    EXPECT_EQ(preferences->MetricsSessionStartTimestamp(), time);
    Await(preferences->MyTavuAutomaticSignInPinHash.SetAsync(QString()));
    EXPECT_TRUE(preferences->MyTavuAutomaticSignInPinHash().isNull());

    Keep("_MetricsGlobalSessionStartTimestamp", QString("not ours"));
    EXPECT_TRUE(Eventually([&] { return preferences->MetricsSessionStartTimestamp().date().year() == 1; }));
}

TEST_F(PreferencesTest, MakeTheBestOfStrangeValues) {
    Keep("VideoQuality", 2);
    Keep("_LastSuccessfulSessionTimestamp", QString("yesterday"));
    Keep("_MusicPlayQueueSelectedItemProgress", std::numeric_limits<double>::infinity());
    Keep("EnableDirectPlay", QString("yes"));
    Restart();
    EXPECT_EQ(preferences->VideoQuality(), VideoQualitySetting::Original);
    EXPECT_EQ(preferences->GetVideoQuality(MediaNetworkLocation::Synced).id, VideoQualitySetting::Original);
    EXPECT_EQ(preferences->GetVideoQuality(MediaNetworkLocation::Online).id, VideoQualitySetting::Q1500Mbps720p);
    EXPECT_EQ(preferences->LastSuccessfulSessionTimestamp().date().year(), 1);
    EXPECT_EQ(preferences->MusicPlayQueueSelectedItemProgress().count(), 0);
    EXPECT_TRUE(preferences->EnableDirectPlay());
    EXPECT_EQ(preferences->EnableDirectPlay.ToString(), "true");
    preferences->EnableDirectPlay.Set(false);
    EXPECT_FALSE(preferences->EnableDirectPlay());
}

TEST_F(PreferencesTest, KnowTheDevice) {
    const QString uuid = preferences->DeviceUuid();
    EXPECT_EQ(uuid, QUuid(uuid).toString(QUuid::WithoutBraces));
    EXPECT_FALSE(preferences->DeviceName().isEmpty());
    preferences->SetDeviceName("Attic");
    preferences->SetDeviceName("");

    const qint64 last = preferences->GetNextRemoteControlCommandId();
    for (int i = 1; i <= 250; ++i) EXPECT_EQ(preferences->GetNextRemoteControlCommandId(), last + i);
    Restart();
    EXPECT_GT(preferences->GetNextRemoteControlCommandId(), last + 250);
    EXPECT_EQ(preferences->DeviceUuid(), uuid);
    EXPECT_EQ(preferences->DeviceName(), "Attic");

    QDir(Platform::DataFolder()).mkpath("SyncStorage/sync/" + uuid + "/attic");
    Restart([] { QFile::remove(Platform::ConfigFolder() + "/settings.db"); });
    EXPECT_NE(preferences->DeviceName(), "Attic");
    EXPECT_EQ(preferences->DeviceUuid(), uuid) << "by which the account service knows what was synced";
}

TEST_F(PreferencesTest, RememberTheQueueOfEachKindOfMedia) {
    using TavuNet::MediaType;
    using TavuNet::RepeatType;
    preferences->SetLastPlayQueue(MediaType::Music, {.serverUuid = "attic", .id = 11, .selectedItemId = 4});
    preferences->SetLastPlayQueue(MediaType::All, {.id = 12});
    EXPECT_EQ(preferences->GetLastPlayQueue(MediaType::Music).id, 11);
    EXPECT_EQ(preferences->GetLastPlayQueue(MediaType::Photo).id, std::nullopt);
    EXPECT_EQ(preferences->GetLastPlayQueue(MediaType::All).id, std::nullopt);

    const auto play = [&](int id, int selectedItemId, const char* server = "attic") {
        preferences->MusicPlayQueueRepeatState.Set(RepeatType::All);
        preferences->MusicPlayQueueSelectedItemProgress.Set(std::chrono::seconds(5));
        preferences->SetLastPlayQueue(MediaType::Music, {server, id, selectedItemId, {}});
        return std::pair(preferences->MusicPlayQueueRepeatState(),
                         preferences->MusicPlayQueueSelectedItemProgress().count());
    };
    EXPECT_EQ(play(11, 4), std::pair(RepeatType::All, 5000L));
    EXPECT_EQ(play(11, 5), std::pair(RepeatType::All, 0L));
    EXPECT_EQ(play(12, 5), std::pair(RepeatType::None, 0L));
    EXPECT_EQ(play(12, 5, "cellar"), std::pair(RepeatType::None, 0L)) << "servers count alike";
}

TEST_F(PreferencesTest, WriteEverythingToTheLogInABeta) {
    TavuNet::ReleaseInformation::InitializeFromText("hash\n2026-1-1\n4.0.0-beta\nbeta");
    preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Warning);
    EXPECT_EQ(preferences->LogFileTraceLevel(), TavuNet::TavuEventLevel::Verbose);
}
