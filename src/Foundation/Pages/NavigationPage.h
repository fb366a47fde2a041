#pragma once

#include <any>

namespace Tavu {

/// The pages that can be opened by name, whether they exist yet or not. The numbers appear in links and messages.
enum class NavigationPage {
    Home = 0,
    MovieSectionPage = 1,
    ShowSectionPage = 2,
    MusicSectionPage = 3,
    PhotoSectionPage = 4,
    ShowPage = 5,
    SeasonPage = 6,
    ArtistPage = 7,
    AlbumPage = 8,
    GenericContainerPage = 9,
    MoviePage = 10,
    EpisodePage = 11,
    VideoPlayerPage = 12,
    MusicPlayerPage = 13,
    RemoteVideoPlayerPage = 14,
    PhotoGalleryPage = 15,
    VideoPlayQueuePage = 16,
    ChannelsPage = 17,
    ChannelStoreBrowsePage = 18,
    PlaylistsPage = 19,
    WatchLaterPage = 20,
    RecommendedPage = 21,
    PhotoTagsPage = 22
};

/// The parameter with which a page is opened: a `std::shared_ptr<TavuNet::TavuItem>` for most.
using NavigationParameter = std::any;

}  // namespace Tavu
