#include <Net/Devices/Descriptions.h>
#include <Net/Model/ItemTypes.h>
#include <Net/Model/MediaTypeHubMapper.h>
#include <Net/Timelines/TimelineData.h>
#include <Net/Tools/EnumNames.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(ItemTypes, AreConverted) {
    using enum TavuItemType;
    EXPECT_EQ(ToLeafType(ShowSection), EpisodeItem);
    EXPECT_EQ(ToLeafType(PodcastDirectory), ClipItem);  // reported as a mistake
    EXPECT_EQ(ToLeafTypeString(AlbumDirectory), "Track");
    EXPECT_EQ(ToMetadataType(PodcastDirectory), MetadataType::Track);
    EXPECT_EQ(ToMetadataType(Hub), MetadataType::Unknown);
    EXPECT_EQ(ToMetricsType(PhotoDirectory), "photoalbum");
    EXPECT_EQ(ToMetricsType(MetadataType::PhotoAlbum), "photo");
    EXPECT_EQ(ToMetricsType(MetadataType::Episode), "episode");
    EXPECT_THROW(ToMetricsType(MetadataType::Person), std::out_of_range);
    EXPECT_EQ(ToMediaType(TrackItem), MediaType::Music);
    EXPECT_EQ(ToMediaType(Unknown), std::nullopt);
    EXPECT_EQ(ToMediaType(PlaylistType::Audio), MediaType::Music);
    EXPECT_EQ(ToPlaylistType(std::nullopt), PlaylistType::None);
    EXPECT_TRUE(Includes(MediaType::All, MediaType::Photo));
    EXPECT_FALSE(Includes(MediaType::Music, MediaType::Video));
    EXPECT_EQ(ToTavuMetricsContext("home.movies.recent"), "recentlyReleasedMovies");
    EXPECT_EQ(ToTavuMetricsContext("Home.Movies.Recent"), std::nullopt);
}

TEST(ItemTypes, HaveWordsForUsers) {
    for (int relation = 1; relation <= 12; ++relation)
        EXPECT_NE(ToMetadataRelationString(static_cast<TavuMetadataRelation>(relation)), "") << relation;
    EXPECT_EQ(ToMetadataRelationString(TavuMetadataRelation::RelatedDeletedScene), "Deleted scene");
    EXPECT_THROW(ToMetadataRelationString(TavuMetadataRelation::Unknown), std::out_of_range);

    EXPECT_EQ(GetHubByType("song"), "track");
    EXPECT_EQ(GetHubByType("saga"), std::nullopt);
}

TEST(Descriptions, SayWhatDevicesAre) {
    using enum TavuProvide;
    EXPECT_EQ(ToTavuProvidesFlags("server,bogus, player,sync-target"), Server | Player | SyncTarget);
    EXPECT_EQ(ToTavuProvidesFlags(""), TavuProvides());
    EXPECT_EQ(ToFlags<PlayerControl>("playPause,seekTo"), PlayerControl::PlayPause | PlayerControl::SeekTo);
    EXPECT_EQ(ToDescription(ConnectionOwnership::Home), "home");
    EXPECT_EQ(ToDescription(TavuConnectionType::Relay), "");
    EXPECT_EQ(ToCapitalizedDescription(ConnectionState::Unavailable), "Offline");
}
