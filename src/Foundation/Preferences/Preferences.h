#pragma once

#include "PreferenceTable.h"
#include "PreferenceValues.h"

#include <Foundation/MediaDecision/MediaNetworkLocation.h>
#include <Foundation/MediaDecision/PhotoQuality.h>
#include <Foundation/MediaDecision/StreamingTranscodeProtocol.h>
#include <Foundation/MediaDecision/VideoQuality.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Timelines/RepeatType.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Process/ProcessWide.h>

#include <QRandomGenerator>

namespace Tavu {

/// All settings of the application: those that the user chooses, and internal ones, whose keys begin with "_".
///
///     if (Preferences::Current()->EnableThemeMusic()) Play(theme);
///     Preferences::Current()->SubtitleSize.Set(120);
///
/// Each process makes one with `Async::Make`, before any object that reads a setting.
class Preferences : public PreferenceTable, public Platform::ProcessWide<Preferences> {
    Q_OBJECT
    using enum PreferenceType;
    const TavuNet::MediaResolution screen_;

public:
    /// Reads the settings file. Some defaults depend on the screen.
    explicit Preferences(const TavuNet::MediaResolution& screen);
    ~Preferences() override;

    /// Converts the settings of an earlier version, once in each process. All rows but the secure ones are converted
    /// when this returns; the task ends when those are, too.
    Async::Task<> MigrateAsync(QVersionNumber version = Version());
    static QVersionNumber Version();  ///< of this application, in four parts
    /// The version that ran last; null at the first run.
    QVersionNumber MigratedVersion() const { return migratedVersion_; }

    /// Does nothing for an empty name.
    void SetDeviceName(const QString& name);

    /// Higher than every number before, also after a crash.
    qint64 GetNextRemoteControlCommandId();

    const Tavu::VideoQuality& GetVideoQuality(MediaNetworkLocation location);
    void SetVideoQuality(MediaNetworkLocation location, const Tavu::VideoQuality& quality);

    /// The last play queue of a kind of media, which the next start restores.
    struct LastPlayQueue {
        QString serverUuid = {};  ///< `DeviceUuid` for a queue on this device; empty for none
        std::optional<int> id = {};
        std::optional<int> selectedItemId = {};
        std::optional<bool> hasBeenEdited = {};
        QString knownEntries = {};  ///< as `ToEntries` writes them; empty for a queue on this device
    };
    /// Empty for kinds of media without queues.
    LastPlayQueue GetLastPlayQueue(TavuNet::MediaType type);
    /// When another track is selected, its playback begins at its start; a new queue does not repeat.
    void SetLastPlayQueue(TavuNet::MediaType type, const LastPlayQueue& queue);

    // The table: key, kind and default of each row.

    ReadOnlyPreference<QString> DeviceUuid{*this, "DeviceUuid", Local};  ///< identifies this device to servers
    ReadOnlyPreference<QString> DeviceName{*this, "DeviceName", Local};  ///< see `SetDeviceName`
    /// The Secret Service still has the password of a user who has signed out, since it could not be removed then.
    Preference<bool> AreCredentialsObsolete{*this, "_AreCredentialsObsolete", Local, false};
    /// Each user decides only for their own account: nobody else's may open without the PIN.
    Preference<bool> MyTavuAutomaticSignIn{*this, "MyTavuAutomaticSignIn", LocalPerUserNoInheritance, false};
    SecurePreference<QString> MyTavuAutomaticSignInPinHash{*this, "_MyTavuAutomaticSignInPinHash",
                                                           LocalPerUserNoInheritance, Sensitive::Yes};
    /// Whether the window asks who is there, for programs without one.
    Preference<bool> IsAccountLocked{*this, "_IsAccountLocked", Local, false};
    Preference<TavuNet::AutoDowngradeToInsecureConnection> AllowInsecureConnections{
        *this, "AllowInsecureConnections", Local, TavuNet::AutoDowngradeToInsecureConnection::Never};

    Preference<bool> EnableDirectPlay{*this, "EnableDirectPlay", Local, true};
    Preference<bool> EnableDirectStream{*this, "EnableDirectStream", Local, true};
    Preference<bool> AlwaysKeepDisplayOn{*this, "AlwaysKeepDisplayOn", LocalPerUser, false};

