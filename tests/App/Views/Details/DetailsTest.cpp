#include <App/Controls/Tiles/Tile.h>
#include <App/Model/Items/Streams.h>
#include <App/Pages/Commands/DeleteMedia.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Views/Details/Music/AlbumPage.h>
#include <App/Views/Details/Music/ArtistPage.h>
#include <App/Views/Details/Videos/EpisodePage.h>
#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Details/Videos/SeasonPage.h>
#include <App/Views/Details/Videos/ShowPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <StandIn/MediaServer.h>
#include <Support/Containers.h>

#include <QScopeGuard>

using namespace Tavu;
using Item = std::shared_ptr<TavuNet::TavuItem>;

/// Opens the pages of films, shows and albums in the whole application, connected to a stand-in server.
class DetailsTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("Continue watching"));
    }

    /// The item with this title in the list at `address`.
    Item Find(const QString& address, const QString& title) {
        const auto container = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync(address));
        for (const auto& item : container->Children())
            if (item->GetTitle() == title) return item;
        ADD_FAILURE() << title.toStdString();
        return nullptr;
    }
    template <class Page>
    Page& Open(const Item& item) {
        static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), item));
        EXPECT_TRUE(Eventually([] { return dynamic_cast<Page*>(PageNavigation::Current()) != nullptr; }));
        auto& page = dynamic_cast<Page&>(*PageNavigation::Current());
        EXPECT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
        return page;
    }
    static Command& Button(const PageBase& page, const QString& name) {
        using enum PageCommands::Place;
        for (const auto place : {Bar, NarrowBar, More})
            for (const auto& command : page.Chrome().Commands()->In(place))
                if (command->Name() == name) return *command;
        throw std::out_of_range(name.toStdString());
    }

    StandIn::MediaServer server;
};

TEST_F(DetailsTest, ChoosesTheLanguageOfAFilm) {
    auto& data = Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern")).DataSource();
    ASSERT_EQ(data.Audio()->Streams()->Count(), 2);
    const QString english = data.Audio()->Description();
    EXPECT_EQ(data.Subtitles()->Streams()->Count(), 3) << "two languages, and the entry for no subtitles";

    server.ClearLog();
    data.Audio()->Select(1);
    EXPECT_TRUE(Eventually([&] { return server.Log("POST /library/parts/*").size() == 1; }));
    EXPECT_TRUE(server.Log("POST /library/parts/*")[0].target.contains("allParts=1"));
    EXPECT_TRUE(data.Audio()->Description().startsWith("Norsk"));

    server.Disturb("POST /library/parts/*", [](HttpAnswer& answer) { answer.status = 500; });
    data.Audio()->Select(0);
    EXPECT_TRUE(Shows("Error Selecting Audio Stream"));
    EXPECT_TRUE(data.Audio()->Description().startsWith("Norsk")) << english.toStdString();
}

TEST_F(DetailsTest, SaysWhatIsChosenForAFilmWhoseVersionsDiffer) {
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) {
        const QByteArray language = "language=\"Norsk\"";
        for (int i = 0; i < 2; ++i)  // an audio stream and the subtitles of the second version
            if (const auto place = answer.body.lastIndexOf(language); place >= 0)
                answer.body.replace(place, language.size(), "language=\"Suomi\"");
    });
    const auto& data = Open<MoviePage>(Find("/library/sections/1/all", "Eleven Lanterns")).DataSource();
    for (const auto type : {TavuNet::TavuStreamType::Audio, TavuNet::TavuStreamType::Subtitle})
        ASSERT_FALSE(AreStreamsEquivalent(*data.Item(), type));
    EXPECT_TRUE(data.Audio()->CanSelect());
    EXPECT_TRUE(data.Audio()->Description().startsWith("English"));
    EXPECT_TRUE(data.Subtitles()->CanSelect());
    EXPECT_EQ(data.Subtitles()->Description(), "None");
}

TEST_F(DetailsTest, ShowsAHomeVideoAsWideAsItWasFilmed) {
    const std::pair<const char*, bool> cases[] = {
        {"<Video type='movie' ratingKey='1'/>", true},
        {"<Video type='movie' ratingKey='1' guid='com.tavuapp.agents.none://1'/>", false},
        {"<Video type='movie' ratingKey='localVideo/%2Fhome%2Fjane%2Fharbour.mp4'/>", false},
        {"<Video type='clip' ratingKey='1'/>", false},
    };
    for (const auto& [element, isFilm] : cases) {
        const auto page = Async::Make<MoviePageDataSource>();
        page->OnPageLoading(ReadItem(element, {}, Attic().Client()));
        EXPECT_EQ(page->IsFilm(), isFilm) << element;
    }
}

