#include <App/Controls/Tiles/TileView.h>
#include <App/Popups/FlyoutContainer.h>
#include <App/Views/Photos/PhotoGalleryPage.h>
#include <App/Views/Search/SearchBoxDataSource.h>
#include <App/Views/Search/SearchResultsPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/Containers.h>

using namespace Tavu;
using namespace std::chrono_literals;

TEST(QuickSearch, KnowsTheSameThingInAnotherPlace) {
    const struct {
        const char* hub;
        QByteArray one;
        QByteArray other;
        bool isSame;
    } cases[] = {
        {"show", "title='Rain' guid='a'", "title='Snow' guid='a'", true},
        {"movie", "title='Rain' guid='a'", "title='Rain'", false},
        {"movie", "title='Rain' year='2001' duration='3600000'", "title='Rain' year='2001' duration='3660000'", true},
        {"movie", "title='Rain' year='2001' duration='3600000'", "title='Rain' year='2001' duration='3900000'", false},
        {"movie", "title='Rain' year='2001'", "title='Rain' year='2002'", false},
        {"episode", "title='Rain' parentTitle='Season 1'", "title='Rain' parentTitle='Season 2'", false},
        {"episode", "title='Pilot' parentTitle='Season 1' grandparentTitle='Rain'",
         "title='Pilot' parentTitle='Season 1' grandparentTitle='Snow'", false},
        {"track", "title='Rain' duration='1000'", "title='Rain' duration='10999'", true},
        {"track", "title='Rain' duration='1000'", "title='Rain' duration='11000'", false},
        {"album", "title='Rain' year='2001'", "title='Rain' year='2001' duration='9000000'", true},
        {"album", "title='The Best' parentTitle='Rain'", "title='The Best' parentTitle='Snow'", false},
        {"genre", "tag='Drama' title='a'", "tag='Drama' title='b'", true},
        {"show", "title='Rain'", "title='Rain'", false},
    };
    const auto client = Attic().Client();
    for (const auto& [hub, one, other, isSame] : cases) {
        const QuickSearchHubItemDataSource result(ReadItem("<Video " + one + "/>", {}, client), hub);
        EXPECT_EQ(result.IsMergeable(*ReadItem("<Video " + other + "/>", {}, client)), isSame)
            << hub << ' ' << one.toStdString() << " | " << other.toStdString();
    }
}

TEST(QuickSearch, TellsNamesakesApart) {
    const struct {
        const char* hub;
        QByteArray item;
        const char* subtitle;
        const char* subtitleOfAllResults;
    } cases[] = {
        {"album", "<Directory type='album' title='The Best' parentTitle='Rain' year='2001'/>", "Rain · 2001 · Attic",
         "Rain · Attic"},
        {"track", "<Track title='The Best' grandparentTitle='Rain' parentTitle='Snow'/>", "Rain · Snow · Attic",
         "The Best · Snow · Attic"},
        {"track", "<Track title='The Best' grandparentTitle='Various Artists' originalTitle='Rain'/>", "Rain · Attic",
         "The Best · Rain · Attic"},
        {"episode", "<Video type='episode' title='Pilot' grandparentTitle='Rain' parentIndex='2' index='1'/>",
         "Rain · S2 · E1 · Attic", "S2 · E1 · Attic · Rain"},
        {"movie", "<Video type='movie' title='Rain' year='2001'/>", "2001 · Attic", "2001 · Attic"},
    };
    const auto client = Attic().Client();
    for (const auto& [hub, element, subtitle, subtitleOfAllResults] : cases) {
        const auto item = ReadItem(element, {}, client);
        EXPECT_EQ(QuickSearchHubItemDataSource(item, hub).Subtitle(), subtitle);
        EXPECT_EQ(SearchResultsItemDataSource(item).Subtitle(), subtitleOfAllResults);
    }
}

