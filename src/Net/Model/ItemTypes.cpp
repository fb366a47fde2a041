#include "ItemTypes.h"

#include <Net/Services/Resources.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Invariant.h>
#include <Platform/Process/Format.h>

namespace TavuNet {

namespace {

struct Conversions {
    TavuItemType type;
    MetadataType metadata;
    TavuItemType leaf;  ///< `None` for types that are never played; using them is reported as a bug
    const char* metrics;
};

const Conversions& ConversionsOf(TavuItemType type) {
    using enum TavuItemType;
    static constexpr Conversions conversions[] = {
        {Unknown, MetadataType::Unknown, None, "unknown"},
        {MovieItem, MetadataType::Movie, MovieItem, "movie"},
        {EpisodeItem, MetadataType::Episode, EpisodeItem, "episode"},
        {ClipItem, MetadataType::Clip, ClipItem, "clip"},
        {GenericVideoItem, MetadataType::Clip, ClipItem, "clip"},
        {TrackItem, MetadataType::Track, TrackItem, "track"},
        {PhotoItem, MetadataType::Photo, PhotoItem, "photo"},
        {Directory, MetadataType::Unknown, Unknown, "directory"},
        {Channel, MetadataType::Unknown, None, "channel"},
        {ShowDirectory, MetadataType::Show, EpisodeItem, "show"},
        {SeasonDirectory, MetadataType::Season, EpisodeItem, "season"},
        {MovieDirectory, MetadataType::Movie, MovieItem, "movie"},
        {ArtistDirectory, MetadataType::Artist, TrackItem, "artist"},
        {AlbumDirectory, MetadataType::Album, TrackItem, "album"},
        {PodcastDirectory, MetadataType::Track, None, "track"},
        {PhotoDirectory, MetadataType::PhotoAlbum, PhotoItem, "photoalbum"},
        {SettingsDirectory, MetadataType::Unknown, Unknown, "unknown"},
        {MediaContainer, MetadataType::Unknown, Unknown, "unknown"},
        {MovieSection, MetadataType::Movie, MovieItem, "movie"},
        {ShowSection, MetadataType::Show, EpisodeItem, "show"},
        {MusicSection, MetadataType::Artist, TrackItem, "artist"},
        {PhotoSection, MetadataType::PhotoAlbum, PhotoItem, "photoalbum"},
    };
    const auto found = std::ranges::find(conversions, type, &Conversions::type);
    return found == std::end(conversions) ? conversions[0] : *found;
}

template <class Enum>
void ReportUnhandled(std::string_view enumeration, Enum value) {
    Invariant::Assert(false, fmt::format("Unhandled: {0}.{1}", enumeration, EnumName(value)));
}

TavuItemType GetVideoType(std::string_view type) {
    using enum TavuItemType;
    if (type == "movie") return MovieItem;
    if (type == "episode") return EpisodeItem;
    if (type == "clip") return ClipItem;
    return GenericVideoItem;
}

/// A container names the type of its items in "viewGroup", which tells its own type.
TavuItemType GetContainerType(std::string_view viewGroup) {
    using enum TavuItemType;
    if (viewGroup == "movie") return MovieSection;
    if (viewGroup == "show") return ShowSection;
    if (viewGroup == "artist") return MusicSection;
    if (viewGroup == "season") return ShowDirectory;
    if (viewGroup == "episode") return SeasonDirectory;
    if (viewGroup == "album") return ArtistDirectory;
    if (viewGroup == "track") return AlbumDirectory;
    return MediaContainer;
}

template <class Get>
TavuItemType GetDirectoryType(std::string_view type, Get get) {
    using enum TavuItemType;
    const bool isSection = !get("agent").empty() || !get("serverName").empty();
    if (type == "movie") return isSection ? MovieSection : MovieDirectory;
    if (type == "show") return isSection ? ShowSection : ShowDirectory;
    if (type == "artist") return isSection ? MusicSection : ArtistDirectory;
    if (type == "photo" || type == "photoalbum") return isSection ? PhotoSection : PhotoDirectory;
    if (type == "season") return SeasonDirectory;
    if (type == "album") return AlbumDirectory;
    if (type == "genre") return GenreDirectory;
    if (type == "person") return Person;
    if (type == "filter") return FilterDirectory;
    if (type == "channel" || type == "plugin") return Channel;
    if (!type.empty()) return Directory;
    if (FromTavuBoolean(get("settings"))) return SettingsDirectory;
    if (FromTavuBoolean(get("search"))) return SearchDirectory;
    return Directory;
}

}  // namespace

TavuItemType GetItemType(const Document& document, Document::Element element) {
    using enum TavuItemType;
    const auto get = [&](std::string_view name) { return document.Find(element, name).value_or(std::string_view()); };
    const std::string_view name = document.Name(element);
    if (name == "Video") return GetVideoType(get("type"));
    if (name == "Directory") return GetDirectoryType(get("type"), get);
    if (name == "MediaContainer") return GetContainerType(get("viewGroup"));
    if (name == "Playlist") return get("playlistType").empty() ? Directory : PlaylistDirectory;
    static constexpr std::pair<std::string_view, TavuItemType> elementTypes[] = {
        {"Track", TrackItem},
        {"Photo", PhotoItem},
        {"Setting", SettingItem},
        {"Server", ServerItem},
        {"User", UserItem},
        {"Provider", SearchProvider},
        {"TranscodeSession", TranscodeSession},
        {"TranscodeJob", TranscodeJob},
        {"Response", ErrorResponse},
        {"Genre", GenreDirectory},
        {"Artist", ArtistDirectory},
        {"Album", AlbumDirectory},
        {"Podcast", PodcastDirectory},
        {"ASContainer", ASContainer},
        {"MyTavu", MyTavu},
        {"OnDeck", OnDeck},
        {"Extras", Extras},
        {"Related", Related},
        {"Hub", Hub},
        {"Player", Player},
        {"Device", Device},
        {"PlayQueue", PlayQueue},
        {"Lyrics", Lyrics},
    };
    const auto found = std::ranges::find(elementTypes, name, [](const auto& pair) { return pair.first; });
    if (found != std::end(elementTypes)) return found->second;
    Invariant::Assert(false,
                      fmt::format("Could not recognize item type for node {0} with type {1}", name, get("type")));
    return Unknown;
}

std::string_view GetElementName(TavuItemType type) {
    using enum TavuItemType;
    switch (type) {
        case MovieItem:
        case EpisodeItem:
        case ClipItem:
        case GenericVideoItem: return "Video";
        case TrackItem: return "Track";
        case PhotoItem: return "Photo";
        case SettingItem: return "Setting";
        case ServerItem:
        case Server: return "Server";
        case UserItem: return "User";
        case SearchProvider: return "Provider";
        case TranscodeSession: return "TranscodeSession";
        case TranscodeJob: return "TranscodeJob";
        case ErrorResponse: return "Response";
        case PodcastDirectory: return "Podcast";
        case PlaylistDirectory: return "Playlist";
        case MediaContainer: return "MediaContainer";
        case ASContainer: return "ASContainer";
        case Extras: return "Extras";
        case Related: return "Related";
        case Player: return "Player";
        case Device: return "Device";
        default: return "Directory";
    }
}

bool IsVideoItem(TavuItemType type) {
    return type >= TavuItemType::MovieItem && type <= TavuItemType::GenericVideoItem;
}
bool IsLibrarySection(TavuItemType type) {
    return type >= TavuItemType::MovieSection && type <= TavuItemType::PhotoSection;
}

MetadataType ToMetadataType(TavuItemType type) { return ConversionsOf(type).metadata; }

TavuItemType ToLeafType(TavuItemType type) {
    using enum TavuItemType;
    const TavuItemType leaf = ConversionsOf(type).leaf;
    if (leaf != None) return leaf;
    ReportUnhandled("TavuItemType", type);
    return ClipItem;
}

QString ToLeafTypeString(TavuItemType type) {
    using enum TavuItemType;
    switch (ToLeafType(type)) {
        case MovieItem: return "Movie";
        case EpisodeItem: return "Episode";
        case TrackItem: return "Track";
        case PhotoItem: return "Photo";
        case Unknown: ReportUnhandled("TavuItemType", type); [[fallthrough]];
        default: return "Clip";
    }
}

std::optional<MediaType> ToMediaType(TavuItemType type) {
    using enum TavuItemType;
    switch (type) {
        case MovieItem:
        case EpisodeItem:
        case ClipItem: return MediaType::Video;
        case TrackItem: return MediaType::Music;
        case PhotoItem: return MediaType::Photo;
        case Unknown: return std::nullopt;
        default: ReportUnhandled("TavuItemType", type); return std::nullopt;
    }
}

MediaType ToMediaType(PlaylistType type) {
    switch (type) {
        case PlaylistType::Video: return MediaType::Video;
        case PlaylistType::Audio: return MediaType::Music;
        case PlaylistType::Photo: return MediaType::Photo;
        default: ReportUnhandled("PlaylistType", type);
    }
    throw std::out_of_range(fmt::format("type: Invalid value {0}", static_cast<int>(type)));
}

PlaylistType ToPlaylistType(std::optional<MediaType> type) {
    if (!type) return PlaylistType::None;
    switch (*type) {
        case MediaType::Video: return PlaylistType::Video;
        case MediaType::Music: return PlaylistType::Audio;
        case MediaType::Photo: return PlaylistType::Photo;
        default: ReportUnhandled("MediaType", *type); return PlaylistType::None;
    }
}

bool Includes(std::optional<MediaType> filter, MediaType type) {
    return !filter || filter == type || filter == MediaType::All;
}

QString ToMetricsType(TavuItemType type) { return ConversionsOf(type).metrics; }

QString ToMetricsType(MetadataType type) {
    switch (type) {
        case MetadataType::Person:
        case MetadataType::Picture:
        case MetadataType::PlaylistFolder: break;
        case MetadataType::PhotoAlbum: return "photo";
        default:
            if (const auto name = EnumName(type); !name.empty()) return QString::fromLatin1(name).toLower();
    }
    throw std::out_of_range(fmt::format("type: {0}", static_cast<int>(type)));
}

std::optional<QString> ToTavuMetricsContext(const QString& hubIdentifier) {
    static constexpr std::pair<const char*, const char*> contexts[] = {
        {"home.ondeck", "onDeck"},
        {"home.continue", "continueWatching"},
        {"home.television.recent", "recentlyAddedTelevision"},
        {"home.music.recent", "recentlyAddedMusic"},
        {"music.recent.added", "recentlyAddedMusic"},
        {"music.recent.played", "recentlyPlayedMusic"},
        {"movie.recentlyadded", "recentlyAddedMovies"},
        {"home.movies.recent", "recentlyReleasedMovies"},
        {"movie.recentlyreleased", "recentlyReleasedMovies"},
        {"tv.recentlyaired", "recentlyAiredTelevision"},
    };
    for (const auto& [hub, context] : contexts)
        if (hubIdentifier == QLatin1String(hub)) return context;
    return std::nullopt;
}

QString ToMetadataRelationString(TavuMetadataRelation relation) {
    const std::string_view name = EnumName(relation);
    if (!name.starts_with("Related")) throw std::out_of_range("extraType");
    return Resources::GetString("MetadataRelation_" + QString::fromLatin1(name.substr(strlen("Related"))));
}

}  // namespace TavuNet
