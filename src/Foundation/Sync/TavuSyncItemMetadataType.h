#pragma once

namespace Tavu {

/// What kind of media is taken along. The number tells how much of the progress one of them makes up.
enum class TavuSyncItemMetadataType { Unknown = 0, Photo = 1, Track = 5, Clip = 75, Episode = 300, Movie = 1000 };

}  // namespace Tavu
