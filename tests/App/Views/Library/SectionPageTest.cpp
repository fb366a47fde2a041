#include <App/Controls/Tiles/Tile.h>
#include <App/Views/Library/SectionPage.h>
#include <App/Views/Playlists/PlaylistPopup.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/TavuContainer.h>
#include <StandIn/MediaServer.h>
#include <Support/OtherHost.h>

using namespace Tavu;

/// Opens sections of a library in the whole application, connected to a stand-in server.
class SectionPageTest : public WindowTest {
protected:
    explicit SectionPageTest(const StandIn::Traits& traits = {.films = 2'000}) : server({}, traits) {}

    void SetUp() override { Begin(); }

    /// Starts the program, or restarts it.
    void Begin() {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }
    /// `section` is an index: films, shows, music, photos, and a long list of films.
    void GoTo(std::size_t section) {
        const auto client = TavuNet::TavuClient::FromPrimaryServer();
        const auto sections = Await(client->GetContainerAsync("/library/sections"));
        Await(NavigateByItemAsync(*PageNavigation::Current(), sections->Children().at(section)));
    }
    void Open(std::size_t section) {
        GoTo(section);
        ASSERT_TRUE(Eventually([&] { return Page() && Data().IsDataLoaded(); }));
    }
    void Browse(std::size_t section) {
        Open(section);
        if (!Data().IsInBrowseMode()) Press("Browse");
        ASSERT_TRUE(Eventually([&] { return Count() > 0; }));
    }

    static SectionPage* Page() { return dynamic_cast<SectionPage*>(PageNavigation::Current()); }
    static SectionPageDataSource& Data() { return Page()->DataSource(); }
    static int Count() { return Data().ItemList() ? Data().ItemList()->Count() : 0; }
    /// Null when the row is not loaded.
    static std::shared_ptr<TavuNet::TavuItem> ItemAt(int row) {
        return dynamic_cast<ITavuItemDataSource&>(*Data().ItemList()->ObjectAt(row)).Item();
    }

    StandIn::MediaServer server;
    const OtherHost plain{"10.0.0.5", server};
};

TEST_F(SectionPageTest, LeadsToALetterOfALongList) {
    Browse(4);
    ASSERT_TRUE(Eventually([&] { return IsShown("A – Z"); }));
    const int row = Data().GetRowByLetter("s");
    ASSERT_GT(row, 500);

    server.ClearLog();
    Type("s");
    EXPECT_TRUE(Shows(ItemAt(row) ? ItemAt(row)->GetTitle() : "The Salt Lantern 1"));
    EXPECT_LE(server.Log("/library/sections/5/all").size(), 2u);
    EXPECT_TRUE(qobject_cast<Tile*>(Window().activeFocusItem())) << "the focus moves from the tab to the list";

    Press("A – Z");
    EXPECT_TRUE(Shows("W"));
    TakePicture(Window(), "section-letters");
    EXPECT_TRUE(Page()->OnBackPress());
    EXPECT_FALSE(Page()->IsZoomedOut()) << "Back closes the letters first";
    Press("A – Z");
    ASSERT_TRUE(Shows("W"));
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, Find("A")->mapToScene({-20, 20}).toPoint());
    EXPECT_FALSE(Page()->IsZoomedOut()) << "so does a click beside them";
    Press("A – Z");
    Press("A");
    EXPECT_TRUE(Shows("Above the Tree Line 1"));

    Begin();
    Press("A – Z");
    Press("S");
    ASSERT_TRUE(Eventually([&] { return ItemAt(row) != nullptr; }));
    const QString title = ItemAt(row)->GetTitle();
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return !Page() && IsShown(title); }))
        << "the first item with the letter has the focus";
}

