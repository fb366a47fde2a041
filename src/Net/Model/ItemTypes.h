#pragma once

#include "Document.h"
#include "MediaType.h"

#include <QString>

/// The types of library items in our code, in the protocol of servers and in the usage metrics, with conversions
/// between them. Converting a type without a counterpart is a bug of ours: it is reported, and the result is harmless.
namespace TavuNet {

/// The type of an element. The numbers are stored in files, and their order matters: first items, then directories.
enum class TavuItemType {
    None = 0,
    Unknown = 1,
    MovieItem = 2,
    EpisodeItem = 3,
    ClipItem = 4,
    GenericVideoItem = 5,
    TrackItem = 6,
    PhotoItem = 7,
    SettingItem = 8,
    ServerItem = 9,
    UserItem = 10,
    SearchProvider = 11,
    Person = 12,
    TranscodeSession = 13,
    TranscodeJob = 14,
    ErrorResponse = 15,
    Directory = 16,
    Channel = 17,
    GenreDirectory = 18,
    ShowDirectory = 19,
    SeasonDirectory = 20,
    MovieDirectory = 21,
    ArtistDirectory = 22,
    AlbumDirectory = 23,
    PodcastDirectory = 24,
    PhotoDirectory = 25,
    PlaylistDirectory = 26,
    SettingsDirectory = 27,
    FilterDirectory = 28,
    SearchDirectory = 29,
    MediaContainer = 30,
    ASContainer = 31,
    MovieSection = 32,
    ShowSection = 33,
    MusicSection = 34,
    PhotoSection = 35,
    OnDeck = 36,
    Extras = 37,
    Related = 38,
    Server = 39,
    Player = 40,
    Device = 41,
    PlayQueue = 42,
    Hub = 43,
    MyTavu = 44,
    Lyrics = 45,
};

/// The numeric "type" in the protocol of servers.
enum class MetadataType {
    Unknown = 0,
    Movie = 1,
    Show = 2,
    Season = 3,
    Episode = 4,
    Trailer = 5,
    Comic = 6,
    Person = 7,
    Artist = 8,
    Album = 9,
    Track = 10,
    Picture = 11,
    Clip = 12,
    Photo = 13,
    PhotoAlbum = 14,
    Playlist = 15,
    PlaylistFolder = 16,
    Mixed = 17,
};

enum class PlaylistType { None = 0, Video = 1, Audio = 2, Photo = 3 };

/// How an extra video is related to its film.
enum class TavuMetadataRelation {
    Unknown = 0,
    RelatedTrailer = 1,
    RelatedDeletedScene = 2,
    RelatedInterview = 3,
    RelatedMusicVideo = 4,
    RelatedBehindTheScenes = 5,
    RelatedSceneOrSample = 6,
    RelatedLiveMusicVideo = 7,
    RelatedLyricMusicVideo = 8,
    RelatedConcert = 9,
    RelatedFeaturette = 10,
    RelatedShort = 11,
    RelatedOther = 12,
};

/// The type of an element, which follows from its name and attributes. `Unknown` for an unknown name.
TavuItemType GetItemType(const Document& document, Document::Element element);
/// The name of the XML element for an item of this type.
std::string_view GetElementName(TavuItemType type);

bool IsVideoItem(TavuItemType type);
bool IsLibrarySection(TavuItemType type);

MetadataType ToMetadataType(TavuItemType type);
/// The type of what is finally played: the episodes of a show, the tracks of an artist.
TavuItemType ToLeafType(TavuItemType type);
QString ToLeafTypeString(TavuItemType type);

std::optional<MediaType> ToMediaType(TavuItemType type);
/// Fails with a `std::out_of_range` for `None`.
MediaType ToMediaType(PlaylistType type);
PlaylistType ToPlaylistType(std::optional<MediaType> type);
/// Whether `filter` lets `type` pass; none lets everything pass.
bool Includes(std::optional<MediaType> filter, MediaType type);

QString ToMetricsType(TavuItemType type);
/// Fails with a `std::out_of_range` for a type that the metrics do not know.
QString ToMetricsType(MetadataType type);
/// The row of a home page as the metrics call it; none for other rows.
std::optional<QString> ToTavuMetricsContext(const QString& hubIdentifier);

/// "Trailer", in the user's language. Fails with a `std::out_of_range` for `Unknown`.
QString ToMetadataRelationString(TavuMetadataRelation relation);

}  // namespace TavuNet