TEST_F(DetailsTest, ShowsExtrasOfAKindThatIsNewerThanTavu) {
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) {
        answer.body.replace("extraType=\"5\"", "extraType=\"99\"")
            .replace(" rating=\"", " rating=\"3000000000\" old=\"");
    });
    Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern"));
    EXPECT_TRUE(Shows("Building the lamp"));
    EXPECT_TRUE(Shows("Interview"));
    EXPECT_FALSE(IsShown("Behind the scenes"));
    EXPECT_TRUE(Shows("100%"));
}

TEST_F(DetailsTest, PlaysAnExtraThoughTheServerMakesNoQueues) {
    const StandIn::MediaServer old({.address = "127.0.0.4"}, {.version = "0.9.8.1"});
    Await(OpenServerAsync(old.Url().toString(), {}));
    const auto& data = Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern")).DataSource();
    ASSERT_TRUE(Eventually([&] { return data.ExtraList()->Count() > 1; }));
    const Item extra = dynamic_cast<ExtraDataSource&>(*data.ExtraList()->ObjectAt(1)).Item();
    const auto queue = Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync(
        {.container = data.ExtrasContainer(), .selectedItem = extra}));
    EXPECT_TRUE(queue->IsLocal());
    EXPECT_EQ(queue->SelectedItem()->Address(), extra->Address());
}

TEST_F(DetailsTest, PlaysAFilmWhoseExtrasFail) {
    auto& page = Open<MoviePage>(Find("/library/sections/1/all", "Above the Tree Line"));
    EXPECT_TRUE(Shows("WC")) << "the initials of Wren Castellane, who has no picture";
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.status = 500; });
    page.DataSource().LoadExtras();
    EXPECT_TRUE(Shows("Couldn’t load cast, extras and reviews."));
    EXPECT_TRUE(Button(page, "play").IsEnabled());
    server.EndDisturbances();
    Press("Retry");
    EXPECT_TRUE(Eventually([&] { return !page.DataSource().HaveExtrasFailed(); }));
}

TEST_F(DetailsTest, ShowsAFilmWhoseFileIsMissing) {
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) {
        answer.body.replace("accessible=\"1\"", "accessible=\"0\"").replace("exists=\"1\"", "exists=\"0\"");
    });
    Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern"));
    EXPECT_TRUE(Shows("Unavailable"));
    EXPECT_TRUE(Shows("Building the lamp")) << "the extras are shown all the same";
}

TEST_F(DetailsTest, CountsWhatIsLeftOfAShow) {
    auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    const auto season = show.DataSource().Items()[1];
    const int all = show.DataSource().Item()->Get<int>("viewedLeafCount");
    ASSERT_EQ(season->UnwatchedCount(), 5);

    const auto& other = Open<EpisodePage>(Find(season->Item()->Address(), "The Lower Road"));
    auto& page = Open<SeasonPage>(season->Item());
    server.ClearLog();
    emit Button(page, "markAsWatched").triggered({});
    EXPECT_TRUE(Eventually([&] { return season->UnwatchedCount() == 0; }));
    EXPECT_EQ(server.Log("/:/scrobble").size(), 5) << "one request for each unwatched episode";
    EXPECT_EQ(show.DataSource().Item()->Get<int>("viewedLeafCount"), all + 5);
    EXPECT_TRUE(Eventually([&] { return Button(page, "markAsWatched").IsHidden(); }));
    EXPECT_GT(other.DataSource().Item()->ViewCount(), 0) << "the episode's page, lower in the history, is updated, too";

    const Item episode = dynamic_cast<ChildDataSource&>(*page.DataSource().ItemList()->ObjectAt(0)).Item();
    emit program->process.events.itemWatched(episode, episode->ViewCount() + 1);
    EXPECT_EQ(season->UnwatchedCount(), 0) << "watching an episode again changes nothing";
    emit program->process.events.itemWatched(episode, 0);
    EXPECT_EQ(season->UnwatchedCount(), 1);
    emit program->process.events.itemWatched(episode, 0);
    EXPECT_EQ(season->UnwatchedCount(), 1);
}

TEST_F(DetailsTest, LeavesASeasonWithoutEpisodes) {
    auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    auto& season = Open<SeasonPage>(show.DataSource().Items()[0]->Item());
    const auto episodes = season.DataSource().Container()->Children();
    for (std::size_t i = 1; i < episodes.size(); ++i) Await(TavuNet::ItemOperationClient(episodes[i]).DeleteAsync());
    Await(season.RefreshAsync());
    ASSERT_EQ(season.DataSource().Items().Count(), 1);

    emit Button(Open<EpisodePage>(episodes[0]), "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    Press("Delete");
    EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == &show; }));
}

