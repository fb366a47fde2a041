#include <App/Controls/Tiles/MediaTileBase.h>
#include <App/Views/Search/QuickSearchFlyoutDataSource.h>
#include <App/Views/Search/SearchResultsPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Account/MyTavuSession.h>
#include <StandIn/AccountService.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

/// Searches two servers, one of them shared by a friend.
class SearchResultsTest : public WindowTest {
protected:
    /// Starts the program, or restarts it.
    void Begin() {
        Start();
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
    }
    void Search(const QString& text) {
        SearchResultsPage::Show(text);
        ASSERT_TRUE(Eventually([&] { return Page() && Data().IsDataLoaded() && Data().QueryText() == text; }));
    }
    /// "Movies (2), Clips (1)".
    static QString Tabs(const SearchResultsDataSource& results = Data()) {
        QStringList tabs;
        for (const auto& category : results.AllCategories()) tabs << category->Description();
        return tabs.join(", ");
    }
    static SearchResultsPage* Page() { return dynamic_cast<SearchResultsPage*>(PageNavigation::Current()); }
    static SearchResultsDataSource& Data() { return Page()->DataSource(); }
    static HttpAnswer Answer(const QByteArray& items) {
        return HttpAnswer::Xml("<MediaContainer>" + items + "</MediaContainer>");
    }

    StandIn::AccountService account;
    StandIn::MediaServer attic;
    StandIn::MediaServer cabin{{.address = "127.0.0.4"}, {.name = "Cabin"}};
};

TEST_F(SearchResultsTest, ComeFromEveryServerThatAnswers) {
    UseAccountService(account);
    account.List(attic);
    account.List(cabin, StandIn::AccountService::Device::Way::Remote, StandIn::AccountService::Device::Friend);
    Start();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
    Await(OpenServerAsync(attic.Url().toString(), {}));
    // Two providers name each other, and another one names a new provider in every answer.
    attic.On("/search", Answer("<Provider key='/a'/><Provider key='/system/search'/><Provider key='/more/1'/>"
                               "<Video type='episode' key='/1' title='Rain'/><Directory type='season' title='Rain'/>"
                               "<Video type='movie' title='Elsewhere' machineIdentifier='b'/>"
                               "<Track key='/2' title='Rain' grandparentTitle='Ada'/>"));
    attic.On("/a", Answer("<Provider key='/b'/><Video type='movie' key='/3' title='Rain'/>"));
    attic.On("/b", Answer("<Provider key='/a'/><Provider key='/lost'/>"));
    attic.On("/system/search", Answer("<Video type='clip' key='/4' title='Rain'/>"));
    attic.On("/more/*", [](const HttpRequest& request) {
        return Answer("<Provider key='/more/" + QByteArray::number(request.wildcards[0].toInt() + 1) + "'/>");
    });
    cabin.On("/search", Answer("<Video type='movie' key='/5' title='Rain'/>"));

    const auto results = Async::Make<SearchResultsDataSource>();
    Await(results->LoadStateAsync(QString(" rain "), {}));
    EXPECT_EQ(Tabs(*results), "Movies (2), Shows (1), Episodes (1), Tracks (1), Clips (1)");
    EXPECT_EQ(attic.Log("/a").size(), 1);
    EXPECT_LE(attic.Log("/more/*").size(), 50);
    ASSERT_EQ(cabin.Log("/search").size(), 1);
    EXPECT_TRUE(cabin.Log("/search").back().target.startsWith("/search?query=rain"));

    const MyTavuAccount jane = Manager().MyTavuAccount();
    auto child = jane;
    child.isRestricted = true;
    Manager().SetMyTavuAccount(child, AccountChange::Updated);
    Await(results->RefreshStateAsync({}));
    EXPECT_EQ(Tabs(*results), "Movies (2), Shows (1), Episodes (1), Tracks (1)") << "a child sees no channels";
    Manager().SetMyTavuAccount(jane, AccountChange::Updated);

    cabin.Disturb("/search", [](HttpAnswer& answer) { answer.hangsUp = true; });
    program->process.preferences->EnableChannelSearch.Set(false);
    Await(results->RefreshStateAsync({}));
    EXPECT_EQ(Tabs(*results), "Movies (1), Shows (1), Episodes (1), Tracks (1)");

    const auto asked = cabin.Log("/search").size();
    program->process.preferences->EnableSharedSearch.Set(false);
    Await(results->RefreshStateAsync({}));
    EXPECT_EQ(cabin.Log("/search").size(), asked);

    attic.Disturb("/search", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Await(results->RefreshStateAsync({}));
    EXPECT_EQ(results->StatusText(), "no server responded") << "a failure is not the same as no results";
}

TEST_F(SearchResultsTest, AreCopiesOnlyWhileTheirServerDoesNotAnswer) {
    UseAccountService(account);
    account.List(attic);
    Start();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
    Await(OpenServerAsync(attic.Url().toString(), {}));
    LaunchShell();
    const auto film =
        Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/1/all"))->Children()[0];
    TavuSyncItem item{.title = "Film", .metadataType = TavuSyncItemMetadataType::Movie, .serverId = attic.Identifier()};
    item.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString(film->Address()));
    Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(item));
    SyncOperationManager::Current()->StartSync();
    ASSERT_TRUE(Eventually([] { return !SyncOperationManager::Current()->IsBusy(); }));

    Search(film->GetTitle());
    const auto movies = [] { return Data().AllCategories()[0]->Items().Count(); };
    const auto isCopy = [] { return IsLocallySyncedItem(*Data().AllCategories()[0]->Items()[0]->Item()); };
    ASSERT_TRUE(Tabs().startsWith("Movies"));
    EXPECT_FALSE(isCopy());
    const int count = movies();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer = HttpAnswer::Html("<html>Please sign in</html>"); });
    Await(Data().RefreshStateAsync({}));
    EXPECT_EQ(Tabs(), "Movies (1)") << "of " << count;
    EXPECT_TRUE(isCopy());

    const auto quickSearch = Async::Make<QuickSearchFlyoutDataSource>();
    const auto isCopyAlone = [&] {
        const auto& hubs = quickSearch->QuickSearchHubDataSources();
        return hubs.Count() == 1 && hubs[0]->QuickSearchHubItems().Count() == 1 &&
               IsLocallySyncedItem(*hubs[0]->QuickSearchHubItems()[0]->Item());
    };
    Await(quickSearch->ResolveSearchResultsAsync(film->GetTitle()));
    EXPECT_TRUE(isCopyAlone());
    using Shape = QuickSearchHubDataSource::Shape;
    EXPECT_EQ(quickSearch->QuickSearchHubDataSources()[0]->property("shape").value<Shape>(), Shape::Poster);
    EXPECT_FALSE(Await(Manager().PrimaryServer()->IsReachableAsync({})));
    attic.EndDisturbances();
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(1s);
        return quickSearch->GetOutcome() == QuickSearchFlyoutDataSource::Outcome::Results && !isCopyAlone();
    })) << "the server is back";

    attic.Disturb("/hubs/search/", [](HttpAnswer& answer) { answer.status = 500; });
    Await(quickSearch->ResolveSearchResultsAsync(film->GetTitle()));
    EXPECT_TRUE(isCopyAlone());
    attic.ClearLog();
    for (int i = 0; i < 20; ++i) {
        Await(Manager().PrimaryServer()->IsReachableAsync({}));
        program->clock.Advance(1s);
    }
    EXPECT_TRUE(attic.Log("/hubs/search/").empty()) << "the results stay while only the search fails";
}