    /// A beta version logs everything.
    Preference<TavuNet::TavuEventLevel> LogFileTraceLevel{*this, "LogFileTraceLevel", LocalProtected,
                                                          TavuNet::TavuEventLevel::Off, &VerboseInBeta};
    Preference<bool> EnableCrashReporting{*this, "EnableCrashReporting", LocalProtected, true};
    Preference<bool> EnableAnalytics{*this, "EnableAnalytics", LocalProtected, true};

    Preference<VideoQualitySetting> VideoQuality{*this, "VideoQuality", Local, VideoQualitySetting::Original,
                                                 &KnownQuality};
    Preference<VideoQualitySetting> VideoQualityCellular{*this, "VideoQualityCellular", Local,
                                                         VideoQualitySetting::Q320Kbps240p, &KnownQuality};
    Preference<VideoQualitySetting> VideoQualityRemote{*this, "VideoQualityRemote", Local,
                                                       VideoQualitySetting::Q1500Mbps720p, &KnownQuality};
    Preference<std::optional<int>> MusicTranscodeBitrate{*this, "MusicTranscodeBitrate", Local};
    Preference<StreamingTranscodeProtocol> VideoTranscodeProtocol{*this, "VideoTranscodeProtocol", Local,
                                                                  StreamingTranscodeProtocol::HttpLiveStreaming};
    Preference<std::optional<int>> SubtitleSize{*this, "SubtitleSize", LocalPerUser};
    Preference<std::optional<int>> AudioBoost{*this, "AudioBoost", Local};
    Preference<Tavu::SubtitleBurnLevel> SubtitleBurnLevel{*this, "SubtitleBurnLevel", Local,
                                                          Tavu::SubtitleBurnLevel::Automatic};

    Preference<bool> RemoteControlFriendlyInterface{*this, "RemoteControlFriendlyInterface", LocalPerUser, false};
    Preference<bool> AutoHideMouseCursor{*this, "AutoHideMouseCursor", LocalPerUser, false};
    Preference<bool> EnableSharedSearch{*this, "EnableSharedSearch", Local, true};
    Preference<bool> EnableChannelSearch{*this, "EnableChannelSearch", Local, true};
    Preference<bool> UseBandwidthConservativelyOverMeteredNetworks{
        *this, "UseBandwidthConservativelyOverMeteredNetworks", LocalProtected, true};
    Preference<bool> PromptedUserToUseBandwidthConservativelyOverMeteredNetworks{
        *this, "_PromptedUserToUseBandwidthConservativelyOverMeteredNetworks", LocalProtected, false};
    Preference<bool> ShowLocalMedia{*this, "ShowLocalMedia", LocalProtected, true};
    Preference<bool> ActAsSecondaryServer{*this, "SyncActAsSecondaryServer", LocalProtected, false};
    Preference<bool> ListenForRemoteControlCommands{*this, "ListenForRemoteControlCommands", LocalProtected, false};
    /// See `GetNextRemoteControlCommandId`. Begins with a random number, so that two devices rarely use the same ones.
    ReadOnlyPreference<qint64> RemoteControlCurrentCommandId{
        *this, "_RemoteControlCurrentCommandId", Local,
        QRandomGenerator::global()->bounded(std::numeric_limits<qint32>::max())};

    Preference<bool> EnableThemeMusic{*this, "EnableThemeMusic", LocalPerUser, true};
    Preference<int> ThemeMusicVolume{*this, "ThemeMusicVolume", Local, 20};
    Preference<int> VideoPlayerVolume{*this, "VideoPlayerVolume", Local, 100};
    Preference<double> MusicPlayerVolume{*this, "MusicPlayerVolume", Local, 100.0};
    Preference<int> NumberOfCinemaTrailers{*this, "NumberOfCinemaTrailers", LocalPerUser, 0};

