#include "MediaTypeHubMapper.h"

#include <Net/Services/Resources.h>

namespace TavuNet {

std::optional<QString> GetHubByType(const QString& word) {
    // In some languages two of these words are the same; then the first one counts.
    static constexpr std::pair<const char*, const char*> types[] = {
        {"MovieMediaType", "movie"},   {"FilmMediaType", "movie"},      {"ShowMediaType", "show"},
        {"TvShowMediaType", "show"},   {"EpisodeMediaType", "episode"}, {"AlbumMediaType", "album"},
        {"ArtistMediaType", "artist"}, {"TrackMediaType", "track"},     {"SongMediaType", "track"},
    };
    for (const auto& [resource, type] : types)
        if (Resources::GetString(resource) == word) return type;
    return std::nullopt;
}

}  // namespace TavuNet
