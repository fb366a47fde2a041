#pragma once

#include <App/Views/Settings/ComboBoxValue.h>
#include <Foundation/MediaDecision/PhotoQuality.h>
#include <Foundation/MediaDecision/VideoQuality.h>
#include <Foundation/Sync/TavuSyncItem.h>

#include <variant>

/// How good the copies are that the user takes along. Main thread only.
namespace Tavu {

/// In kbit/s; none for the original.
using MusicBitrate = std::optional<int>;
/// By the kind of media.
using SyncQuality = std::variant<VideoQualitySetting, PhotoQualitySetting, MusicBitrate>;
using SyncQualities = std::vector<ComboBoxValue<SyncQuality>>;

/// What the item's server offers for its media, the best first.
SyncQualities GetSyncQualities(const TavuSyncItem& item);
/// The place of what the item has, or of what comes nearest to that. A new item has what the user chose last.
int FindSyncQuality(const SyncQualities& qualities, const TavuSyncItem& item);

void Apply(const SyncQuality& quality, TavuNet::MediaSettings& settings);
/// For the next new item.
void SetDefaultSyncQuality(const SyncQuality& quality);
void ApplyDefaultSyncQualities(TavuNet::MediaSettings& settings);

}  // namespace Tavu