TEST_F(SearchResultsTest, AreThereAgainWithTheSameTab) {
    Begin();
    Search("l");
    const QString tabs = Tabs();
    Press(Data().AllCategories()[2]->Description());
    TakeFinishedPicture("search-results");
    Await(Page()->RefreshAsync());
    const auto chosen = Data().ActiveCategory()->Type();
    EXPECT_EQ(chosen, Data().AllCategories()[2]->Type()) << "although other tabs are filled earlier";
    const auto state = Data().SaveState();
    const auto restored = Async::Make<SearchResultsDataSource>();
    EXPECT_TRUE(restored->RestoreState(state));
    EXPECT_EQ(Tabs(*restored), tabs);
    EXPECT_EQ(restored->ActiveCategory()->Type(), chosen);

    Search("nothing like this");
    EXPECT_TRUE(Shows("No results for “nothing like this”"));
    attic.ClearLog();
    Begin();
    ASSERT_TRUE(Eventually([&] { return Page() && Data().IsDataLoaded(); }));
    EXPECT_EQ(attic.Log("/search").size(), 1) << "an empty result is not saved, so the servers are asked again";
    EXPECT_TRUE(Shows("No results for “nothing like this”"));

    const QString endless(4000, 'm');
    Search(endless);
    ASSERT_TRUE(Shows("No results for “" + endless + "”"));
    EXPECT_LT(Find("No results for “" + endless + "”")->height(), 200) << "its beginning has to be visible";

    attic.On("/search", HttpAnswer{.status = 500});
    Await(Page()->RefreshAsync());
    EXPECT_TRUE(Shows("No server responded")) << "a failure is not the same as no results";
    EXPECT_TRUE(Shows("Retry"));
}