/// Searches with the box of the shell in the whole application, connected to a stand-in server.
class QuickSearchTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("Continue watching"));
        server.ClearLog();
    }

    /// Replaces the text in the search box and presses Enter.
    void LookFor(const QByteArray& text) {
        ASSERT_TRUE(Eventually([] { return !PopupHost::Current()->Popups()->Count(); }))
            << "an open popup has the focus";
        emit Page().Chrome().searchBoxRequested();
        QTest::keyClick(&Window(), Qt::Key_A, Qt::ControlModifier);
        Type(text);
        QTest::keyClick(&Window(), Qt::Key_Return);
    }
    /// The tile of a result in the panel, not of the same item on the page; null while there is none.
    Tile* FindResult(const QString& title) {
        for (auto* tile : FindItems<Tile>(*Window().contentItem())) {
            const auto* result =
                qobject_cast<QuickSearchHubItemDataSource*>(tile->View()->Model()->ObjectAt(tile->Index()));
            if (result && result->Title() == title) return tile;
        }
        return nullptr;
    }
    /// Clicks a result as soon as the panel has moved into the window.
    void PressResult(const QString& title) {
        ASSERT_TRUE(Eventually([&] { return FindResult(title) && FindResult(title)->mapToScene({}).x() < 1200; }));
        Window().grabWindow();  // new tiles are laid out with the next frame
        Click(*FindResult(title));
    }

    /// Waits for the viewer, with so many photos to leaf through.
    bool ShowsPhoto(const QString& title, std::size_t count) {
        return Eventually([&] {
            const auto* viewer = dynamic_cast<const PhotoGalleryPage*>(&Page());
            const auto photo = viewer ? viewer->DataSource().GetSelectedItem() : nullptr;
            return photo && photo->GetTitle() == title &&
                   viewer->DataSource().GetPlayQueue()->GetContainer()->Children().size() == count;
        });
    }

    std::vector<HttpRequest> Searches() { return server.Log("/hubs/search/"); }
    static FlyoutContainer* Panel() { return FlyoutContainer::Shown(); }
    static const PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }

    StandIn::MediaServer server;
};

TEST_F(QuickSearchTest, SearchesWhenThePersonPauses) {
    program->clock.Stop();
    QTest::keyClick(&Window(), Qt::Key_F3);
    Type("lan");
    program->clock.Advance(749ms);
    EXPECT_FALSE(Panel());
    program->clock.Advance(1ms);
    ASSERT_TRUE(Shows("2025 · Attic"));
    ASSERT_EQ(Searches().size(), 1);
    EXPECT_EQ(Searches().back().target, "/hubs/search/?query=lan&limit=10");
    TakeFinishedPicture("search-panel");

    Type("t");
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return Searches().size() == 2; })) << "Enter searches without the delay";
    ASSERT_TRUE(Shows("2025 · Attic"));
    QTest::keyClick(&Window(), Qt::Key_Down);
    ASSERT_TRUE(Eventually([&] { return Window().activeFocusItem()->inherits("Tavu::Tile"); }));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
    Type("x");
    program->clock.Advance(750ms);
    EXPECT_TRUE(Shows("No results on Attic")) << "closing the panel returns the focus to the box";
    EXPECT_EQ(Searches().back().target, "/hubs/search/?query=lantx&limit=10");

    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
    Type(" em ");
    program->clock.Advance(750ms);
    EXPECT_TRUE(Eventually([&] { return Searches().back().target == "/hubs/search/?query=em&limit=10"; }))
        << "the old text is selected, so typing replaces it";

    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
    Type("x");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    program->clock.Advance(750ms);
    EXPECT_FALSE(Panel()) << "Escape cancels a search that has not begun";
    Type("em");
    program->clock.Advance(750ms);
    ASSERT_TRUE(Eventually([&] { return Searches().size() == 5; }));
    EXPECT_EQ(Searches().back().target, "/hubs/search/?query=em&limit=10");

    for (int i = 0; i < 2; ++i) QTest::keyClick(&Window(), Qt::Key_Backspace);
    program->clock.Advance(750ms);
    EXPECT_TRUE(Eventually([&] { return !Panel(); })) << "an empty text closes the panel";
    EXPECT_EQ(Searches().size(), 5);
}

