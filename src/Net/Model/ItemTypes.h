#pragma once

#include "Document.h"
#include "MediaType.h"

#include <QString>

/// The kinds of things in a library, as we tell them apart, as servers number them and as the usage metrics call them.
/// Whatever has no counterpart is a mistake of ours: it is reported, and something harmless comes back.
namespace TavuNet {

/// The kind of an element. The numbers are those of saved files, and their order matters: items, then directories.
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

/// What servers call "type" in numbers.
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

/// What an extra video has to do with the film that it belongs to.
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

/// What an element is, by its name and attributes. `Unknown` for a name that nobody told us of.
TavuItemType GetItemType(const Document& document, Document::Element element);
/// The name under which an item of this kind is written.
std::string_view GetElementName(TavuItemType type);

bool IsVideoItem(TavuItemType type);
bool IsLibrarySection(TavuItemType type);

MetadataType ToMetadataType(TavuItemType type);
/// What is played in the end: the episodes of a show, the tracks of an artist.
TavuItemType ToLeafType(TavuItemType type);
QString ToLeafTypeString(TavuItemType type);

std::optional<MediaType> ToMediaType(TavuItemType type);
/// Fails with a `std::out_of_range` for `None`.
MediaType ToMediaType(PlaylistType type);
PlaylistType ToPlaylistType(std::optional<MediaType> type);
/// Whether `filter` lets `type` pass; none lets everything pass.
bool Includes(std::optional<MediaType> filter, MediaType type);

QString ToMetricsType(TavuItemType type);
/// Fails with a `std::out_of_range` for what the metrics have no word for.
QString ToMetricsType(MetadataType type);
/// The row of a home page as the metrics call it; none for other rows.
std::optional<QString> ToTavuMetricsContext(const QString& hubIdentifier);

/// "Trailer", in the user's language. Fails with a `std::out_of_range` for `Unknown`.
QString ToMetadataRelationString(TavuMetadataRelation relation);

}  // namespace TavuNet
