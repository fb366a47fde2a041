#include "ShownPage.h"

#include <Foundation/Servers/LibrarySections.h>
#include <Support/Await.h>
#include <Support/Containers.h>

using namespace Tavu;

TEST(NavigateByItem, OpensThePageForWhatItIs) {
    LibrarySections library;
    library.Set(ReadContainer("<MediaContainer><Directory type='photo' agent='any' uuid='photos'/></MediaContainer>",
                              "/library/sections"));
    using enum NavigationPage;
    const struct {
        const char* element;
        std::optional<NavigationPage> page;
    } cases[] = {
        {"<Video type='episode'/>", EpisodePage},
        {"<Video type='clip'/>", MoviePage},
        {"<Video type='clip' librarySectionUUID='photos'/>", PhotoGalleryPage},
        {"<Video type='clip' libraryType='13'/>", PhotoGalleryPage},
        {"<Directory type='album'/>", AlbumPage},
        {"<Directory type='photo'/>", GenericContainerPage},
        {"<Track type='track'/>", {}},
    };
    for (const auto& [element, expected] : cases) {
        const auto page = Async::Make<ShownPage>();
        const auto item = ReadItem(element);
        EXPECT_EQ(Await(NavigateByItemAsync(*page, item)), expected.has_value()) << element;
        EXPECT_EQ(page->opened.first, expected) << element;
        if (expected) EXPECT_EQ(page->opened.second, item) << element;
    }
    EXPECT_FALSE(Await(NavigateByItemAsync(*Async::Make<ShownPage>(), nullptr))) << "of a tile that has none yet";
}