TEST_F(DetailsTest, ComesBackToAnArtistWithoutAlbums) {
    const Item artist = Find("/library/sections/3/all", "Halden");
    server.Disturb(artist->Address().toUtf8(), [](HttpAnswer& answer) {
        answer.body = answer.body.left(answer.body.indexOf("<Directory")) + "</MediaContainer>";
    });
    const auto& page = Open<ArtistPage>(artist);
    ASSERT_EQ(page.DataSource().Items().Count(), 0);
    Open<MoviePage>(Find("/library/sections/1/all", "Dust Choir")).GoBack();
    Async::Home::Settle();
    EXPECT_EQ(PageNavigation::Current(), &page);
}

TEST_F(DetailsTest, LeadsNowhereBackToADeletedFilm) {
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    Open<MoviePage>(film);
    auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    emit Button(Open<MoviePage>(film), "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    Press("Delete");
    EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == &show; }));
    EXPECT_EQ(show.Frame()->PageNames(), QStringList({"MainPage", "ShowPage"}));
    EXPECT_FALSE(show.Frame()->CanGoForward());
}

TEST_F(DetailsTest, LetsARestrictedUserNeitherDeleteNorPost) {
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    EXPECT_FALSE(Button(Open<MoviePage>(film), "delete").IsHidden());
    PageNavigation::Current()->GoBack();
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3, .isRestricted = true}, TavuNet::AccountChange::Updated);
    auto& page = Open<MoviePage>(film);
    EXPECT_TRUE(Button(page, "delete").IsHidden());
    Await(DeleteMediaAsync(page, film));  // as the key does; ends without a question
    Press("More");
    Press("Share");
    EXPECT_TRUE(Shows("Send by email"));
    EXPECT_FALSE(IsShown("Social network"));
}

TEST_F(DetailsTest, TheKeyDeletesNoMoreThanTheButton) {
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    server.Disturb("/", [](HttpAnswer& answer) { answer.body.replace("allowMediaDeletion", "isSomethingElse"); });
    ASSERT_TRUE(Await(Manager().PrimaryServer()->IsReachableAsync({})));
    auto& page = Open<MoviePage>(film);
    EXPECT_FALSE(Button(page, "delete").IsHidden());
    EXPECT_FALSE(Button(page, "delete").IsEnabled());
    EXPECT_TRUE(DeleteMediaAsync(page, film).IsDone()) << "the key must not ask either";
}

TEST_F(DetailsTest, OffersADeletedFilmOnNoOtherPage) {
    const auto& page = Open<MoviePage>(Find("/library/sections/1/all", "After the Salt"));
    const auto offers = [&](const char* title) {
        const auto lists = page.DataSource().ItemLists();
        return std::ranges::any_of(lists, [&](const ListModel* list) {
            for (int row = 0; row < list->Count(); ++row)
                if (dynamic_cast<ITavuItemDataSource&>(*list->ObjectAt(row)).Item()->GetTitle() == title) return true;
            return false;
        });
    };
    ASSERT_TRUE(Eventually([&] { return offers("Brasswing"); })) << "a related film by the same director";
    const auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    emit Button(Open<MoviePage>(Find("/library/sections/1/all", "Brasswing")), "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    server.Disturb("GET /library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Delete");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() == &show; }));
    EXPECT_FALSE(offers("Brasswing")) << "removed without waiting for the server";
    EXPECT_TRUE(offers("Amber Hour"));
    server.Release();
}

TEST_F(DetailsTest, TakesFromTheListsWhatSomebodyElseHasDeleted) {
    const std::pair<const char*, const char*> sections[] = {{"Movies", "1"}, {"Shows", "2"}, {"Music", "3"}};
    for (const auto& [name, key] : sections) {
        Press(name);
        Press("Browse");
        const auto list = Await(
            TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync(QString("/library/sections/%1/all").arg(key)));
        const Item item = list->Children().front();
        const QString title = item->GetTitle();
        ASSERT_TRUE(Shows(title)) << title.toStdString();
        Await(TavuNet::ItemOperationClient(item).DeleteAsync());
        static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), item));
        EXPECT_TRUE(Shows(QString("%1 is no longer available").arg(title)));
        EXPECT_TRUE(Eventually([&] { return !IsShown(title); })) << title.toStdString();
    }
}