    Preference<bool> LiveTileEnabled{*this, "LiveTileEnabled", LocalPerUser, true};
    Preference<bool> LiveTileDisabledOnCellular{*this, "LiveTileDisabledOnCellular", LocalPerUser, true};
    // These filter lists of the user's own account, so they are not inherited.
    Preference<ItemWatchedStatusFilter> QueueDefaultFilter{*this, "QueueDefaultFilter", LocalPerUserNoInheritance,
                                                           ItemWatchedStatusFilter::Unwatched};
    Preference<ItemWatchedStatusFilter> RecommendedDefaultFilter{
        *this, "RecommendedDefaultFilter", LocalPerUserNoInheritance, ItemWatchedStatusFilter::Unwatched};

    Preference<Tavu::RateReminder> RateReminder{*this, "RateReminder", Local, Tavu::RateReminder::Later};
    Preference<int> RateReminderSuccessfulPlaybackCount{*this, "_RateReminderSuccessfulPlaybackCount", Local, 0};
    Preference<int> RateReminderLaunchCount{*this, "_RateReminderLaunchCount", Local, 0};
    Preference<QDateTime> RateReminderLaunchDate{*this, "_RateReminderLaunchDate", Local};
    Preference<bool> RemoteControlPlayItems{*this, "RemoteControlPlayItems", Local, false};
    Preference<bool> ShowFirstRunWizard{*this, "_ShowFirstRunWizard", Local, true};
    Preference<bool> DimBackgroundArt{*this, "DimBackgroundArt", LocalPerUser, false};

    Preference<int> MetricsGlobalSessionPlaybackCount{*this, "_MetricsGlobalSessionPlaybackCount", Local, 0};
    Preference<std::chrono::milliseconds> MetricsGlobalSessionPlaybackTime{*this, "_MetricsGlobalSessionPlaybackTime",
                                                                           Local};
    Preference<int> MetricsEphemeralSessionPlaybackCount{*this, "_MetricsEphemeralSessionPlaybackCount", Local, 0};
    Preference<std::chrono::milliseconds> MetricsEphemeralSessionPlaybackTime{
        *this, "_MetricsEphemeralSessionPlaybackTime", Local};
    Preference<std::chrono::milliseconds> MetricsCurrentItemPlaybackTime{*this, "_MetricsCurrentItemPlaybackTime",
                                                                         Local};
    SecurePreference<QDateTime> MetricsSessionStartTimestamp{*this, "_MetricsGlobalSessionStartTimestamp", Local};
    SecurePreference<QDateTime> MetricsLastSessionActiveTimestamp{*this, "_MetricsLastSessionActiveTimestamp", Local};
    Preference<bool> RelayDisplayedWelcomeMessage{*this, "_RelayDisplayedWelcomeMessage", LocalPerUser, false};

    Preference<QString> SyncFolderMoveInProgressStorageToken{*this, "_SyncFolderMoveInProgressStorageToken", Local};
    Preference<QString> SyncFolderStorageToken{*this, "_SyncFolderStorageToken", Local};
    /// The previous folder of the storage, as long as a part of the storage is left there.
    Preference<QString> SyncFolderMovedFrom{*this, "_SyncFolderMovedFrom", Local};
    Preference<quint64> SyncStorageLimit{*this, "SyncStorageLimit", LocalProtected, quint64(16) << 30};
    Preference<qint64> SyncCachedUsedDiskSpace{*this, "_SyncCachedUsedDiskSpace", Local, -1};
    Preference<bool> SyncUseCellularData{*this, "SyncUseCellularData", LocalProtected, false};
    Preference<VideoQualitySetting> SyncDefaultVideoQualitySetting{*this, "SyncDefaultVideoQualitySetting", Local,
                                                                   VideoQualitySetting::Original};
    Preference<std::optional<int>> SyncDefaultMusicBitrate{*this, "SyncDefaultMusicBitrate", Local, 128};
    Preference<PhotoQualitySetting> SyncDefaultPhotoQualitySetting{
        *this, "SyncDefaultPhotoQualitySetting", Local, PhotoQuality::GetNearestSettingToSizeAndQuality(screen_, 49)};
    Preference<bool> SyncPreferSyncedContentForPlayback{*this, "SyncPreferSyncedContentForPlayback", LocalProtected,
                                                        false};
    Preference<bool> SyncWhenAppStarts{*this, "SyncWhenAppStarts", LocalProtected, false};
    Preference<bool> SyncWhenItemsReadyOnServer{*this, "SyncWhenItemsReadyOnServer", LocalProtected, true};

