#pragma once

#include "TavuItem.h"

/// Facts that pages, metrics and players need to know about an item, and that follow from its attributes or its server.
namespace TavuNet {

enum class ItemWatchedStatus { Unknown = 0, Unwatched = 1, PartiallyWatched = 2, Watched = 3 };

/// Whether the film is a home video, so that there is no public information about it.
bool IsHomeVideo(const TavuItem& item);
bool IsHomeVideoSection(const TavuItem& item);

QString ToMetricsType(const TavuItem& item);
enum class PlayedFrom { Item, Playlist };
/// The item's type in the metrics of the page that follows its playback.
QString ToPostPlayMetricsType(const TavuItem& item, PlayedFrom from);
/// The type of what is finally played, like the episodes of a show. A hub has the type of its first entry.
std::optional<MediaType> ToLeafMediaType(const TavuItem& item);

/// The address of the server's icon for a property of the media:
/// "/system/bundle/media/flags/videoCodec/h264?t=1425059000". Empty when it has none.
QString BuildMediaFlagAddress(const TavuItem& item, std::string_view flag, const QString& value);

/// The first of these attributes with the address of a picture; empty when there is none. An album without a cover, and
/// each of its tracks, has the picture of the artist.
std::string_view FindPicture(const TavuItem& item, std::initializer_list<std::string_view> attributes);

/// The position at which to resume; none when the item has none, or is a track on a server that does not store it.
std::optional<std::chrono::milliseconds> GetActualViewOffset(const TavuItem& item);
ItemWatchedStatus GetItemWatchedStatus(const TavuItem& item);

/// The index of a medium in its item; -1 when it has no item, which is reported as a bug.
int GetMediaIndex(const TavuMedia& media);
/// The size of the picture: that of the stream, else of the part, else of the medium.
MediaResolution GetResolution(const TavuMedia& media, const TavuPart& part, const TavuStream* stream = nullptr);

}  // namespace TavuNet
