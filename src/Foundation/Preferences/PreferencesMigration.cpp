#include "Preferences.h"

#include <Foundation/Storage/FileStorage.h>
#include <Net/Storage/Files.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>

namespace Tavu {

using TavuNet::Log;

namespace {

/// The state of the server manager was once a setting, and is a file now.
void KeepServerManagerState(const QString& xml) {
    if (xml.isEmpty()) return;
    try {
        Detail::WriteSavedFile("ServerManagerState.xml", "TavuServerManagerState",
                               [&](QIODevice& file) { file.write(xml.toUtf8()); });
    } catch (const FileStorageException&) {  // already logged; the servers will be found again
    }
}

/// In four parts, so that versions compare well.
QVersionNumber ToVersion(const QString& text) {
    auto segments = QVersionNumber::fromString(text).segments();
    if (!segments.isEmpty()) segments.resize(4);
    return QVersionNumber(segments);
}

}  // namespace

/// The stored settings of the device, by present and former keys.
class Preferences::OldRows {
public:
    explicit OldRows(Platform::SettingsStore& store) : store_(store) {}

    QString Text(const QString& key) const {
        const auto value = store_.Find(deviceContainer, key);
        const auto* text = value ? std::get_if<QString>(&*value) : nullptr;
        return text ? *text : QString();
    }

    void Delete(std::initializer_list<const char*> keys) const {
        for (const char* key : keys) store_.Remove(deviceContainer, key);
    }