TEST_F(QuickSearchTest, BeginsAnewInABoxThatHasKeptTheFocus) {
    const auto text = [&] { return Window().activeFocusItem()->property("text").toString(); };
    for (const bool isByKey : {true, false}) {
        LookFor("ember");
        ASSERT_TRUE(Eventually(
            [&] { return FindResult("Ember & Tide") && FindResult("Ember & Tide")->mapToScene({}).x() < 1200; }));
        if (isByKey) QTest::keyClick(&Window(), Qt::Key_Escape);
        else Click(*FindByText(Find("Search options")->parentItem()->parentItem(), "Close"));
        ASSERT_TRUE(Eventually([&] { return !Panel() && text() == "ember"; }));
        Click(*Window().activeFocusItem());
        QCoreApplication::processEvents();
        Type("dust");
        EXPECT_EQ(text(), "dust") << "a press after " << (isByKey ? "Escape" : "the button");
    }
    QTest::keyClick(&Window(), Qt::Key_F3);
    Type("rain");
    EXPECT_EQ(text(), "rain") << "after F3";
}

TEST_F(QuickSearchTest, BeginsAnewWhileTheResultsAreShown) {
    const struct {
        bool isByEnter;
        int presses;
        const char* text;
    } cases[] = {
        {true, 1, "harbour"},
        {false, 1, "harbour"},
        {true, 2, "midnightharbour"},  // the second press puts the cursor into the text
    };
    program->clock.Stop();
    for (const auto& [isByEnter, presses, text] : cases) {
        server.ClearLog();
        emit Page().Chrome().searchBoxRequested();
        Type("midnight");
        if (isByEnter) QTest::keyClick(&Window(), Qt::Key_Return);
        else program->clock.Advance(750ms);
        ASSERT_TRUE(Eventually([&] { return Searches().size() == 1; }));
        ASSERT_TRUE(Shows("No results on Attic"));
        const auto* box = Window().activeFocusItem();
        const QPoint end = box->mapToScene({box->width() - 20, box->height() / 2}).toPoint();
        for (int i = 0; i < presses; ++i) {
            QTest::mouseClick(&Window(), Qt::LeftButton, {}, end);
            QCoreApplication::processEvents();
        }
        Type("harbour");
        EXPECT_EQ(box->property("text").toString().toStdString(), text) << (isByEnter ? "Enter" : "a pause");
        QTest::keyClick(&Window(), Qt::Key_Escape);
        EXPECT_TRUE(Eventually([&] { return !Panel(); }));
    }
}

TEST_F(QuickSearchTest, OpensAgainForTheSameText) {
    LookFor("a");
    Press("All results");
    ASSERT_TRUE(Shows("Results for “a”"));
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("Continue watching"));
    emit Page().Chrome().searchBoxRequested();
    Type("a");
    EXPECT_TRUE(Eventually([&] { return Panel() != nullptr; }));

    program->clock.Stop();
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !Panel(); }));
    program->clock.Advance(750ms);
    QCoreApplication::processEvents();
    EXPECT_FALSE(Panel()) << "closed by the user, who has typed nothing since";
}

TEST_F(QuickSearchTest, LeavesTheBoxToTheUserWhenAPageSearches) {
    emit Page().Chrome().searchRequested("Ember");
    ASSERT_TRUE(Eventually([&] { return FindResult("Ember & Tide") != nullptr; }));
    EXPECT_TRUE(Shows("Ember")) << "the heading of the panel";
    emit Page().Chrome().searchBoxRequested();
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "");
}