TEST_F(SectionPageTest, SelectsAllOfALongList) {
    Browse(4);
    ASSERT_TRUE(Eventually([&] { return ItemAt(0) != nullptr; }));
    auto& playQueue = *Data().property("playQueue").value<PlayQueueableDataSource*>();
    auto& selection = playQueue.Selection();
    server.Disturb("/library/sections/5/all", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    QTest::keyClick(&Window(), Qt::Key_A, Qt::ControlModifier);
    const int loaded = selection.Count();
    EXPECT_TRUE(Shows(QString("%1 of 2000 selected").arg(loaded)));
    EXPECT_TRUE(Page()->OnBackPress());
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return ItemAt(loaded) != nullptr; }));
    EXPECT_TRUE(selection.IsEmpty()) << "what arrives late belongs to no selection any more";

    QTest::keyClick(&Window(), Qt::Key_A, Qt::ControlModifier);
    ASSERT_LT(selection.Count(), 2000);
    playQueue.AddToPlaylist({});
    ASSERT_TRUE(Eventually([] { return PopupHost::Current()->IsPopupOpen(); }));
    EXPECT_EQ(selection.Count(), 2000) << "a command is for everything that the user has selected";
    PopupHost::Current()->Find<PlaylistPopup>()->Close();
    EXPECT_TRUE(Shows("2000 of 2000 selected"));
    for (const auto& tile : selection) EXPECT_TRUE(dynamic_cast<ITavuItemDataSource&>(*tile).Item());
    TakePicture(Window(), "section-selection");
}

TEST_F(SectionPageTest, LeadsToEachOfTwoLettersWithTheSameName) {
    server.Disturb("/library/sections/*/firstCharacter", [](HttpAnswer& answer) {
        answer.body.replace("title=\"A\"", "title=\"#\"").replace("title=\"W\"", "title=\"#\"");
    });
    Browse(4);
    Press("A – Z");
    auto letters = FindItems<QQuickItem>(*Window().contentItem());
    std::erase_if(letters, [](const auto* item) { return item->objectName() != "letter#"; });
    ASSERT_EQ(letters.size(), 2);
    Window().grabWindow();
    Click(*letters.back());
    const int row = Data().GetRowOfPlace(Data().GetPlace(Data().ItemList()->Count() - 1));
    ASSERT_GT(row, 500);
    ASSERT_TRUE(Eventually([&] { return ItemAt(row) != nullptr; }));
    EXPECT_TRUE(Shows(ItemAt(row)->GetTitle()));

    Press("A – Z");
    EXPECT_EQ(Window().activeFocusItem(), letters.back()) << "the list is at its end";
}

TEST_F(SectionPageTest, GivesTheKeyboardToTheFirstTile) {
    const auto isAtFirstTile = [&] {
        const auto* tile = qobject_cast<Tile*>(Window().activeFocusItem());
        return tile && tile->Index() == 0;
    };
    Browse(4);
    Open(0);
    Open(4);
    EXPECT_TRUE(Eventually(isAtFirstTile));
    Begin();
    EXPECT_TRUE(Eventually(isAtFirstTile));
}

TEST_F(SectionPageTest, CountsWhatTheFiltersLeave) {
    Browse(0);
    Press("Filter");
    const QString all = Data().Subtitle();
    ASSERT_TRUE(Eventually([&] { return IsShown(all); }));
    Press("Unwatched");
    ASSERT_TRUE(Eventually([&] { return !Data().Subtitle().isEmpty() && Data().Subtitle() != all; }));
    EXPECT_TRUE(Eventually([&] { return IsShown(Data().Subtitle()) && !IsShown(all); }));
}