TEST_F(DetailsTest, LeavesWhatSomebodyElseHasDeletedWithTheNextOrder) {
    Press("Movies");
    ASSERT_TRUE(Shows("Dust Choir"));
    const auto* list = PageNavigation::Current();
    const std::pair<QString, const char*> orders[] = {{"markAsWatched", "Dust Choir"},
                                                      {"play", "Eleven Lanterns"},
                                                      {"rate", "Brasswing"},
                                                      {"trailer", "The Salt Lantern"},
                                                      {"language", "Overwinter"}};
    for (const auto& [order, title] : orders) {
        const Item film = Find("/library/sections/1/all", title);
        auto& page = Open<MoviePage>(film);
        Await(TavuNet::ItemOperationClient(film).DeleteAsync());
        if (order == "language") page.DataSource().Audio()->Select(1);
        else emit Button(page, order).triggered({});
        if (order == "rate") Press("Clear rating");
        EXPECT_TRUE(Shows(QString("%1 is no longer available").arg(title))) << order.toStdString();
        EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == list; })) << order.toStdString();
        EXPECT_FALSE(IsShown(title)) << order.toStdString();
        EXPECT_EQ(Dialogs::Current()->Shown(), nullptr) << order.toStdString();
    }
}

TEST_F(DetailsTest, LeavesAnAlbumThatSomebodyElseHasDeletedInsteadOfPlayingIt) {
    const auto* home = PageNavigation::Current();
    for (const auto& [order, title] : {std::pair("Play All", "Salt Hymns"), {"Shuffle", "Night Bus"}}) {
        const Item album = Find("/library/sections/3/all?type=9", title);
        Open<AlbumPage>(album);
        Await(TavuNet::ItemOperationClient(album).DeleteAsync());
        Press(order);
        EXPECT_TRUE(Shows(QString("%1 is no longer available").arg(title))) << order;
        EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == home; })) << order;
        EXPECT_EQ(Dialogs::Current()->Shown(), nullptr) << order;
    }
}

TEST_F(DetailsTest, PlaysNothingThatSomebodyElseHasDeleted) {
    Press("Movies");
    Press("Browse");
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    ASSERT_TRUE(Shows("Dust Choir"));
    Await(TavuNet::ItemOperationClient(film).DeleteAsync());
    static_cast<void>(PlayOnDeckVideoAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()), film, "test"));
    EXPECT_TRUE(Shows("Dust Choir is no longer available"));
    Press("OK");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Dust Choir"); }));
}

TEST_F(DetailsTest, TellsOfADeletionToWhoeverHasGoneOn) {
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    auto& page = Open<MoviePage>(film);
    server.Disturb("DELETE /library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    emit Button(page, "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    Press("Delete");
    ASSERT_TRUE(Eventually([&] { return !server.Log("DELETE /library/metadata/*").empty(); }));
    page.GoBack();
    Press("Movies");  // so that the film's page is no longer in the history
    ASSERT_TRUE(Shows("Dust Choir"));
    server.Release();
    EXPECT_TRUE(Eventually([&] { return !IsShown("Dust Choir"); }));
}

TEST_F(DetailsTest, LeavesAlsoTheEpisodesOfADeletedShow) {
    const auto* home = PageNavigation::Current();
    const Item show = Find("/library/sections/2/all", "The Varne Inquiry");
    const auto seasons = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync(show->Address()));
    Open<EpisodePage>(Find(seasons->Children()[1]->Address(), "The Lower Road"));
    auto& page = Open<ShowPage>(show);
    Await(TavuNet::ItemOperationClient(show).DeleteAsync());  // the page doesn't know of this
    emit Button(page, "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    const auto isFocused = [&](const char* text) { return Window().activeFocusItem()->property("text") == text; };
    ASSERT_TRUE(Eventually([&] { return isFocused("Cancel"); }));  // the page has a "Delete", too
    QTest::keyClick(&Window(), Qt::Key_Backtab);
    ASSERT_TRUE(isFocused("Delete")) << Window().activeFocusItem()->property("text").toString().toStdString();
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == home; }));
}

TEST_F(DetailsTest, TellsTheListsBehindThemAfterARestart) {
    Press("Movies");
    ASSERT_TRUE(Shows("Dust Choir"));
    Open<MoviePage>(Find("/library/sections/1/all", "Dust Choir"));
    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    emit Button(dynamic_cast<MoviePage&>(*PageNavigation::Current()), "delete").triggered({});
    ASSERT_TRUE(Shows("Delete Media"));
    Press("Delete");
    EXPECT_TRUE(Shows("Eleven Lanterns"));
    EXPECT_FALSE(IsShown("Dust Choir"));
}

