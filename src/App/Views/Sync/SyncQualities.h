#pragma once

#include <App/Views/Settings/ComboBoxValue.h>
#include <Foundation/MediaDecision/PhotoQuality.h>
#include <Foundation/MediaDecision/VideoQuality.h>
#include <Foundation/Sync/TavuSyncItem.h>

#include <variant>

/// The qualities that synced media can have. Main thread only.
namespace Tavu {

/// In kbit/s; none for the original.
using MusicBitrate = std::optional<int>;
/// The type depends on the kind of media.
using SyncQuality = std::variant<VideoQualitySetting, PhotoQualitySetting, MusicBitrate>;
using SyncQualities = std::vector<ComboBoxValue<SyncQuality>>;

/// What the item's server offers for its media, the best first.
SyncQualities GetSyncQualities(const TavuSyncItem& item);
/// The index of the item's quality, or of the nearest one. A new item has the quality that the user chose last.
int FindSyncQuality(const SyncQualities& qualities, const TavuSyncItem& item);

void Apply(const SyncQuality& quality, TavuNet::MediaSettings& settings);
/// Makes this the default for new items.
void SetDefaultSyncQuality(const SyncQuality& quality);
void ApplyDefaultSyncQualities(TavuNet::MediaSettings& settings);

}  // namespace Tavu