TEST_F(SectionPageTest, OpensAsItWasLeft) {
    Browse(0);
    Press("All movies");
    Press("Recently added");
    EXPECT_TRUE(Eventually([&] { return !server.Log("/library/sections/1/all").empty(); }));
    EXPECT_TRUE(Eventually([&] { return Count() > 0 && ItemAt(0) && ItemAt(0)->GetTitle() == "Eleven Lanterns"; }));
    EXPECT_TRUE(server.Log("/library/sections/1/all").back().target.contains("sort=addedAt%3Adesc"));

    const auto isAsItWasLeft = [&] {
        return Page() && Data().ViewType() == LibraryViewType::RecentlyAdded && Count() > 0 && ItemAt(0) &&
               ItemAt(0)->GetTitle() == "Eleven Lanterns";
    };
    Open(1);
    Open(0);
    EXPECT_TRUE(Eventually(isAsItWasLeft));

    Begin();
    EXPECT_TRUE(Eventually(isAsItWasLeft)) << "the page restored at the start";
    PageNavigation::Current()->GoBack();
    Open(1);
    Open(0);
    EXPECT_TRUE(Eventually(isAsItWasLeft)) << "the page opened anew";
}

TEST_F(SectionPageTest, IsUpToDateAfterARestart) {
    const auto client = TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString());
    const auto films = Await(client->GetContainerAsync("/library/sections/1/all"));
    const auto removeElsewhere = [&](const QString& title) {
        const auto film =
            std::ranges::find(films->Children(), title, [](const auto& item) { return item->GetTitle(); });
        Await(client->DeleteAsync((*film)->Address()));
    };
    Open(0);
    ASSERT_TRUE(Shows("Eleven Lanterns"));
    removeElsewhere("Eleven Lanterns");
    Begin();
    EXPECT_TRUE(Eventually([&] { return Page() && IsShown("Dust Choir") && !IsShown("Eleven Lanterns"); }));

    Press("Browse");
    ASSERT_TRUE(Shows("After the Salt"));
    removeElsewhere("After the Salt");
    removeElsewhere("Dust Choir");
    Begin();
    EXPECT_TRUE(Eventually([&] { return Page() && IsShown("Amber Hour") && !IsShown("After the Salt"); }));
    Press("Discover");
    EXPECT_TRUE(Eventually([&] { return IsShown("Casting Off") && !IsShown("Dust Choir"); })) << "the other tab, too";
}

TEST_F(SectionPageTest, KeepsWhatItHadUntilItsServerIsBackAfterARestart) {
    for (const bool isBrowsing : {false, true}) {
        Begin();
        isBrowsing ? Browse(0) : Open(0);
        ASSERT_TRUE(Shows("Above the Tree Line"));
        Start();
        server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        Await(program->process.RestoreAsync());
        ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
        ASSERT_TRUE(Shows("Above the Tree Line"));
        server.ClearLog();
        EXPECT_TRUE(Eventually([&] {
            program->clock.Advance(std::chrono::seconds(1));
            return server.Log().size() > 5;
        })) << "it asks whether the server is back";
        EXPECT_TRUE(Page() && IsShown("Above the Tree Line") && !PopupHost::Current()->IsPopupOpen());
        EXPECT_TRUE(server.Log("/hubs/sections/1").empty());

        const QString list = isBrowsing ? "/library/sections/1/all" : "/hubs/sections/1";
        const auto passTime = [&] { program->clock.Advance(std::chrono::seconds(1)); };
        auto& selection = Data().property("playQueue").value<PlayQueueableDataSource*>()->Selection();
        if (isBrowsing) selection.Select(Data().ItemList()->ObjectAt(0));
        server.EndDisturbances();
        for (int second = 0; isBrowsing && second < 20; ++second) {
            passTime();
            QTest::qWait(20);  // no event shows that it waits
        }
        EXPECT_EQ(selection.Count(), int(isBrowsing)) << "the user has just begun it";
        EXPECT_TRUE(!isBrowsing || server.Log(list).empty());
        selection.Clear();
        EXPECT_TRUE(Eventually([&] {
            passTime();
            return !server.Log(list).empty();
        }));
    }
}