TEST_F(DetailsTest, ObeysItsKeys) {
    const auto& page = Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern"));
    server.ClearLog();
    QTest::keyClick(&Window(), Qt::Key_W, Qt::ControlModifier);
    EXPECT_TRUE(Eventually([&] { return server.Log("/:/scrobble").size() == 1; }));
    QTest::keyClick(&Window(), Qt::Key_Delete);
    EXPECT_TRUE(Shows("Are you sure you want to delete The Salt Lantern from your library?"));
    QTest::keyClick(&Window(), Qt::Key_W, Qt::ControlModifier);
    Press("Cancel");
    EXPECT_TRUE(Eventually([&] { return !page.IsPopupOpen(); }));
    QTest::keyClick(&Window(), Qt::Key_T, Qt::ControlModifier);
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); })) << "the trailer";
    EXPECT_EQ(server.Log("/:/scrobble").size(), 1) << "shortcuts are off while a dialog is open";
}

TEST_F(DetailsTest, KnowsAfterARestartHowFarTheFilmWasWatched) {
    const Item film = Find("/library/sections/1/all", "The Salt Lantern");
    const auto& before = Open<MoviePage>(film).DataSource();
    ASSERT_TRUE(Eventually([&] { return before.IsDataLoaded(); }));
    Await(TavuNet::TavuClient::FromPrimaryServer()->GetAsync("/:/timeline?state=stopped&time=600000&ratingKey=" +
                                                             film->Get("ratingKey")));
    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    const auto& page = dynamic_cast<MoviePage&>(*PageNavigation::Current()).DataSource();
    EXPECT_TRUE(Eventually([&] { return page.Item()->ViewOffset() == std::chrono::minutes(10); }));
}

TEST_F(DetailsTest, IsCompleteAfterARestart) {
    Open<MoviePage>(Find("/library/sections/1/all", "Eleven Lanterns"));
    EXPECT_TRUE(Shows("Cast"));
    Start();
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.status = 500; });
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_TRUE(Shows("Cast"));
    const auto& page = dynamic_cast<MoviePage&>(*PageNavigation::Current());
    EXPECT_FALSE(Button(page, "versions").IsHidden()) << "the film has two versions";
}

TEST_F(DetailsTest, HasTheWholeStory) {
    Window().resize(360, 800);
    const Item show = Find("/library/sections/2/all", "The Varne Inquiry");
    Open<ShowPage>(show);
    ASSERT_TRUE(Shows("Read more"));
    const QQuickItem* story = WindowTest::Find(show->Get("summary"));
    EXPECT_TRUE(story->property("truncated").toBool());
    Press("Read more");
    EXPECT_TRUE(Shows("Read less"));
    EXPECT_FALSE(story->property("truncated").toBool());
    TakePicture(Window(), "details-whole-story");
}

TEST_F(DetailsTest, BeginsWithTheWholeTitleInEveryWindow) {
    const Item film = Find("/library/sections/1/all", "Eleven Lanterns");
    const Item episode = Find("/library/sections/2/all?type=4", "The Other Platform");
    const auto isInSight = [&](const QString& title) {
        const auto texts = FindItems<QQuickItem>(*Window().contentItem());
        const auto large = std::ranges::find_if(texts, [&](const QQuickItem* text) {
            return text->property("text") == title && text->property("font").value<QFont>().pixelSize() >= 30;
        });
        return large != texts.end() && !(*large)->property("truncated").toBool() && (*large)->mapToScene({}).y() > 96;
    };
    QTest::keyClick(&Window(), Qt::Key_Down);  // with a keyboard in use, a page scrolls to its first control
    for (const QSize size : {QSize(360, 640), QSize(640, 480), QSize(1440, 900)}) {
        Window().resize(size);
        ASSERT_TRUE(Eventually([&] { return Window().contentItem()->size() == size; }));
        Open<MoviePage>(film);
        ASSERT_TRUE(Shows("Cast"));
        TakeFinishedPicture("details-film-" + QString::number(size.width()));
        EXPECT_TRUE(isInSight("Eleven Lanterns")) << size.width();
        Open<EpisodePage>(episode);
        EXPECT_TRUE(Eventually([&] { return isInSight("The Other Platform"); })) << size.width();
        TakePicture(Window(), "details-episode-" + QString::number(size.width()));
    }
}

TEST_F(DetailsTest, TurnsToTheNeighbours) {
    auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    auto& season = Open<SeasonPage>(show.DataSource().Items()[3]->Item());
    emit Button(season, "goToNext").triggered({});
    EXPECT_TRUE(Shows("Season 1")) << "after the last season comes the first";
}

