#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Support/Await.h>
#include <Support/Containers.h>

using namespace Tavu;

namespace {

struct EpisodePage : PageBase {
    EpisodePage() { AddFacet(art); }

    const std::shared_ptr<BackgroundArtFacet> art = Async::Make<BackgroundArtFacet>();
};

}  // namespace

TEST(BackgroundArtFacetTest, ShowsWhatThePageNames) {
    const EventManager events;
    const TavuNet::TavuServerManager manager;
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const auto frame = Async::Make<PageFrame>(PageFrame::Role::Other);
    frame->Navigate({.name = "EpisodePage", .make = [] { return Async::Make<EpisodePage>(); }});
    auto* page = static_cast<EpisodePage*>(frame->CurrentPage());
    const auto shown = [&] { return TranscodedImageSource::FromKey(page->Wishes().BackgroundArt()); };
    const auto episode =
        ReadItem("<Video thumb='/thumb' art='/art' parentArt='' grandparentArt='/show'/>", {}, Attic().Client());

    page->art->SetBackgroundArt(episode, {"parentArt", "grandparentArt", "art"});
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();
    EXPECT_EQ(shown().filterOptions, TranscodedImageSource::SuperBlurOptions);
    preferences->DimBackgroundArt.Set(true);
    EXPECT_TRUE(Eventually([&] { return shown().filterOptions == TranscodedImageSource::DimOptions; }));
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();

    page->art->SetBackgroundArt(episode, {"banner"});
    EXPECT_EQ(page->Wishes().BackgroundArt(), "") << "one of our own";
}