TEST_F(SectionPageTest, KeepsASelectionWhenItsServerAnswersLateAfterARestart) {
    Browse(0);
    ASSERT_TRUE(Shows("Above the Tree Line"));
    Start();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.late = std::chrono::milliseconds(500); });
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    ASSERT_TRUE(Shows("Above the Tree Line"));
    server.ClearLog();
    auto& selection = Data().property("playQueue").value<PlayQueueableDataSource*>()->Selection();
    selection.Select(Data().ItemList()->ObjectAt(0));
    QTest::qWait(1500);  // no event shows that it waits
    EXPECT_EQ(selection.Count(), 1);
    EXPECT_TRUE(server.Log("/library/sections/1/all").empty());
    selection.Clear();
    EXPECT_TRUE(Eventually([&] { return !server.Log("/library/sections/1/all").empty(); }));
}

TEST_F(SectionPageTest, LeadsToThePhotosOfARowAlsoAfterARestart) {
    Open(3);
    ASSERT_FALSE(Data().IsInBrowseMode());
    Begin();
    Press("Moon");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::PhotoGalleryPage; }));
}

TEST_F(SectionPageTest, PlaysTheSongsOfARow) {
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto song = Await(client->GetContainerAsync("/library/sections/3/all?type=10"))->Children().at(1);
    Await(client->GetAsync("/:/scrobble?identifier=com.tavuapp.plugins.library&key=" + song->Get("ratingKey")));
    Open(2);
    ASSERT_FALSE(Data().IsInBrowseMode());
    Press(song->GetTitle());
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::MusicPlayerPage; }));
}

TEST_F(SectionPageTest, ShowsWhatWasSearchedFor) {
    Browse(0);
    const int films = Count();
    Page()->SelectViewType("Recently added");
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto genre = Await(client->GetContainerAsync("/library/sections/1/genre"))->Children().front();
    const NavigationParamsFilterContext drama{"genre", genre->Get("key"), genre->GetTitle()};
    const auto section = Data().Item();
    Await(NavigateByItemAsync(*Page(), section,
                              TavuItemPageNavigationParams{.item = section, .additionalContext = drama}));
    const auto isFiltered = [&] {
        return Count() > 0 && Count() < films && Data().MediaFilters()->HasEnabledFilters() && Data().IsDataLoaded();
    };
    EXPECT_TRUE(Eventually(isFiltered)) << "the search result overrides the saved view type";
    EXPECT_TRUE(Shows(genre->GetTitle())) << "the filter button says what the page shows";

    server.ClearLog();
    QTest::keyClick(&Window(), Qt::Key_F5);
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/sections/1/all").empty(); }));
    EXPECT_TRUE(server.Log("/library/sections/1/all").front().target.contains("genre="));
    Open(1);
    Open(0);
    EXPECT_EQ(Data().ViewType(), LibraryViewType::RecentlyAdded) << "a filter from the search is not saved";
    EXPECT_FALSE(Data().MediaFilters()->HasEnabledFilters());
}