TEST_F(DetailsTest, ListsTheSongsByDisc) {
    auto& page = Open<AlbumPage>(Find("/library/sections/3/all?type=9", "Low Tide Letters"));
    EXPECT_TRUE(Shows("Disc 2"));
    EXPECT_TRUE(Shows("Harbour Bells"));
    EXPECT_EQ(page.DataSource().Artist(), "Ines Varga");
    EXPECT_EQ(page.DataSource().Title(), "Ines Varga - Low Tide Letters") << "the title for sharing";
    Press("Music video");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); }));

    server.Disturb("/library/metadata/*/children",
                   [](HttpAnswer& answer) { answer.body.replace("parentIndex=\"1\"", ""); });
    Open<AlbumPage>(Find("/library/sections/3/all?type=9", "Low Tide Letters"));
    EXPECT_TRUE(Shows("Disc 2"));
    EXPECT_TRUE(IsShown("Disc 1")) << "songs without a disc number are not on disc 0";
}

TEST_F(DetailsTest, HasOneListOfSongsForAllDiscs) {
    auto& page = Open<AlbumPage>(Find("/library/sections/3/all?type=9", "Low Tide Letters"));
    const auto click = [&](const char* song, Qt::KeyboardModifier modifier) {
        ASSERT_TRUE(Shows(song)) << song;
        Window().grabWindow();
        const auto* title = WindowTest::Find(song);
        QTest::mouseClick(&Window(), Qt::LeftButton, modifier, title->mapToScene({5, 5}).toPoint());
    };
    const auto selected = [&] {
        QStringList titles;
        for (const auto& song : page.DataSource().PlayQueue()->Selection())
            titles << dynamic_cast<ITavuItemDataSource&>(*song).Item()->GetTitle();
        titles.sort();
        return titles;
    };
    Window().resize(1000, 1200);
    const QStringList acrossDiscs{"Low Water", "Names for Fog", "The Pilot’s Daughter"};
    click("The Pilot’s Daughter", Qt::ControlModifier);
    click("Names for Fog", Qt::ShiftModifier);
    EXPECT_EQ(selected(), acrossDiscs);
    page.DataSource().PlayQueue()->Selection().Clear();
    click("Names for Fog", Qt::ControlModifier);
    click("The Pilot’s Daughter", Qt::ShiftModifier);
    EXPECT_EQ(selected(), acrossDiscs) << "upwards";

    const auto focused = [&] { return Window().activeFocusItem()->property("title").toString(); };
    QTest::keyClick(&Window(), Qt::Key_End);
    EXPECT_EQ(focused(), "Every Lamp but One");
    QTest::keyClick(&Window(), Qt::Key_Home);
    EXPECT_EQ(focused(), "Harbour Bells");
}

TEST_F(DetailsTest, GoesToTheSongThatTheUserHasSearchedFor) {
    const Item album = Find("/library/sections/3/all?type=9", "Low Tide Letters");
    const Item song = Find(album->Address(), "Names for Fog");
    const TavuItemPageNavigationParams parameter{.item = album, .origin = "search", .additionalContext = song};
    static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), album, parameter));
    EXPECT_TRUE(Shows("Mira Holt")) << "not the artist of the album";
    EXPECT_TRUE(Eventually([&] {
        const auto* tile = qobject_cast<Tile*>(Window().activeFocusItem());
        return tile && tile->property("title") == "Names for Fog" && tile->property("marked").toBool();
    }));
    TakeFinishedPicture("album-song");

    PageNavigation::Current()->GoBack();
    Window().resize(1440, 400);
    server.Disturb("/library/metadata/*/children", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), album, parameter));
    const auto page = [] { return dynamic_cast<AlbumPage*>(PageNavigation::Current()); };
    ASSERT_TRUE(Eventually([&] {
        return page() && QByteArray(Window().activeFocusItem()->metaObject()->className()).startsWith("ItemHead");
    })) << "the page has taken the keyboard";
    PageChrome& chrome = page()->Chrome();
    emit chrome.searchBoxRequested();
    ASSERT_TRUE(Eventually([&] { return Window().activeFocusItem()->inherits("QQuickTextInput"); }));
    Type("fog");
    server.Release();
    EXPECT_TRUE(Eventually([&] {
        const auto* title = WindowTest::Find("Names for Fog");
        return title && title->mapToScene({0, title->height()}).y() < Window().height();
    })) << "it is in sight";
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "fog") << "the focus stays in the search box";
}

TEST_F(DetailsTest, ShowsWhatIsKnownAtOnce) {
    const Item film = Find("/library/sections/1/all", "Dust Choir");
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), film));
    EXPECT_TRUE(Shows(film->Get("summary"))) << "the summary comes from the tile";
    server.Release();
}

