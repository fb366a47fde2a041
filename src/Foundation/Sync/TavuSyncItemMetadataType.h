#pragma once

#include <Net/Tools/EnumNames.h>

namespace Tavu {

/// The kind of media in a sync item. The number is the weight of one file in the progress of a run.
enum class TavuSyncItemMetadataType { Unknown = 0, Photo = 1, Track = 5, Clip = 75, Episode = 300, Movie = 1000 };

}  // namespace Tavu

/// The values are too large for the generic table of enumerators.
template <>
inline constexpr auto TavuNet::Detail::enumerators<Tavu::TavuSyncItemMetadataType> = [] {
    using enum Tavu::TavuSyncItemMetadataType;
    using Entry = Enumerator<Tavu::TavuSyncItemMetadataType>;
    return std::array{Entry{Unknown, "Unknown"}, Entry{Photo, "Photo"},     Entry{Track, "Track"},
                      Entry{Clip, "Clip"},       Entry{Episode, "Episode"}, Entry{Movie, "Movie"}};
}();