TEST_F(SectionPageTest, GoesWithoutTheAnswerThatItWaitsFor) {
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto section = Await(client->GetContainerAsync("/library/sections"))->Children().front();
    const auto genre = Await(client->GetContainerAsync("/library/sections/1/genre"))->Children().front();
    const NavigationParamsFilterContext drama{"genre", genre->Get("key"), genre->GetTitle()};
    program->clock.Stop();  // so that no request times out
    for (const char* question : {"/library/sections/1/genre", "/library/sections/1/filters"}) {
        server.Disturb(question, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        server.ClearLog();
        Await(NavigateByItemAsync(*PageNavigation::Current(), section,
                                  TavuItemPageNavigationParams{.item = section, .additionalContext = drama}));
        ASSERT_TRUE(Eventually([&] { return !server.Log(question).empty(); }));
        const std::weak_ptr<const void> data = Data().KeepAlive();
        Page()->GoHome();
        EXPECT_TRUE(Eventually([&] { return data.expired(); })) << question;
    }
}

TEST_F(SectionPageTest, ShowsOnlyTheLastOfManyRequests) {
    Browse(0);
    server.Disturb("/library/sections/**", [](HttpAnswer& answer) { answer.late = std::chrono::milliseconds(20); });
    for (const char* view : {"On deck", "Recently released", "By folder", "Recently viewed", "Recently added"})
        Page()->SelectViewType(view);
    EXPECT_TRUE(Eventually([&] { return Count() > 0 && ItemAt(0) && ItemAt(0)->GetTitle() == "Eleven Lanterns"; }));
    EXPECT_TRUE(server.Log("/library/sections/1/folder").empty());
}

TEST_F(SectionPageTest, SaysWhatFailedAndGoesOnFromThere) {
    Browse(4);
    server.Disturb("/library/sections/5/all", [](HttpAnswer& answer) { answer.status = 500; });
    ASSERT_TRUE(Eventually([&] { return Data().GetRowByLetter("S") > 0; }));
    const int row = Data().GetRowByLetter("S");
    Type("s");
    EXPECT_TRUE(Shows("Error downloading data from server"));
    server.EndDisturbances();
    Press("Retry");
    EXPECT_TRUE(Eventually([&] { return ItemAt(row) != nullptr; }));
}

TEST_F(SectionPageTest, GoesOnWhenItsServerWasAwayForAMoment) {
    Browse(4);
    ASSERT_TRUE(Eventually([&] { return Data().GetRowByLetter("S") > 0; }));
    const int row = Data().GetRowByLetter("S");
    const auto isAway = std::make_shared<std::atomic<bool>>(true);
    server.Disturb("/library/sections/5/all", [isAway](HttpAnswer& answer) { answer.hangsUp = *isAway; });
    server.Disturb("/", [isAway](HttpAnswer&) { *isAway = false; });
    Type("s");
    EXPECT_TRUE(Eventually([&] { return ItemAt(row) != nullptr; }));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Error downloading data from server"); }));
}

TEST_F(SectionPageTest, ShowsTheChosenFormThoughItFailedAtFirst) {
    Browse(0);
    const auto failOnce = [&](const char* form) {
        server.Disturb("/library/sections/1/**", [](HttpAnswer& answer) { answer.status = 500; });
        Page()->SelectViewType(form);
        ASSERT_TRUE(Shows("Error downloading data from server"));
        QTest::keyClick(&Window(), Qt::Key_Escape);
        server.EndDisturbances();
    };
    const auto isFirst = [](const QString& title) {
        return Eventually([&] { return Count() > 0 && ItemAt(0) && ItemAt(0)->GetTitle() == title; });
    };
    const QString before = ItemAt(0)->GetTitle();
    failOnce("Recently added");
    EXPECT_TRUE(isFirst(before));
    Page()->SelectViewType("Recently added");
    EXPECT_TRUE(isFirst("Eleven Lanterns"));

    failOnce("All movies");
    Page()->Open(Data().ItemList()->ObjectAt(0));
    ASSERT_TRUE(Eventually([] { return !Page(); }));
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(isFirst(before));
}

TEST_F(SectionPageTest, OffersToTryAgainWhereThereIsNothingToShow) {
    for (const char* address : {"/library/sections/1/filters", "/hubs/sections/1"})
        server.Disturb(address, [](HttpAnswer& answer) { answer.status = 500; });
    GoTo(0);
    ASSERT_TRUE(Shows("Connection error"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Shows("Can’t load this right now"));
    server.EndDisturbances();
    Press("Retry");
    EXPECT_TRUE(Eventually([&] { return Data().IsDataLoaded(); }));
    EXPECT_FALSE(IsShown("Can’t load this right now"));
}

TEST_F(SectionPageTest, LoadsItsRowsAgainWhenOnlyThoseHaveFailed) {
    server.Disturb("/hubs/sections/1", [](HttpAnswer& answer) { answer.status = 500; });
    GoTo(0);
    ASSERT_TRUE(Shows("Can’t load this right now"));
    server.EndDisturbances();
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(std::chrono::seconds(5));
        return !IsShown("Can’t load this right now");
    }));
}