TEST_F(DetailsTest, KeepsTheKeyboardWhereItsButtonWas) {
    Open<MoviePage>(Find("/library/sections/1/all", "Dust Choir"));
    const auto has = [&](const QString& name) {
        return Eventually(
            [&] { return Window().activeFocusItem() && Window().activeFocusItem()->objectName() == name; });
    };
    EXPECT_TRUE(has("play"));
    QTest::keyClick(&Window(), Qt::Key_Right);
    for (const char* name : {"markAsWatched", "markAsUnwatched", "markAsWatched"}) {
        EXPECT_TRUE(has(name)) << name;
        QTest::keyClick(&Window(), Qt::Key_Return);
    }
}

TEST_F(DetailsTest, LeadsToTheLanguagesWithoutAMouse) {
    auto& data = Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern")).DataSource();
    ASSERT_TRUE(Shows("Cast"));
    const auto isAt = [&](const char* property, const QString& value) {
        return Eventually([&] {
            const QQuickItem* focused = Window().activeFocusItem();
            return focused && focused->property(property) == value;
        });
    };
    ASSERT_TRUE(isAt("objectName", "play"));
    QTest::keyClick(&Window(), Qt::Key_Down);
    ASSERT_TRUE(isAt("text", data.Audio()->Description()));
    QTest::keyClick(&Window(), Qt::Key_Right);
    ASSERT_TRUE(isAt("text", data.Subtitles()->Description()));
    QTest::keyClick(&Window(), Qt::Key_Down);
    ASSERT_TRUE(isAt("title", "Asha Verhoeven")) << "the first member of the cast, below the choices";
    QTest::keyClick(&Window(), Qt::Key_Up);
    ASSERT_TRUE(isAt("text", data.Subtitles()->Description())) << "Up returns to the same choice";
    QTest::keyClick(&Window(), Qt::Key_Left);
    ASSERT_TRUE(isAt("text", data.Audio()->Description()));
    QTest::keyClick(&Window(), Qt::Key_Up);
    EXPECT_TRUE(isAt("objectName", "play"));
    for (const auto key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Up}) QTest::keyClick(&Window(), key);
    EXPECT_TRUE(isAt("objectName", "play")) << "and not the command above the subtitles, which marks the film as seen";
}

TEST_F(DetailsTest, ComesBackToTheButtonThatLedAway) {
    Window().resize(360, 640);
    const auto& data = Open<MoviePage>(Find("/library/sections/1/all", "Dust Choir")).DataSource();
    ASSERT_TRUE(Shows(data.Audio()->Description()));
    QTest::keyClick(&Window(), Qt::Key_Down);
    Press("Play");
    ASSERT_TRUE(Shows("Pause"));
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows(data.Audio()->Description()));
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->objectName() == "play"; }));
}

TEST_F(DetailsTest, LeadsFromThePathToTheFirstControl) {
    Window().resize(360, 640);
    const auto& data = Open<EpisodePage>(Find("/library/sections/2/all?type=4", "The Other Platform")).DataSource();
    ASSERT_TRUE(Shows(data.Audio()->Description()));
    QTest::keyClick(&Window(), Qt::Key_Up);
    ASSERT_TRUE(Window().activeFocusItem()->activeFocusOnTab()) << "the focus is on the breadcrumbs";
    QTest::keyClick(&Window(), Qt::Key_Left);
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "Shows");
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->mapToScene({}).x() > 0; })) << "scrolled into view";
    QTest::keyClick(&Window(), Qt::Key_Down);
    EXPECT_EQ(Window().activeFocusItem()->property("text"), data.Audio()->Description());
}

TEST_F(DetailsTest, MarksASeasonOnceForTwoPresses) {
    auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    auto& page = Open<SeasonPage>(show.DataSource().Items()[1]->Item());
    server.ClearLog();
    emit Button(page, "markAsWatched").triggered({});
    emit Button(page, "markAsWatched").triggered({});
    EXPECT_TRUE(Eventually([&] { return Button(page, "markAsWatched").IsHidden(); }));
    EXPECT_EQ(server.Log("/:/scrobble").size(), 5);
    Async::Home::Settle();

    program->clock.Stop();
    Command& unwatched = Button(page, "markAsUnwatched");  // below the pointer now
    emit unwatched.triggered({});
    EXPECT_TRUE(server.Log("/:/unscrobble").empty()) << "a second click, which was meant for the same button";
    program->clock.Advance(std::chrono::seconds(2));
    Await(page.DataSource().WatchedStatus().MarkWatchedAsync(false));
    EXPECT_EQ(server.Log("/:/unscrobble").size(), 8);
}