    Preference<qint64> CameraUploadLastDate{*this, "_CameraUploadLastDate", Local, -1};
    Preference<QString> CameraUploadLocationId{*this, "_CameraUploadLocationId", Local};
    Preference<QString> CameraUploadSectionId{*this, "_CameraUploadSectionId", Local};
    Preference<QString> CameraUploadSectionTitle{*this, "CameraUploadSectionTitle", Local};
    /// When the server was last asked whether it still has the library, in seconds since 1970.
    Preference<qint64> CameraUploadLibraryChecked{*this, "_CameraUploadLibraryChecked", Local, 0};
    /// Index of the waiting file with which the next upload begins; 0 unless the server has refused many.
    Preference<qint64> CameraUploadFirst{*this, "_CameraUploadFirst", Local, 0};
    Preference<QString> CameraUploadServerUuid{*this, "_CameraUploadServerUuid", Local};
    Preference<QString> CameraUploadServerName{*this, "_CameraUploadServerName", Local};
    Preference<bool> CameraUploadIsEnabled{*this, "CameraUploadIsEnabled", Local, false};
    Preference<QString> CameraUploadOwner{*this, "_CameraUploadOwner", Local};
    /// The account whose uploads are recorded, also while camera upload is off.
    Preference<QString> CameraUploadRecordedAccount{*this, "_CameraUploadRecordedAccount", Local};
    SecurePreference<QString> CameraUploadEncryptedAccessToken{*this, "_CameraUploadEncryptedAccessToken", Local,
                                                               Sensitive::Yes};
    Preference<QString> CameraUploadAlbumName{*this, "_CameraUploadAlbumName", Local};
    Preference<bool> EnablePhotoAutoTags{*this, "EnablePhotoAutoTags", Local, false};

    Preference<QString> VideoPlayQueueServerUuid{*this, "_VideoPlayQueueServerUuid", LocalPerUserNoInheritance};
    Preference<std::optional<int>> VideoPlayQueueId{*this, "_VideoPlayQueueId", LocalPerUserNoInheritance};
    Preference<std::optional<int>> VideoPlayQueueSelectedItemId{*this, "_VideoPlayQueueSelectedItemId",
                                                                LocalPerUserNoInheritance};
    Preference<std::optional<bool>> VideoPlayQueueHasBeenEdited{*this, "_VideoPlayQueueHasBeenEdited",
                                                                LocalPerUserNoInheritance};
    Preference<QString> VideoPlayQueueKnownEntries{*this, "_VideoPlayQueueKnownEntries", LocalPerUserNoInheritance};
    Preference<QString> MusicPlayQueueServerUuid{*this, "_MusicPlayQueueServerUuid", LocalPerUserNoInheritance};
    Preference<std::optional<int>> MusicPlayQueueId{*this, "_MusicPlayQueueId", LocalPerUserNoInheritance};
    Preference<std::optional<int>> MusicPlayQueueSelectedItemId{*this, "_MusicPlayQueueSelectedItemId",
                                                                LocalPerUserNoInheritance};
    Preference<std::chrono::milliseconds, FractionalMilliseconds> MusicPlayQueueSelectedItemProgress{
        *this, "_MusicPlayQueueSelectedItemProgress", LocalPerUserNoInheritance};
    Preference<TavuNet::RepeatType> MusicPlayQueueRepeatState{*this, "_MusicPlayQueueRepeatState",
                                                              LocalPerUserNoInheritance, TavuNet::RepeatType::None};
    Preference<std::optional<bool>> MusicPlayQueueHasBeenEdited{*this, "_MusicPlayQueueHasBeenEdited",
                                                                LocalPerUserNoInheritance};
    Preference<QString> MusicPlayQueueKnownEntries{*this, "_MusicPlayQueueKnownEntries", LocalPerUserNoInheritance};
    Preference<QString> PhotoPlayQueueServerUuid{*this, "_PhotoPlayQueueServerUuid", LocalPerUserNoInheritance};
    Preference<std::optional<int>> PhotoPlayQueueId{*this, "_PhotoPlayQueueId", LocalPerUserNoInheritance};
    Preference<std::optional<int>> PhotoPlayQueueSelectedItemId{*this, "_PhotoPlayQueueSelectedItemId",
                                                                LocalPerUserNoInheritance};
    Preference<std::optional<bool>> PhotoPlayQueueHasBeenEdited{*this, "_PhotoPlayQueueHasBeenEdited",
                                                                LocalPerUserNoInheritance};
    Preference<QString> PhotoPlayQueueKnownEntries{*this, "_PhotoPlayQueueKnownEntries", LocalPerUserNoInheritance};