TEST_F(SectionPageTest, KeepsWhatItShowsWhenItCannotBeRefreshed) {
    Browse(0);
    const int films = Count();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    QTest::keyClick(&Window(), Qt::Key_F5);
    EXPECT_TRUE(Shows("Error downloading data from server"));
    EXPECT_EQ(Count(), films);
    TakePicture(Window(), "section-error");
    server.EndDisturbances();
    EXPECT_TRUE(Eventually([&] { return !IsShown("Error downloading data from server"); })) << "the server is back";
    EXPECT_TRUE(Page());

    Press("Discover");
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    QTest::keyClick(&Window(), Qt::Key_F5);
    EXPECT_TRUE(Shows("Error downloading data from server"));
    server.EndDisturbances();
    server.ClearLog();
    EXPECT_TRUE(Eventually([&] { return !server.Log("/hubs/sections/1").empty(); }))
        << "the hubs are loaded again, too";
}

TEST_F(SectionPageTest, CountsTheEpisodesThatAreLeft) {
    Browse(1);
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    auto& tile = dynamic_cast<DetailedItemDataSourceBase&>(*Data().ItemList()->ObjectAt(0));
    const auto episodes = Await(client->GetContainerAsync(tile.Item()->Address().replace("children", "allLeaves")));
    const auto unseen = std::ranges::find(episodes->Children(), 0, &TavuNet::TavuItem::ViewCount);
    ASSERT_NE(unseen, episodes->Children().end());
    const int left = tile.UnwatchedCount();
    ASSERT_GT(left, 0);

    auto& events = program->process.events;
    emit events.itemWatched(*unseen, 1);
    emit events.itemWatched(*unseen, 2);
    EXPECT_EQ(tile.UnwatchedCount(), left - 1) << "an episode watched twice counts once";
    emit events.itemDeleted(*unseen);
    EXPECT_LT(tile.UnwatchedCount(), left);

    const int shows = Count();
    emit events.itemDeleted(tile.Item());
    EXPECT_EQ(Count(), shows - 1);
}

TEST_F(SectionPageTest, KnowsOnReturnWhatWasWatched) {
    Open(0);
    ASSERT_FALSE(Data().IsInBrowseMode());
    const auto unseen =
        Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?unwatched=1"));
    const auto watchAndComeBack = [&](const std::shared_ptr<TavuNet::TavuItem>& film) {
        Await(NavigateByItemAsync(*Page(), film));
        Await(SetItemWatchedAsync(film, true));
        server.ClearLog();
        PageNavigation::Current()->GoBack();
    };
    watchAndComeBack(unseen->Children()[0]);
    EXPECT_TRUE(Eventually([&] { return !server.Log("/hubs/sections/1").empty(); }))
        << "the hubs suggest what to watch next";

    Press("Browse");
    auto& filters = *Data().MediaFilters();
    filters.ToggleFilter(filters.FindFilter("unwatched").get());
    const int left = int(unseen->Children().size()) - 1;
    ASSERT_TRUE(Eventually([&] { return Count() == left; }));
    watchAndComeBack(unseen->Children()[1]);
    EXPECT_TRUE(Eventually([&] { return Count() == left - 1; }));

    Press("All movies");
    Press("Recently viewed");
    const auto history = "/library/sections/1/recentlyViewed?type=1";
    const auto viewed = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync(history))->Children().size();
    ASSERT_TRUE(Eventually([&] { return Count() == int(viewed); }));
    watchAndComeBack(*std::find_if(unseen->Children().begin() + 3, unseen->Children().end(),
                                   [](const auto& film) { return !film->Has("lastViewedAt"); }));
    EXPECT_TRUE(Eventually([&] { return Count() == int(viewed) + 1; }));
    Press("Recently viewed");
    Press("All movies");
    ASSERT_TRUE(Eventually([&] { return Count() == left - 2; })) << "the filter is still on";

    Await(NavigateByItemAsync(*Page(), unseen->Children()[2]));
    for (const auto& film : unseen->Children()) {
        Await(TavuNet::ItemOperationClient(film).DeleteAsync());
        emit program->process.events.itemDeleted(film);
    }
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Shows("Nothing matches the filters")) << "the section still has items without the filter";
}