TEST_F(DetailsTest, StopsMarkingASeasonWhenTheUserWantsTheOpposite) {
    const auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    auto& status = Open<SeasonPage>(show.DataSource().Items()[1]->Item()).DataSource().WatchedStatus();
    program->clock.Stop();
    server.Disturb("/:/scrobble", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto marking = status.MarkWatchedAsync(true);
    ASSERT_TRUE(Eventually([&] { return server.Log("/:/scrobble").size() == 4; }));
    Await(status.MarkWatchedAsync(false));
    EXPECT_FALSE(marking.IsDone()) << "a second click, which was meant for the same button";
    program->clock.Advance(std::chrono::seconds(2));
    Await(status.MarkWatchedAsync(false));
    server.EndDisturbances();
    server.Release();
    EXPECT_THROW(Await(marking), Async::OperationCanceled);
    EXPECT_EQ(server.Log("/:/scrobble").size(), 4) << "of five episodes";
    EXPECT_TRUE(server.Log("/:/unscrobble").empty());
}

TEST_F(DetailsTest, MarksNothingWhenStoppedBeforeTheEpisodesAreKnown) {
    auto& status = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry")).DataSource().WatchedStatus();
    program->clock.Stop();
    server.ClearLog();
    server.Disturb("/library/metadata/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto marking = status.MarkWatchedAsync(false);
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/metadata/**").empty(); }));
    program->clock.Advance(std::chrono::seconds(2));
    Await(status.MarkWatchedAsync(true));
    server.EndDisturbances();
    server.Release();
    EXPECT_THROW(Await(marking), Async::OperationCanceled);
    EXPECT_TRUE(server.Log("/:/unscrobble").empty());
}

TEST_F(DetailsTest, ForgetsAFilmThatWasDeleted) {
    auto& page = Open<MoviePage>(Find("/library/sections/1/all", "Dust Choir"));
    emit Button(page, "delete").triggered({});
    Press("Delete");
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_FALSE(dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame()->CanGoForward());
}

TEST_F(DetailsTest, ForgetsAFilmThatASlowServerDeletesWhenTheUserHasGoneOn) {
    server.Disturb("DELETE /library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto remove = [&](const QString& title) {
        server.ClearLog();
        emit Button(Open<MoviePage>(Find("/library/sections/1/all", title)), "delete").triggered({});
        Press("Delete");
        EXPECT_TRUE(Eventually([&] { return !server.Log("DELETE /library/metadata/*").empty(); }));
    };
    remove("Casting Off");
    const auto& show = Open<ShowPage>(Find("/library/sections/2/all", "The Varne Inquiry"));
    remove("Dust Choir");
    PageFrame& frame = *show.Frame();
    frame.GoBack();
    ASSERT_TRUE(frame.CanGoForward());
    ASSERT_EQ(frame.BackStackDepth(), 2);
    server.Release();
    EXPECT_TRUE(Eventually([&] { return !frame.CanGoForward() && frame.BackStackDepth() == 1; }));
    EXPECT_EQ(frame.CurrentPage(), &show);
}

TEST_F(DetailsTest, CanBeReadFromRightToLeft) {
    const auto end = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale::Arabic);
    SetUp();  // restarts the program with this locale
    const auto& film = Open<MoviePage>(Find("/library/sections/1/all", "The Salt Lantern")).DataSource();
    EXPECT_TRUE(Shows("Reviews"));
    Window().grabWindow();  // lays out all items
    SceneRules::ExpectNames(Window());
    const auto begin = [&](const QString& text) {
        const QQuickItem* item = WindowTest::Find(text);
        return item->mapRectToScene(item->boundingRect()).right();
    };
    EXPECT_EQ(begin(film.Summary()), begin("Play"));
}

TEST_F(DetailsTest, SaySoWhenTheirServerIsAway) {
    const Item items[] = {Find("/library/sections/1/all", "Dust Choir"),
                          Find("/library/sections/2/all", "The Varne Inquiry"),
                          Find("/library/sections/3/all?type=9", "Low Tide Letters")};
    for (const Item& item : items) {
        SCOPED_TRACE(item->GetTitle().toStdString());
        const auto* before = PageNavigation::Current();
        static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), item));
        ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() != before; }));
        const auto* data = dynamic_cast<PageDataSource*>(PageNavigation::Current()->UntypedDataSource());
        ASSERT_TRUE(Eventually([&] { return data->IsDataLoaded(); }));
        server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        QTest::keyClick(&Window(), Qt::Key_F5);
        EXPECT_TRUE(Shows("Connection lost"));
        server.EndDisturbances();
        program->clock.Advance(std::chrono::seconds(5));
        EXPECT_TRUE(Eventually([&] { return !IsShown("Connection lost"); }));
    }
}