    /// Moves the value of each row from the same key without the underscore.
    void AddUnderscore(std::initializer_list<const PreferenceRow*> rows) const {
        for (const PreferenceRow* row : rows) {
            const QString oldKey = row->key.mid(1);
            const auto value = store_.Find(deviceContainer, oldKey);
            if (!value) continue;
            store_.Set(deviceContainer, row->key, *value);
            store_.Remove(deviceContainer, oldKey);
        }
    }

private:
    Platform::SettingsStore& store_;
};

Async::Task<> Preferences::MigrateAsync(QVersionNumber version) {
    if (std::exchange(hasMigrated_, true)) co_return;
    const OldRows old(file_);
    migratedVersion_ = ToVersion(old.Text(PreviousVersion.key));
    QVersionNumber previous = migratedVersion_;
    if (previous.isNull()) {
        previous = ToVersion(old.Text("PreviousVersion"));
        TavuNet::Invariant::Assert(previous <= QVersionNumber{2, 1, 4, 1},
                                   "Later versions have the key with underscore");
    }
    if (previous.isNull()) co_return PreviousVersion.Set(version);
    if (previous >= version) co_return;

    Upgrade(old, previous);
    const bool hasStateInSettings = previous < QVersionNumber{1, 0, 2, 2};
    co_await Async::RunInBackground([state = hasStateInSettings ? old.Text("ServerManagerState") : QString()] {
        KeepServerManagerState(state);
        TavuNet::TryDelete(Platform::DataFolder() + "/NowPlayingPlaylist.xml");
    });
    co_await InitializeAsync();
    const auto together = Together();
    if (previous < QVersionNumber{2, 1, 2, 32}) old.AddUnderscore({&MyTavuAutomaticSignInPinHash});
    if (previous < QVersionNumber{4, 0, 0, 0}) EncryptPinHash(old);
    old.Delete({"ServerManagerState", "PreviousVersion"});
    PreviousVersion.Set(version);  // if the process ends before this, the next start repeats every step
    Reload();
    Log("Preferences").Info("Version upgraded from {0} to {1}", previous.toString(), version.toString());
}

/// The hash alone unlocks the account. Without a key to encrypt it with, it is removed, and the user has to enter the
/// PIN again.
void Preferences::EncryptPinHash(const OldRows& old) {
    const QString hash = old.Text(MyTavuAutomaticSignInPinHash.key);
    if (hash.isEmpty()) return;
    try {
        WriteSecure(MyTavuAutomaticSignInPinHash, hash);
    } catch (const TavuNet::TavuException& failure) {
        Log("Preferences").Warning("{0}", failure.what());
        WriteSecure(MyTavuAutomaticSignInPinHash, {});
    }
}

/// The steps that need neither files nor secrets. Each can be repeated.
void Preferences::Upgrade(const OldRows& old, const QVersionNumber& previous) {
    struct Step {
        QVersionNumber before;
        std::function<void()> take;
    };
    // Settings of versions before 4.0.0 are still converted, so that users keep what they chose.
    const Step steps[] = {
        {{1, 0, 1, 12}, [&] { VideoTranscodeProtocol.Set(StreamingTranscodeProtocol::HttpLiveStreaming); }},
        {{1, 5, 0, 0},
         [&] {
             old.Delete({"VideoQualityLocal",
                         "VideoQualityRemote",
                         "VideoQuality3G",
                         "DefaultVideoPlaybackOption",
                         "ActivePlayerIdentifier",
                         "ActivePlayerName",
                         "ActivePlayerHost",
                         "ActivePlayerPort",
                         "ActivePlayerProtocol",
                         "LocalVideoResolutionDirect",
                         "LocalVideoResolution",
                         "LocalVideoQuality",
                         "RemoteVideoResolutionDirect",
                         "RemoteVideoResolution",
                         "RemoteVideoQuality",
                         "CellularVideoResolutionDirect",
                         "CellularVideoResolution",
                         "CellularVideoQuality",
                         "StartupDiscoverWhenNoActiveServer",
                         "StartupTestActiveServer"});
         }},
        {{1, 6, 0, 8}, [&] { VideoQuality.Set(VideoQuality.defaultValue); }},
        {{1, 6, 1, 0}, [&] { old.Delete({"EnableSeekWrapperForDirectPlay"}); }},
        {{1, 6, 2, 1},
         [&] {
             if (previous >= QVersionNumber{1, 6, 2, 0}) old.Delete({"SyncStorageLimit"});
         }},
        {{1, 6, 2, 2}, [&] { LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Off); }},
        {{1, 6, 5, 0},
         [&] {
             old.Delete({"NowPlayingShuffle", "NowPlayingRepeat", "NowPlayingRepeatOne",
                         "NowPlayingPlaylistShuffleSeed", "NowPlayingTrackIndex", "NowPlayingTrackProgress"});
         }},
        {{2, 1, 1, 1}, [&] { MusicTranscodeBitrate.Reset(); }},
        {{2, 1, 2, 32},
         [&] {
             old.AddUnderscore({&RateReminderLaunchCount,
                                &RateReminderLaunchDate,
                                &MetricsLastSessionActiveTimestamp,
                                &MetricsSessionStartTimestamp,
                                &MetricsGlobalSessionPlaybackCount,
                                &MetricsGlobalSessionPlaybackTime,
                                &MetricsEphemeralSessionPlaybackCount,
                                &MetricsEphemeralSessionPlaybackTime,
                                &MetricsCurrentItemPlaybackTime,
                                &SyncFolderMoveInProgressStorageToken,
                                &SyncFolderStorageToken,
                                &SyncCachedUsedDiskSpace,
                                &SyncCurrentUserId,
                                &SyncCurrentUsername,
                                &SyncLastSyncOperationMetadataFailed,
                                &SyncLastSyncOperationResourceDownloadFailed,
                                &SyncLastSyncOperationDiskFull,
                                &SyncLastSyncOperationDiskQuotaReached,
                                &SyncLastSyncOperationDiskUnavailable,
                                &SyncLastSyncOperationCancelled});
         }},
        {{3, 0, 50, 0}, [&] { old.AddUnderscore({&AppState}); }},
        {{3, 1, 37, 0},
         [&] {
             old.AddUnderscore({&PromptedUserToUseBandwidthConservativelyOverMeteredNetworks,
                                &RemoteControlCurrentCommandId, &ShowFirstRunWizard});
         }},
    };
    const auto together = Together();
    for (const Step& step : steps)
        if (previous < step.before) step.take();
    Reload();
}

}  // namespace Tavu
