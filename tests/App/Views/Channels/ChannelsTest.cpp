#include <App/Controls/Tiles/TileView.h>
#include <App/Views/Channels/ChannelStoreBrowsePage.h>
#include <App/Views/Channels/ChannelStorePage.h>
#include <App/Views/Channels/ChannelsPage.h>
#include <App/Views/Library/GenericContainerPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;
using namespace TavuNet;

/// The user owns the server, so that the channel store is available.
class ChannelsTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        Manager().PrimaryServer()->ActiveConnection()->ownership = ConnectionOwnership::Owned;
        LaunchShell();
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::ChannelsPage, {}));
        ASSERT_TRUE(Shows("Harbour TV"));
    }

    /// Whether each visible tile with this title is marked as installed. Every group of the store may have one.
    QList<bool> Badges(const QString& title) {
        QList<bool> badges;
        for (const auto* tile : FindItems<Tile>(*Window().contentItem())) {
            const auto* channel =
                qobject_cast<ChannelStoreItemDataSource*>(tile->View()->Model()->ObjectAt(tile->Index()));
            if (channel && channel->Title() == title) badges << channel->IsInstalled();
        }
        return badges;
    }
    static bool IsOn(NavigationPage page) {
        return Eventually([page] { return PageNavigation::Current()->Kind() == page; });
    }

    StandIn::MediaServer server;
};

TEST_F(ChannelsTest, AreInstalledFromTheStoreAndOpened) {
    TakeFinishedPicture("channels");
    Press("Channel Store");
    ASSERT_TRUE(Shows("Recently Updated"));
    TakeFinishedPicture("channel-store");
    EXPECT_EQ(Badges("Lantern Shorts"), (QList{false, false}));

    Press("Lantern Shorts");
    Press("Install");
    ASSERT_TRUE(Shows("Jump to"));
    TakeFinishedPicture("channel-popup");
    EXPECT_EQ(Badges("Lantern Shorts"), (QList{true, true}));
    server.Disturb("/:/plugins/**", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Jump to");
    ASSERT_TRUE(Shows("Can’t open Lantern Shorts"));
    Press("OK");
    server.EndDisturbances();
    server.ClearLog();
    Press("Lantern Shorts");
    Press("Jump to");
    ASSERT_TRUE(IsOn(NavigationPage::GenericContainerPage));
    EXPECT_TRUE(Shows("Building the lamp"));
    EXPECT_EQ(server.Log("/:/plugins/**").at(0).Path(), "/:/plugins/com.tavuapp.plugins.lantern/root");
    auto& channel = dynamic_cast<GenericContainerPage&>(*PageNavigation::Current());
    ASSERT_TRUE(Eventually([&] { return channel.DataSource().IsDataLoaded(); }));
    Await(channel.RefreshAsync());
    EXPECT_EQ(server.Log("/:/plugins/**").size(), 2)
        << "refreshing loads the content of the channel, not its entry in the store";

    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("Recently Updated"));
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Shows("Lantern Shorts"));
}

TEST_F(ChannelsTest, TellWhatTheServerSaysToAnAction) {
    Press("Channel Store");
    ASSERT_TRUE(Shows("Recently Updated")) << "the page before it lists Harbour TV, too";
    Press("Harbour TV");
    Press("Update");
    EXPECT_TRUE(Shows("Harbour TV is up to date."));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !IsShown("Update"); }));

    Press("Night Watch");
    Press("Install");
    EXPECT_TRUE(Shows("Night Watch needs a newer server."));
    EXPECT_TRUE(IsShown("Install"));
    EXPECT_FALSE(IsShown("Update")) << "it is not installed";
    EXPECT_FALSE(Badges("Night Watch").contains(true));

    const auto pressBeside = [&] { QTest::mouseClick(&Window(), Qt::LeftButton, {}, {20, Window().height() - 20}); };
    server.Disturb("/system/appstore/apps/*/install", [](auto& answer) { answer.late = HttpAnswer::untilReleased; });
    server.ClearLog();
    Press("Install");
    ASSERT_TRUE(Eventually([&] { return !server.Log("/system/appstore/apps/*/install").empty(); }));
    pressBeside();
    server.Release();
    EXPECT_TRUE(Shows("Night Watch needs a newer server."))
        << "a click outside does not close the popup before the answer";
    server.EndDisturbances();

    server.Disturb("/system/appstore/apps/*/install", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Install");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Night Watch needs a newer server."); }));
    EXPECT_TRUE(Shows("Install"));
    EXPECT_TRUE(Eventually([&] {
        pressBeside();
        return !IsShown("Install");
    }));
}

TEST_F(ChannelsTest, SayThatTheyAreInstalledAlsoWhenNobodyWaitedForIt) {
    Press("Channel Store");
    Press("Lantern Shorts");
    server.Disturb("/system/appstore/apps/*/install", [](auto& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Install");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !IsShown("Install"); }));
    Press("Lantern Shorts");
    ASSERT_TRUE(Shows("Install"));
    server.Release();
    EXPECT_TRUE(Shows("Uninstall"));
    EXPECT_FALSE(IsShown("Install"));
}

TEST_F(ChannelsTest, TheStoreHasAFilterOnlyForAllOfThem) {
    server.Disturb("/system/appstore/featured", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Channel Store");
    ASSERT_TRUE(Shows("Popular"));
    EXPECT_FALSE(IsShown("Featured"));
    server.Release();
    ASSERT_TRUE(Shows("Featured"));
    auto& store = dynamic_cast<ChannelStorePage&>(*PageNavigation::Current());
    const auto& groups = store.DataSource().Groups();
    EXPECT_EQ(groups[0]->Title(), "Featured");

    Press("New");
    ASSERT_TRUE(Shows("2 channels"));
    EXPECT_FALSE(IsShown("Filter"));
    PageNavigation::Current()->GoBack();
    store.OpenGroup(groups[groups.Count() - 1].get());
    ASSERT_TRUE(Shows("5 channels"));
    Press("Filter");
    Press("Installed");
    ASSERT_TRUE(Shows("1 channel"));
    TakeFinishedPicture("channel-store-browse");
    auto& page = dynamic_cast<ChannelStoreBrowsePage&>(*PageNavigation::Current());
    Await(page.RefreshAsync());
    EXPECT_EQ(page.DataSource().Subtitle(), "1 channel") << "refreshing keeps the filter";

    const auto restored = Async::Make<ChannelStoreBrowsePageDataSource>();
    ASSERT_TRUE(restored->RestoreState(page.DataSource().SaveState()));
    EXPECT_EQ(restored->Items()[0]->Title(), "Harbour TV");
    EXPECT_EQ(restored->Filters()->Current(), 6);

    server.Disturb("/system/tavuonline/agents", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Metadata Agents");
    ASSERT_TRUE(Shows("Connection error"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Shows("Can’t load this right now"));
}