TEST_F(QuickSearchTest, TheKeyForBackWorksInTheBox) {
    SearchResultsPage::Show("ember");
    ASSERT_TRUE(Shows("Results for “ember”"));
    emit Page().Chrome().searchBoxRequested();
    QTest::keyClick(&Window(), Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(Shows("Continue watching"));
}

TEST_F(QuickSearchTest, ShowsTheAnswerToTheLastQuestionAlone) {
    using enum QuickSearchFlyoutDataSource::Outcome;
    const auto search = Async::Make<QuickSearchFlyoutDataSource>();
    const auto titles = [&] {
        QStringList titles;
        for (const auto& hub : search->QuickSearchHubDataSources())
            for (const auto& result : hub->QuickSearchHubItems()) titles << result->Title();
        return titles.join(", ");
    };
    server.Disturb("/hubs/search/", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto first = search->ResolveSearchResultsAsync("ember");
    ASSERT_TRUE(Eventually([&] { return Searches().size() == 1; }));
    const auto second = search->ResolveSearchResultsAsync("dust c");
    EXPECT_THROW(Await(first), Async::OperationCanceled);
    EXPECT_TRUE(search->IsLoading());
    EXPECT_EQ(search->GetOutcome(), Unknown);
    server.Release();
    Await(second);
    EXPECT_EQ(titles(), "Dust Choir");
    EXPECT_FALSE(search->IsLoading());

    for (const char* text : {"Law & Order", "100%", "映画"}) {
        Await(search->ResolveSearchResultsAsync(text));
        EXPECT_EQ(search->GetOutcome(), NoResults);
        const QByteArray query = Searches().back().target.split('=')[1].split('&')[0];
        EXPECT_EQ(QByteArray::fromPercentEncoding(query), text);
    }
    server.Disturb("/hubs/search/", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Await(search->ResolveSearchResultsAsync("dust"));
    EXPECT_EQ(search->GetOutcome(), Failure) << "a failure is not the same as no results";
}

TEST_F(QuickSearchTest, SearchesAgainWhenTheServerIsBack) {
    for (const char* lost : {"/**", "/hubs/search/"}) {  // all requests fail, or only the search
        SCOPED_TRACE(lost);
        server.Disturb(lost, [](HttpAnswer& answer) { answer.hangsUp = true; });
        LookFor("ember");
        ASSERT_TRUE(Shows("Attic isn’t responding"));
        server.EndDisturbances();
        EXPECT_TRUE(Eventually([&] {
            program->clock.Advance(1s);
            return !IsShown("Attic isn’t responding") && FindResult("Ember & Tide");
        }));
        QTest::keyClick(&Window(), Qt::Key_Escape);
    }
}

TEST_F(QuickSearchTest, PutsTheResultsOfAllChannelsTogether) {
    server.On("/system/search", HttpAnswer::Xml("<MediaContainer><Provider key='/system/search/a'/>"
                                                "<Provider key='/lost'/><Provider key='/b?x=1'/></MediaContainer>"));
    server.On(
        "/system/search/a",
        HttpAnswer::Xml("<MediaContainer title1='Weather TV'><Video type='clip' title='Rain'/></MediaContainer>"));
    server.On("/b", HttpAnswer::Xml("<MediaContainer><Video type='clip' title='Snow'/></MediaContainer>"));
    const auto search = Async::Make<QuickSearchFlyoutDataSource>();
    Await(search->ResolveSearchResultsAsync("xyz"));
    EXPECT_TRUE(server.Log("/system/search").empty());
    search->SetIncludeChannels(true);
    EXPECT_TRUE(Eventually([&] { return search->GetOutcome() == QuickSearchFlyoutDataSource::Outcome::Results; }));
    ASSERT_EQ(search->QuickSearchHubDataSources().Count(), 1);
    const auto& results = search->QuickSearchHubDataSources()[0]->QuickSearchHubItems();
    ASSERT_EQ(results.Count(), 2);
    EXPECT_EQ(results[0]->Subtitle(), "Weather TV · Attic");
    EXPECT_EQ(results[1]->Subtitle(), "Attic");
    EXPECT_EQ(server.Log("/system/search/a").back().target, "/system/search/a?query=xyz");
    EXPECT_EQ(server.Log("/b").back().target, "/b?x=1&query=xyz");

    const auto asked = server.Log("/system/search").size();
    Manager().SetMyTavuAccount({.isRestricted = true});
    Await(search->ResolveSearchResultsAsync("xyz"));
    EXPECT_EQ(server.Log("/system/search").size(), asked) << "a child sees no channels";
}

TEST_F(QuickSearchTest, TakesNoMoreThanPeopleLookAt) {
    QByteArray answer = "<MediaContainer>";
    for (int i = 0; i < 300; ++i) {
        const QByteArray film = "<Video type='movie' title='" + QByteArray::number(i) + "'/></Hub>";
        answer += "<Hub hubIdentifier='movie'>" + film + "<Hub hubIdentifier='" + QByteArray::number(i) + "'>" + film;
    }
    server.On("/hubs/search/", HttpAnswer::Xml(answer + "</MediaContainer>"));
    const auto search = Async::Make<QuickSearchFlyoutDataSource>();
    Await(search->ResolveSearchResultsAsync("rain"));
    ASSERT_EQ(search->QuickSearchHubDataSources().Count(), 100);
    EXPECT_EQ(search->QuickSearchHubDataSources()[0]->QuickSearchHubItems().Count(), 100);
}

TEST_F(QuickSearchTest, OpensWhatWasFound) {
    for (const QByteArray& genre : {QByteArray("Drama"), QByteArray("Comedy")}) {
        LookFor(genre.toLower());
        PressResult(genre);
        EXPECT_TRUE(Eventually([&] { return Page().Kind() == NavigationPage::MovieSectionPage && !Panel(); }));
        EXPECT_TRUE(Eventually([&] {
            const auto lists = server.Log("/library/sections/1/all");
            return !lists.empty() && lists.back().target.contains("genre=" + genre);
        })) << genre.toStdString();
    }

    LookFor("tin roof");
    PressResult("Tin Roof");
    EXPECT_TRUE(Eventually([&] { return Page().Kind() == NavigationPage::AlbumPage && !Panel(); }));
    // A page that has just been opened still gives its first button the focus.
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->inherits("QQuickAbstractButton"); }));
    LookFor("tin roof");
    PressResult("Tin Roof");
    EXPECT_TRUE(Eventually([&] { return !Panel(); })) << "the page is open already, so only the panel closes";

    LookFor("tin roof");
    ASSERT_TRUE(Eventually([&] { return Panel() != nullptr; }));
    Manager().SetMyTavuAccount({.id = 2}, TavuNet::AccountChange::Switched);
    EXPECT_TRUE(Eventually([&] { return !Panel() && !IsShown("tin roof"); })) << "another user must not see the search";
}