    Preference<QVersionNumber> PreviousVersion{*this, "_PreviousVersion", Local};

    Preference<qint64> SyncCurrentUserId{*this, "_SyncCurrentUserId", Local, -1};
    Preference<QString> SyncCurrentUsername{*this, "_SyncCurrentUsername", Local};
    /// How many sync items this user has, as far as this device knows; -1 while it does not. At 0 the synced files are
    /// to be deleted. It stays when the account service suddenly lists no items, which may be a mistake.
    Preference<int> SyncItemCount{*this, "_SyncItemCount", Local, -1};
    /// The servers whose part of the last run was cut off, with commas between them.
    Preference<QString> SyncUnfinishedServers{*this, "_SyncUnfinishedServers", Local};
    Preference<bool> SyncLastSyncOperationMetadataFailed{*this, "_SyncLastSyncOperationMetadataFailed", Local, false};
    Preference<bool> SyncLastSyncOperationResourceDownloadFailed{*this, "_SyncLastSyncOperationResourceDownloadFailed",
                                                                 Local, false};
    Preference<bool> SyncLastSyncOperationDiskFull{*this, "_SyncLastSyncOperationDiskFull", Local, false};
    Preference<bool> SyncLastSyncOperationDiskQuotaReached{*this, "_SyncLastSyncOperationDiskQuotaReached", Local,
                                                           false};
    Preference<bool> SyncLastSyncOperationDiskUnavailable{*this, "_SyncLastSyncOperationDiskUnavailable", Local, false};
    Preference<bool> SyncLastSyncOperationCancelled{*this, "_SyncLastSyncOperationCancelled", Local, false};

    Preference<int> StartupConsecutiveCrashCount{*this, "_StartupConsecutiveCrashCount", Local, 0};
    Preference<QDateTime> LastSuccessfulSessionTimestamp{*this, "_LastSuccessfulSessionTimestamp", Local};
    Preference<bool> StartInFullScreen{*this, "_StartInFullScreen", Local, false};
    Preference<bool> StartMaximized{*this, "_StartMaximized", Local, false};
    Preference<int> WindowWidth{*this, "_WindowWidth", Local, 1440};  ///< when it is neither maximised nor full screen
    Preference<int> WindowHeight{*this, "_WindowHeight", Local, 900};
    Preference<Tavu::AppState> AppState{*this, "_AppState", Local, Tavu::AppState::Unknown};

private:
    struct PlayQueueRows {
        Preference<QString>& serverUuid;
        Preference<std::optional<int>>& id;
        Preference<std::optional<int>>& selectedItemId;
        Preference<std::optional<bool>>& hasBeenEdited;
        Preference<QString>& knownEntries;
    };
    std::optional<PlayQueueRows> RowsOfPlayQueue(TavuNet::MediaType type);
    Preference<VideoQualitySetting>& VideoQualityAt(MediaNetworkLocation location);

    class OldRows;
    void Upgrade(const OldRows& old, const QVersionNumber& previous);
    void EncryptPinHash(const OldRows& old);

    static TavuNet::TavuEventLevel VerboseInBeta(const TavuNet::TavuEventLevel& stored, const TavuNet::TavuEventLevel&);
    static VideoQualitySetting KnownQuality(const VideoQualitySetting& stored, const VideoQualitySetting& otherwise);

    std::atomic<qint64> currentRemoteControlId_ = 0;
    QVersionNumber migratedVersion_;
    bool hasMigrated_ = false;

    Platform::SettingsStore file_;  ///< the last member, so that it is destroyed before the rows
};

}  // namespace Tavu
