#pragma once

#include <Net/Tools/EnumNames.h>

namespace Tavu {

/// What kind of media is taken along. The number tells how much of the progress one of them makes up.
enum class TavuSyncItemMetadataType { Unknown = 0, Photo = 1, Track = 5, Clip = 75, Episode = 300, Movie = 1000 };

}  // namespace Tavu

/// Their numbers are too large for the general table.
template <>
inline constexpr auto TavuNet::Detail::enumerators<Tavu::TavuSyncItemMetadataType> = [] {
    using enum Tavu::TavuSyncItemMetadataType;
    using Entry = Enumerator<Tavu::TavuSyncItemMetadataType>;
    return std::array{Entry{Unknown, "Unknown"}, Entry{Photo, "Photo"},     Entry{Track, "Track"},
                      Entry{Clip, "Clip"},       Entry{Episode, "Episode"}, Entry{Movie, "Movie"}};
}();
