#include <App/Pages/BackgroundArtFacet.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Preferences/Preferences.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;

namespace {

struct EpisodePage : PageBase {
    EpisodePage() { AddFacet(art); }

    const std::shared_ptr<BackgroundArtFacet> art = Async::Make<BackgroundArtFacet>();
};

}  // namespace

TEST(BackgroundArtFacetTest, ShowsWhatThePageNames) {
    const TavuNet::TavuServerManager manager;
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const auto page = Async::Make<EpisodePage>();
    const auto shown = [&] { return TranscodedImageSource::FromKey(page->Wishes().BackgroundArt()); };
    const auto episode =
        ReadItem("<Video thumb='/thumb' art='/art' parentArt='' grandparentArt='/show'/>", {}, Attic().Client());

    page->art->SetBackgroundArt(episode, {"parentArt", "grandparentArt", "art"});
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();
    EXPECT_EQ(shown().filterOptions, TranscodedImageSource::SuperBlurOptions);
    preferences->DimBackgroundArt.Set(true);
    page->art->RefreshBackgroundArt();
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();
    EXPECT_EQ(shown().filterOptions, TranscodedImageSource::DimOptions);

    page->art->SetBackgroundArt(episode, {"banner"});
    EXPECT_EQ(page->Wishes().BackgroundArt(), "") << "one of our own";
}