TEST_F(SectionPageTest, PlaysNoPartOfALongListWhoseRestCannotBeLoaded) {
    Browse(4);
    auto& playQueue = *Data().property("playQueue").value<PlayQueueableDataSource*>();
    server.Disturb("/library/sections/5/all", [](HttpAnswer& answer) { answer.status = 500; });
    server.ClearLog();
    playQueue.Selection().SelectRows(*Data().ItemList(), 0, Count() - 1);
    EXPECT_FALSE(playQueue.Selection().IsEmpty());
    playQueue.PlaySelectedItems();
    EXPECT_TRUE(Eventually([&] { return playQueue.Selection().IsEmpty(); }));
    EXPECT_TRUE(Shows("Error downloading data from server")) << "the user learns why nothing plays";
    EXPECT_TRUE(server.Log("POST /playQueues").empty());
}

TEST_F(SectionPageTest, SelectsWhatALongListGetsMeanwhile) {
    Browse(4);
    const int count = Count();
    const auto all = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/5/all"));
    const QByteArray last = "ratingKey=\"" + all->Children().back()->Get("ratingKey").toUtf8() + '"';
    bool hasGrown = false;
    server.Disturb("/library/sections/5/all", [=, &hasGrown](HttpAnswer& answer) {
        const auto number = [](int value) { return "totalSize=\"" + QByteArray::number(value) + '"'; };
        if (hasGrown) answer.body.replace("</MediaContainer>", "<Photo title='New'/></MediaContainer>");
        hasGrown = hasGrown || answer.body.contains(last);
        if (hasGrown) answer.body.replace(number(count), number(count + 1));
    });
    auto& selection = Data().property("playQueue").value<PlayQueueableDataSource*>()->Selection();
    selection.SelectRows(*Data().ItemList(), 0, count - 1);
    Await(selection.WaitUntilCompleteAsync());
    EXPECT_EQ(selection.Count(), count + 1);
}

TEST_F(SectionPageTest, ScrollsUnderABarWithThePointer) {
    Browse(4);
    ASSERT_TRUE(Shows("Above the Tree Line 1"));
    const QPointer tile = Find("Above the Tree Line 1");
    const QQuickItem* scroller = tile;
    while (!scroller->inherits("QQuickFlickable")) scroller = scroller->parentItem();
    ASSERT_TRUE(Eventually([&] { return scroller->property("contentHeight").toDouble() > scroller->height() + 500; }));
    for (const char* place : {"Browse", "Archive"}) {
        const double before = tile->mapToScene({}).y();
        const QPointF pointer = Find(place)->mapToScene({10, 10});
        QWheelEvent wheel(pointer, Window().mapToGlobal(pointer), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&Window(), &wheel);
        EXPECT_TRUE(Eventually([&] { return tile->mapToScene({}).y() < before; })) << place;
    }
}

TEST_F(SectionPageTest, IsPassedOverOnTheWayBackOnlyWhenItIsEmpty) {
    const auto comesBack = [&] {
        GoTo(1);
        EXPECT_TRUE(Eventually([&] { return Page() && Data().LibraryType() == TavuNet::TavuItemType::ShowSection; }));
        Page()->GoBack();
        QCoreApplication::processEvents();
        Async::Home::Settle();
        return Page() && Data().LibraryType() == TavuNet::TavuItemType::MovieSection;
    };
    server.On("/hubs/sections/1", HttpAnswer::Xml("<MediaContainer/>"));
    Open(0);
    ASSERT_TRUE(Shows("Nothing here yet"));
    EXPECT_TRUE(comesBack()) << "the server recommends nothing, but has films";

    server.On("/library/sections/1/all", HttpAnswer::Xml("<MediaContainer totalSize='0'/>"));
    Data().SetActivePivot(LibraryPivot::Browse);
    ASSERT_TRUE(Eventually([&] { return Data().IsLibraryEmpty(); }));
    EXPECT_FALSE(comesBack());
}

