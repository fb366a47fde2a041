#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/FakeNetwork.h>

using namespace Tavu;

namespace {

struct EpisodePage : PageBase {
    EpisodePage() { AddFacet(art); }

    const std::shared_ptr<BackgroundArtFacet> art = Async::Make<BackgroundArtFacet>();
};

struct BackgroundArtFacetTest : testing::Test {
    BackgroundArtFacetTest() {
        frame->Navigate({.name = "EpisodePage", .make = [] { return Async::Make<EpisodePage>(); }});
        page = static_cast<EpisodePage*>(frame->CurrentPage());
    }

    TranscodedImageSource shown() const { return TranscodedImageSource::FromKey(page->Chrome().BackgroundArt()); }

    const EventManager events;
    const TavuNet::TavuServerManager manager;
    const std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const std::shared_ptr<PageFrame> frame = Async::Make<PageFrame>(PageFrame::Role::Other);
    EpisodePage* page = nullptr;
};

}  // namespace

TEST_F(BackgroundArtFacetTest, ShowsWhatThePageNames) {
    const auto episode =
        ReadItem("<Video thumb='/thumb' art='/art' parentArt='' grandparentArt='/show'/>", {}, Attic().Client());

    page->art->SetBackgroundArt(episode, {"parentArt", "grandparentArt", "art"});
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();
    EXPECT_EQ(shown().filterOptions, TranscodedImageSource::SuperBlurOptions);
    preferences->DimBackgroundArt.Set(true);
    EXPECT_TRUE(Eventually([&] { return shown().filterOptions == TranscodedImageSource::DimOptions; }));
    EXPECT_TRUE(shown().address.endsWith("/show")) << shown().address.toStdString();

    page->art->SetBackgroundArt(episode, {"banner"});
    EXPECT_EQ(page->Chrome().BackgroundArt(), "") << "the built-in picture";
}

TEST_F(BackgroundArtFacetTest, IsOurOwnForWhatAnotherSmallServerHas) {
    const Attic other{.type = TavuNet::TavuConnectionType::Local,
                      .capabilities = TavuNet::ConnectionCapability::Secondary};
    page->art->SetBackgroundArt(ReadItem("<Video art='/art'/>", {}, other.Client()), {"art"});
    EXPECT_EQ(page->Chrome().BackgroundArt(), "") << "that device cannot blur it";
}

TEST_F(BackgroundArtFacetTest, IsOurOwnWhereEveryMegabyteCosts) {
    FakeNetwork network({.internetConnection = Platform::ConnectionProfile{.isMetered = true}});
    const auto showEpisodeFrom = [&](TavuNet::TavuConnectionType place) {
        const auto way = std::make_shared<TavuNet::TavuConnection>(QUrl("http://192.168.1.2:32400"));
        way->type = place;
        page->art->SetBackgroundArt(ReadItem("<Video art='/art'/>", {}, std::make_shared<TavuNet::TavuClient>(way)),
                                    {"art"});
        return !page->Chrome().BackgroundArt().isEmpty();
    };
    using enum TavuNet::TavuConnectionType;
    EXPECT_TRUE(showEpisodeFrom(Local));
    EXPECT_FALSE(showEpisodeFrom(Remote));
    preferences->UseBandwidthConservativelyOverMeteredNetworks.Set(false);
    EXPECT_TRUE(showEpisodeFrom(Remote)) << "the user allows it";
    network.state.internetConnection->isRoaming = true;
    EXPECT_FALSE(showEpisodeFrom(Remote)) << "roaming costs more than people expect";
}
