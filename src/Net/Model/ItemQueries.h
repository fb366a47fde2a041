#pragma once

#include "TavuItem.h"

/// What pages, metrics and players ask of an item, over and above what it says of itself.
namespace TavuNet {

enum class ItemWatchedStatus { Unknown = 0, Unwatched = 1, PartiallyWatched = 2, Watched = 3 };

/// A film that nobody but its owner knows.
bool IsHomeVideo(const TavuItem& item);
bool IsHomeVideoSection(const TavuItem& item);

QString ToMetricsType(const TavuItem& item);
enum class PlayedFrom { Item, Playlist };
/// For what comes after it.
QString ToPostPlayMetricsType(const TavuItem& item, PlayedFrom from);
/// Of what is played in the end. A hub has that of its first entry.
std::optional<MediaType> ToLeafMediaType(const TavuItem& item);

/// The server's picture for a fact: "/system/bundle/media/flags/videoCodec/h264?t=1425059000". Empty when it has none.
QString BuildMediaFlagAddress(const TavuItem& item, std::string_view flag, const QString& value);

/// Where to resume; none when the item has no such place, or is a track on a server that does not keep it.
std::optional<std::chrono::milliseconds> GetActualViewOffset(const TavuItem& item);
ItemWatchedStatus GetItemWatchedStatus(const TavuItem& item);

/// The place of a medium in its item; -1 without one, which is a mistake.
int GetMediaIndex(const TavuMedia& media);
/// The size of the picture: that of the stream, else of the part, else of the medium.
MediaResolution GetResolution(const TavuMedia& media, const TavuPart& part, const TavuStream* stream = nullptr);

}  // namespace TavuNet