TEST_F(SectionPageTest, IsMarkedInTheMenu) {
    const auto isMarked = [&](const char* title) {
        return Eventually([&] {
            const auto* shell = dynamic_cast<TavuShell*>(Interface().RootFrame().CurrentPage());
            const auto* entry = shell->DataSource().Menu().SelectedLibrarySection();
            return entry && entry->Title() == title;
        });
    };
    Browse(1);
    EXPECT_TRUE(isMarked("Shows")) << "even if the menu loads its sections later";
    Page()->Open(Data().ItemList()->ObjectAt(0));
    ASSERT_TRUE(Eventually([&] { return !Page(); }));
    EXPECT_TRUE(isMarked("Shows"));
    Begin();
    ASSERT_FALSE(Page());
    EXPECT_TRUE(isMarked("Shows")) << "the page below the restored one belongs to this section";
}

class OldSectionPageTest : public SectionPageTest {
protected:
    OldSectionPageTest() : SectionPageTest({.name = "Cellar", .version = "0.9.12.2"}) {}
};

TEST_F(OldSectionPageTest, HasOneSide) {
    Open(0);
    EXPECT_TRUE(Eventually([&] { return Count() > 0; }));
    EXPECT_FALSE(IsShown("Discover"));
    EXPECT_FALSE(server.Log("/library/sections/1/all").back().target.contains("excludeFields"));
}

TEST_F(SectionPageTest, LoadsAgainOverTheOnlyWayThatIsLeft) {
    const StandIn::MediaServer cabin({.address = "127.0.0.3"}, {.name = "Cabin"});
    const auto ofFriends = std::make_shared<TavuNet::TavuServer>(cabin.Identifier());
    ofFriends->AddOrReplaceConnection(std::make_shared<TavuNet::TavuConnection>(cabin.Url()));
    Manager().AddServer(ofFriends);
    Await(ofFriends->ActiveConnection()->TestConnectionAsync(TavuNet::TestForce::Always, {}));
    for (const std::shared_ptr<TavuNet::TavuServer>& device : {Manager().PrimaryServer(), ofFriends}) {
        const auto sections =
            Await(TavuNet::TavuClient::FromServer(device->id)->GetContainerAsync("/library/sections"));
        Await(NavigateByItemAsync(*PageNavigation::Current(), sections->Children().front()));
        ASSERT_TRUE(Eventually([&] { return Page() && Data().IsDataLoaded(); }));
        const auto secure = device->ActiveConnection();
        const auto other = std::make_shared<TavuNet::TavuConnection>(QUrl(plain.Url()));
        Manager().AddConnection(other, device);
        other->SetConnectionState(TavuNet::ConnectionState::Available);
        ASSERT_EQ(device->ActiveConnection(), secure);
        server.ClearLog();
        secure->SetConnectionState(TavuNet::ConnectionState::Unavailable);
        device->ChooseActiveConnectionNoTest(TavuNet::TavuDevice::KeepCurrent::No);
        EXPECT_TRUE(Eventually([&] { return !server.Log("/library/sections/1/**").empty(); }))
            << device->name.toStdString();
    }
}

TEST_F(SectionPageTest, LooksLikeWhatIsInIt) {
    const char* names[] = {"section-films", "section-shows", "section-music", "section-photos"};
    for (std::size_t section = 0; section < 4; ++section) {
        Browse(section);
        TakeFinishedPicture(names[section]);
    }
    Window().resize(420, 800);
    TakeFinishedPicture("section-narrow");
}
