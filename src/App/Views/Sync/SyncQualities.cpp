#include "SyncQualities.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Invariant.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::array musicBitrates{320, 192, 128, 96};

/// Older servers convert every video.
bool CanSendOriginal(const QString& serverId) {
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    return server && server->IsVersionOrGreater(ServerKnowledge::StreamReadyVersion);
}

/// The best quality when there is none with this id any more.
template <class Quality>
const Quality& Find(std::span<const Quality> qualities, decltype(Quality::id) id) {
    const auto found = std::ranges::find(qualities, id, &Quality::id);
    return found == qualities.end() ? qualities.front() : *found;
}

/// The lowest offered bitrate that is not below `bitrate`; the original when there is none.
MusicBitrate RoundUp(MusicBitrate bitrate) {
    MusicBitrate best;
    for (const int offered : musicBitrates)
        if (bitrate && offered >= *bitrate) best = offered;
    return best;
}

}  // namespace

SyncQualities GetSyncQualities(const TavuSyncItem& item) {
    SyncQualities qualities;
    if (IsVideo(item.metadataType)) {
        const bool canSendOriginal = CanSendOriginal(item.serverId);
        for (const VideoQuality& quality : VideoQuality::Qualities())
            if (canSendOriginal || quality.id != VideoQualitySetting::Original)
                qualities.push_back({QObject::tr(quality.name), quality.id});
    } else if (item.metadataType == TavuSyncItemMetadataType::Photo) {
        for (const PhotoQuality& quality : PhotoQuality::Qualities())
            qualities.push_back({QObject::tr(quality.name), quality.id});
    } else if (item.metadataType == TavuSyncItemMetadataType::Track) {
        qualities.push_back({QObject::tr("Original"), MusicBitrate()});
        for (const int bitrate : musicBitrates)
            qualities.push_back({QStringLiteral("%1kbps").arg(bitrate), MusicBitrate(bitrate)});
    }
    Invariant::Assert(!qualities.empty(), "a kind of media that can be taken along");
    return qualities;
}

int FindSyncQuality(const SyncQualities& qualities, const TavuSyncItem& item) {
    const auto& preferences = *Preferences::Current();
    const MediaSettings& settings = item.settings;
    const bool isNew = !item.HasValidId();
    SyncQuality wanted;
    if (IsVideo(item.metadataType))
        wanted = isNew ? preferences.SyncDefaultVideoQualitySetting()
                       : VideoQuality::GetNearestSettingToSizeAndQuality(
                             settings.videoResolution, settings.videoQuality, settings.maxVideoBitrate);
    else if (item.metadataType == TavuSyncItemMetadataType::Photo)
        wanted = isNew
                     ? preferences.SyncDefaultPhotoQualitySetting()
                     : PhotoQuality::GetNearestSettingToSizeAndQuality(settings.photoResolution, settings.photoQuality);
    else wanted = RoundUp(isNew ? preferences.SyncDefaultMusicBitrate() : settings.musicBitrate);
    return qualities.empty() ? -1 : std::max(0, IndexOf(qualities, wanted));
}

void Apply(const SyncQuality& chosen, MediaSettings& settings) {
    if (const auto* video = std::get_if<VideoQualitySetting>(&chosen)) {
        const VideoQuality& quality = Find(VideoQuality::Qualities(), *video);
        settings.videoQuality = quality.quality;
        settings.videoResolution = quality.resolution;
        settings.maxVideoBitrate = quality.bitrate;
    } else if (const auto* photo = std::get_if<PhotoQualitySetting>(&chosen)) {
        const PhotoQuality& quality = Find(PhotoQuality::Qualities(), *photo);
        settings.photoQuality = quality.quality;
        settings.photoResolution = quality.resolution;
    } else {
        settings.musicBitrate = std::get<MusicBitrate>(chosen);
    }
}

void SetDefaultSyncQuality(const SyncQuality& chosen) {
    auto& preferences = *Preferences::Current();
    if (const auto* video = std::get_if<VideoQualitySetting>(&chosen))
        preferences.SyncDefaultVideoQualitySetting.Set(*video);
    else if (const auto* photo = std::get_if<PhotoQualitySetting>(&chosen))
        preferences.SyncDefaultPhotoQualitySetting.Set(*photo);
    else preferences.SyncDefaultMusicBitrate.Set(std::get<MusicBitrate>(chosen));
}

void ApplyDefaultSyncQualities(MediaSettings& settings) {
    const auto& preferences = *Preferences::Current();
    Apply(preferences.SyncDefaultVideoQualitySetting(), settings);
    Apply(preferences.SyncDefaultPhotoQualitySetting(), settings);
    Apply(preferences.SyncDefaultMusicBitrate(), settings);
}

}  // namespace Tavu