TEST_F(SearchResultsTest, HaveEveryKindThatTheQuickSearchFinds) {
    Begin();
    const QByteArray photo = "<Photo type='photo' key='/library/metadata/1' title='Lake'/>";
    attic.On("/search", Answer(photo + "<Directory type='photoalbum' key='/library/metadata/2/children' title='Lake'/>"
                                       "<Directory key='/channels/a' title='Lake'/>"));
    attic.On("/hubs/search/",
             Answer("<Hub hubIdentifier='photo'>" + photo +
                    "</Hub><Hub hubIdentifier='playlist'><Playlist playlistType='audio' key='/playlists/3/items' "
                    "title='Lake'/></Hub><Hub hubIdentifier='actor' title='Actors'><Directory key='/a' tag='Ada Lake' "
                    "librarySectionTitle='Movies'/></Hub><Hub hubIdentifier='director' title='Directors'><Directory "
                    "key='/b' tag='Ada Lake' librarySectionTitle='Movies'/></Hub><Hub hubIdentifier='genre'>"
                    "<Directory key='/c' tag='Lakeside'/></Hub>"));
    Search("lake");
    EXPECT_EQ(Tabs(), "Photos (2), Playlists (1), People (2), Genres (1), Others (1)");
    Press("People (2)");
    EXPECT_TRUE(Shows("Actors · Movies · Attic"));
    EXPECT_TRUE(Shows("Directors · Movies · Attic"));
    const auto restored = Async::Make<SearchResultsDataSource>();
    EXPECT_TRUE(restored->RestoreState(Data().SaveState()));
    EXPECT_EQ(Tabs(*restored), Tabs());
}

TEST_F(SearchResultsTest, OpenFromEveryTab) {
    Begin();
    const std::tuple<const char*, const char*, const char*, NavigationPage> cases[] = {
        {"lake", "Photos (2)", "Lake", NavigationPage::PhotoGalleryPage},
        {"lake", "Photos (2)", "Summer at the lake", NavigationPage::GenericContainerPage},
        {"drama", "Genres (1)", "Drama", NavigationPage::MovieSectionPage},
    };
    for (const auto& [text, tab, title, kind] : cases) {
        Search(text);
        Press(tab);
        Press(title);
        EXPECT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == kind; })) << title;
        PageNavigation::Current()->GoBack();
        ASSERT_TRUE(Eventually([&] { return Page() != nullptr; }));
    }
    Search("salt lantern");
    ASSERT_TRUE(Shows("The Salt Lantern"));
    for (auto* tile : FindItems<MediaTileBase>(*Window().contentItem()))
        if (tile->property("title") == "The Salt Lantern") emit tile->playRequested();  // the button on its picture
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); }));
}

TEST_F(SearchResultsTest, StayInTheTabThatCameFirst) {
    Begin();
    attic.On("/search", Answer("<Provider key='/slow'/><Track key='/1' title='Rain'/>"
                               "<Directory type='album' key='/2' title='Rain'/>"));
    attic.On("/slow", Answer("<Video type='movie' key='/3' title='Rain'/>"));
    attic.Disturb("/slow", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    SearchResultsPage::Show("rain");
    ASSERT_TRUE(Eventually([&] { return Page() && Tabs() == "Albums (1), Tracks (1)"; }));
    EXPECT_EQ(Data().ActiveCategory()->Description(), "Tracks (1)");
    attic.Release();
    ASSERT_TRUE(Eventually([&] { return Tabs() == "Movies (1), Albums (1), Tracks (1)"; }));
    EXPECT_EQ(Data().ActiveCategory()->Description(), "Tracks (1)");
}

TEST_F(SearchResultsTest, GoOnToComeWhileTheUserLooksAtOne) {
    Begin();
    attic.On("/search", Answer("<Provider key='/slow'/><Video type='movie' key='/library/metadata/1' title='Rain'/>"));
    attic.On("/slow", Answer("<Video type='clip' key='/2' title='Rain'/>"));
    attic.Disturb("/slow", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    SearchResultsPage::Show("rain");
    Press("Rain");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MoviePage; }));
    attic.Release();
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] { return Page() && Tabs() == "Movies (1), Clips (1)"; }));
    EXPECT_EQ(attic.Log("/search").size(), 1);
}

TEST_F(SearchResultsTest, LoseWhatIsDeletedAndKeepTheOthers) {
    Begin();
    attic.On("/search", Answer("<Directory type='show' ratingKey='1' key='/library/metadata/1/children' title='Rain'/>"
                               "<Video type='episode' grandparentRatingKey='1' key='/library/metadata/3' title='Rain'/>"
                               "<Video type='episode' grandparentRatingKey='2' key='/library/metadata/4' title='Rain'/>"
                               "<Video type='movie' ratingKey='5' key='/library/metadata/5' title='Rain'/>"));
    Search("rain");
    ASSERT_EQ(Tabs(), "Movies (1), Shows (1), Episodes (2)");
    const auto remove = [&] { emit program->process.events.itemDeleted(Data().ActiveCategory()->Items()[0]->Item()); };
    Press("Shows (1)");
    remove();
    EXPECT_EQ(Tabs(), "Movies (1), Episodes (1)");
    remove();
    remove();
    EXPECT_TRUE(Shows("No results for “rain”"));
    EXPECT_EQ(attic.Log("/search").size(), 1);
}
