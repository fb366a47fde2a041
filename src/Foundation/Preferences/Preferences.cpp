#include "Preferences.h"

#include <Net/Services/ReleaseInformation.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>

#include <QDir>
#include <QSysInfo>
#include <QUuid>

namespace Tavu {

using TavuNet::MediaType;
using TavuNet::TavuEventLevel;

namespace {

/// Only every hundredth number is stored, and each start skips as many.
constexpr qint64 remoteControlCommandIdsBetweenWrites = 100;

/// "attic", or "Ann's PC" on a machine without a name of its own.
QString DefaultDeviceName() {
    QString name = QSysInfo::machineHostName();
    if (name.endsWith(".local")) name.chop(6);
    if (!name.isEmpty() && name != "localhost") return name;
    const QString device = QSysInfo::buildCpuArchitecture().startsWith("arm") ? "Tablet" : "PC";
    return QStringLiteral("%1's %2").arg(qEnvironmentVariable("USER", "Tavu"), device);
}

/// Downloaded media are stored in a folder with the identifier of the device, and those of another device are deleted.
/// So a device that has lost its settings takes its identifier from there.
QString DefaultDeviceUuid() {
    const QDir synced(Platform::DataFolder() + "/SyncStorage/sync");
    for (const QString& name : synced.entryList(QDir::Dirs | QDir::NoSymLinks, QDir::Time))
        if (!QUuid(name).isNull()) return name;
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

void LogFailure(const std::exception_ptr& failure) {
    TavuNet::Log("Preferences").Failed(failure, "saving preferences");
}

}  // namespace

Preferences::Preferences(const TavuNet::MediaResolution& screen)
    : screen_(screen),
      file_(Platform::ConfigFolder() + "/settings.db", LogFailure,
            {{{deviceContainer, DeviceUuid.key}, DefaultDeviceUuid()}}) {
    Open(file_);
    const auto together = Together();
    if (DeviceName().isEmpty()) Write(DeviceName, DefaultDeviceName());
    currentRemoteControlId_ = RemoteControlCurrentCommandId() + remoteControlCommandIdsBetweenWrites;
    Write(RemoteControlCurrentCommandId, currentRemoteControlId_.load());
}

Preferences::~Preferences() = default;

QVersionNumber Preferences::Version() {
    const auto version = QVersionNumber::fromString(TAVU_VERSION);
    return {version.majorVersion(), version.minorVersion(), version.microVersion(), 0};
}

void Preferences::SetDeviceName(const QString& name) {
    if (!name.isEmpty()) Write(DeviceName, name);
}

qint64 Preferences::GetNextRemoteControlCommandId() {
    const qint64 id = ++currentRemoteControlId_;
    if (id % remoteControlCommandIdsBetweenWrites == 0) Write(RemoteControlCurrentCommandId, id);
    return id;
}

Preference<VideoQualitySetting>& Preferences::VideoQualityAt(MediaNetworkLocation location) {
    switch (location) {
        case MediaNetworkLocation::Cellular: return VideoQualityCellular;
        case MediaNetworkLocation::Remote:
        case MediaNetworkLocation::Online: return VideoQualityRemote;
        default: return VideoQuality;
    }
}

const Tavu::VideoQuality& Preferences::GetVideoQuality(MediaNetworkLocation location) {
    return *Tavu::VideoQuality::Find(VideoQualityAt(location)());
}

void Preferences::SetVideoQuality(MediaNetworkLocation location, const Tavu::VideoQuality& quality) {
    VideoQualityAt(location).Set(quality.id);
}

std::optional<Preferences::PlayQueueRows> Preferences::RowsOfPlayQueue(MediaType type) {
    switch (type) {
        case MediaType::Video:
            return PlayQueueRows{VideoPlayQueueServerUuid, VideoPlayQueueId, VideoPlayQueueSelectedItemId,
                                 VideoPlayQueueHasBeenEdited, VideoPlayQueueKnownEntries};
        case MediaType::Music:
            return PlayQueueRows{MusicPlayQueueServerUuid, MusicPlayQueueId, MusicPlayQueueSelectedItemId,
                                 MusicPlayQueueHasBeenEdited, MusicPlayQueueKnownEntries};
        case MediaType::Photo:
            return PlayQueueRows{PhotoPlayQueueServerUuid, PhotoPlayQueueId, PhotoPlayQueueSelectedItemId,
                                 PhotoPlayQueueHasBeenEdited, PhotoPlayQueueKnownEntries};
        default: return std::nullopt;
    }
}

Preferences::LastPlayQueue Preferences::GetLastPlayQueue(MediaType type) {
    const auto together = Together();
    const auto rows = RowsOfPlayQueue(type);
    if (!rows) return {};
    return {rows->serverUuid(), rows->id(), rows->selectedItemId(), rows->hasBeenEdited(), rows->knownEntries()};
}

void Preferences::SetLastPlayQueue(MediaType type, const LastPlayQueue& queue) {
    const auto together = Together();
    const auto rows = RowsOfPlayQueue(type);
    if (!rows) return;
    if (type == MediaType::Music) {
        const bool isOther = queue.id != rows->id() || queue.serverUuid != rows->serverUuid();
        if (isOther) MusicPlayQueueRepeatState.Reset();
        if (isOther || queue.selectedItemId != rows->selectedItemId()) MusicPlayQueueSelectedItemProgress.Reset();
    }
    rows->serverUuid.Set(queue.serverUuid);
    rows->id.Set(queue.id);
    rows->selectedItemId.Set(queue.selectedItemId);
    rows->hasBeenEdited.Set(queue.hasBeenEdited);
    rows->knownEntries.Set(queue.knownEntries);
}

TavuNet::TavuEventLevel Preferences::VerboseInBeta(const TavuEventLevel& stored, const TavuEventLevel&) {
    return TavuNet::ReleaseInformation::IsBetaTest() ? TavuEventLevel::Verbose : stored;
}

VideoQualitySetting Preferences::KnownQuality(const VideoQualitySetting& stored, const VideoQualitySetting& otherwise) {
    return Tavu::VideoQuality::Find(stored) ? stored : otherwise;
}

}  // namespace Tavu