TEST_F(QuickSearchTest, OpensAFolderOfAChannel) {
    server.On("/system/search", HttpAnswer::Xml("<MediaContainer><Provider key='/rain'/></MediaContainer>"));
    server.On("/rain", HttpAnswer::Xml("<MediaContainer><Directory title='Rainy days' key='/rain/days'/>"
                                       "</MediaContainer>"));
    server.On("/rain/days", HttpAnswer::Xml("<MediaContainer><Video type='clip' title='Drizzle'/></MediaContainer>"));
    LookFor("rainy");
    ASSERT_TRUE(Shows("No results on Attic"));
    Press("Search options");
    Press("Search channels");
    PressResult("Rainy days");
    EXPECT_TRUE(Shows("Drizzle"));
}

TEST_F(QuickSearchTest, OpensAPhotoThatLiesInNoAlbum) {
    LookFor("moon");
    PressResult("Moon");
    EXPECT_TRUE(ShowsPhoto("Moon", 1));
}

TEST_F(QuickSearchTest, OpensAPhotoAmongThoseOfItsAlbum) {
    LookFor("hills");
    PressResult("Hills");
    EXPECT_TRUE(ShowsPhoto("Hills", 5));
}

TEST_F(QuickSearchTest, AsksWhereWhenSeveralLibrariesHaveIt) {
    const QByteArray film = "<Video type='movie' title='Rain' year='2001' key='/library/metadata/1' ";
    server.On("/hubs/search/", HttpAnswer::Xml("<MediaContainer><Hub hubIdentifier='movie' title='Movies'>" + film +
                                               "librarySectionTitle='Films'/>" + film +
                                               "librarySectionTitle='Family'/></Hub><Hub hubIdentifier='show'/>"
                                               "</MediaContainer>"));
    LookFor("rain");
    ASSERT_TRUE(Shows("2001 · 2 locations"));
    PressResult("Rain");
    ASSERT_TRUE(Shows("Attic · Films"));
    TakeFinishedPicture("search-places");
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Attic · Films");
    ASSERT_TRUE(Shows("Connection error"));
    server.EndDisturbances();
    server.ClearLog();
    Press("Retry");
    EXPECT_TRUE(Eventually([&] { return !server.Log("/library/metadata/1").empty(); }));
    EXPECT_TRUE(Page().Kind() == NavigationPage::MoviePage);
}
