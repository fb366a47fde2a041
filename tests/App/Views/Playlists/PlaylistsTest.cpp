#include <App/Controls/Tiles/TileView.h>
#include <App/Views/Details/Music/AlbumPage.h>
#include <App/Views/Library/SectionPage.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/Playlists/PlaylistPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Library/PlayQueueClient.h>
#include <StandIn/MediaServer.h>

#include <QStyleHints>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

/// Creates and opens playlists in the whole application, connected to a stand-in server.
class PlaylistsTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    template <class Page>
    Page& Open(const QString& list, const QString& title) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(list));
        const auto item = std::ranges::find(items->Children(), title, &TavuItem::GetTitle);
        Await(NavigateByItemAsync(*PageNavigation::Current(), *item));
        auto& page = dynamic_cast<Page&>(*PageNavigation::Current());
        EXPECT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
        return page;
    }
    PlaylistPage& OpenPlaylists() {
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::PlaylistsPage, {}));
        auto& page = dynamic_cast<PlaylistPage&>(*PageNavigation::Current());
        EXPECT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
        return page;
    }
    static QStringList Titles(const PlaylistPopupDataSource::Playlists& list) {
        QStringList titles;
        for (const auto& tile : list) titles << tile->Title();
        return titles;
    }
    /// The track with this title on the open album page.
    TrackDataSource* SongCalled(const QString& title) {
        for (const auto* tile : FindItems<Tile>(*Window().contentItem())) {
            auto* song = qobject_cast<TrackDataSource*>(tile->View()->Model()->ObjectAt(tile->Index()));
            if (song && song->Item()->GetTitle() == title) return song;
        }
        return nullptr;
    }
    /// The key of the item that each request added.
    QList<QByteArray> Sent(const QString& route) const {
        QList<QByteArray> items;
        for (const auto& request : server.Log(route)) items << request.target.mid(request.target.lastIndexOf("%252F"));
        return items;
    }

    StandIn::MediaServer server;
};

TEST_F(PlaylistsTest, ANewOneGetsEachSongOnceAlsoAfterAFailure) {
    const auto& album = Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns").DataSource();
    auto& selection = album.PlayQueue()->Selection();
    QList<QByteArray> expected;
    for (const char* title : {"Glasshouse", "Slow Weather", "Open Water"}) {
        auto* song = SongCalled(title);
        ASSERT_TRUE(song) << title;
        selection.Select(song);
        expected << "%252F" + song->Item()->Get("ratingKey").toUtf8();
    }
    const auto isAtSong = [&] { return qobject_cast<Tile*>(Window().activeFocusItem()) != nullptr; };
    dynamic_cast<PageBase&>(*PageNavigation::Current()).FocusItem(SongCalled("Glasshouse"));
    ASSERT_TRUE(Eventually(isAtSong));
    std::atomic count = 0;
    server.On("PUT /playlists/*/items", [&](const HttpRequest&) {
        return ++count == 2 ? HttpAnswer{.status = 500, .late = HttpAnswer::untilReleased}
                            : HttpAnswer::Xml("<MediaContainer/>");
    });

    Press("Add Selected to Playlist");
    ASSERT_TRUE(Shows("By the sea"));
    EXPECT_FALSE(IsShown("Long winter")) << "a playlist of films cannot take songs";
    TakeFinishedPicture("playlist-add");
    Press("New playlist");
    ASSERT_TRUE(Shows("Create"));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("The playlist name cannot be empty"));
    Type("Mix");
    EXPECT_FALSE(IsShown("The playlist name cannot be empty")) << "typing removes the error";
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Eventually([&] { return count == 2; }));
    EXPECT_EQ(selection.Count(), 3) << "another command means all of them";
    server.Release();
    ASSERT_TRUE(Shows("Add missing items"));
    TakeFinishedPicture("playlist-create");
    EXPECT_EQ(selection.Count(), 1);
    Press("Add missing items");
    ASSERT_TRUE(Shows("Delete playlist"));

    const auto created = server.Log("POST /playlists");
    ASSERT_EQ(created.size(), 1);
    EXPECT_TRUE(created[0].target.startsWith("/playlists?type=audio&title=Mix&smart=0&uri=library%3A%2F%2F"));
    EXPECT_EQ(Sent("POST /playlists") + Sent("PUT /playlists/*/items"),
              (QList{expected[0], expected[1], expected[2], expected[2]}));
    EXPECT_TRUE(selection.IsEmpty());
    EXPECT_EQ(PopupHost::Current()->Find<PlayQueuePopup>()->List()->Title(), "Mix");

    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually(isAtSong)) << "the button that had the focus is gone with the selection";
}

TEST_F(PlaylistsTest, AnotherOneGetsEverythingThatTheFirstHasNotTaken) {
    const auto& album = Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns").DataSource();
    for (const char* title : {"Glasshouse", "Open Water"}) album.PlayQueue()->Selection().Select(SongCalled(title));
    std::atomic count = 0;
    server.On("PUT /playlists/*/items", [&](const HttpRequest&) {
        return ++count == 2 ? HttpAnswer{.status = 500} : HttpAnswer::Xml("<MediaContainer/>");
    });
    Press("Add Selected to Playlist");
    Press("By the sea");
    ASSERT_TRUE(Shows("Attic has a problem (error 500). Try again later."));
    Press("Early");
    ASSERT_TRUE(Shows("Delete playlist"));
    const auto sent = Sent("PUT /playlists/*/items");
    ASSERT_EQ(sent.size(), 4);
    EXPECT_EQ(sent.first(2), sent.last(2));
}

TEST_F(PlaylistsTest, OneThatOpensAfterAnAdditionPlaysOnlyWhenAsked) {
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(0);  // each press is one of its own, however fast
    Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns");
    Press("Play queue");
    Press("Add to Playlist");
    ASSERT_TRUE(Shows("By the sea"));
    program->clock.Stop();  // a busy machine answers late
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Shows("Delete playlist"));
    ASSERT_TRUE(Eventually([&] { return qobject_cast<Tile*>(Window().activeFocusItem()) != nullptr; }));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(IsShown("Delete playlist")) << "a second press was not meant for a song";
    EXPECT_TRUE(server.Log("POST /playQueues").empty());
    program->clock.Run();
    program->clock.Advance(1s);
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return !server.Log("POST /playQueues").empty(); }));
}

TEST_F(PlaylistsTest, OneFromWhichAllWasRemovedIsCalledAPlaylist) {
    Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns");
    server.On("GET /playlists/*/items", HttpAnswer::Xml("<MediaContainer size='0' playlistType='audio'/>"));
    Press("Play queue");
    Press("Add to Playlist");
    Press("By the sea");
    EXPECT_TRUE(Shows("This playlist is empty."));
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->property("text") == "Delete playlist"; }))
        << "there is no song to select";
}

TEST_F(PlaylistsTest, OneGetsEverythingThoughAnotherUserTakesOver) {
    const auto come = [&](const QString& token) {
        Manager().PrimaryServer()->ActiveConnection()->accessToken = token;
        Manager().Publish();
    };
    come("jane-here");
    const auto& album = Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns").DataSource();
    for (const char* title : {"Glasshouse", "Open Water"}) album.PlayQueue()->Selection().Select(SongCalled(title));
    server.Disturb("PUT /playlists/*/items", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Add Selected to Playlist");
    Press("By the sea");
    const auto additions = [&] { return server.Log("PUT /playlists/*/items"); };
    ASSERT_TRUE(Eventually([&] { return additions().size() == 1; }));
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    come("mia-here");
    server.EndDisturbances();
    server.Release();
    ASSERT_TRUE(Eventually([&] { return additions().size() == 2; }));
    for (const auto& addition : additions()) EXPECT_TRUE(addition.target.contains("jane-here"));
}

TEST_F(PlaylistsTest, NobodyHasToWaitForASlowServer) {
    Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns");
    server.Disturb("PUT /playlists/*/items", [](HttpAnswer& answer) {
        answer.status = 500;
        answer.late = HttpAnswer::untilReleased;
    });
    Press("Play queue");
    Press("Add to Playlist");
    Press("By the sea");
    ASSERT_TRUE(Eventually([&] { return !server.Log("PUT /playlists/*/items").empty(); }));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([] { return !PopupHost::Current()->IsPopupOpen(); }));
    auto& album = dynamic_cast<AlbumPage&>(*PageNavigation::Current());
    album.GoHome();
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::Home; }));
    server.Release();
    EXPECT_TRUE(Shows("Unable to add this item"));
    Press("OK");
    Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns");
    server.Disturb("/playlists/all", [](HttpAnswer& answer) { answer.status = 500; });
    Press("Play queue");
    Press("Add to Playlist");
    EXPECT_TRUE(Shows("Couldn’t load the playlists")) << "a failure is not the same as no playlists";
}

TEST_F(PlaylistsTest, OneThatIsThereTakesAnAlbum) {
    Open<AlbumPage>("/library/sections/3/all?type=9", "Salt Hymns");
    Press("Play queue");
    Press("Add to Playlist");
    Press("By the sea");
    ASSERT_TRUE(Shows("Delete playlist"));
    const auto added = server.Log("PUT /playlists/*/items");
    ASSERT_EQ(added.size(), 1);
    EXPECT_TRUE(added[0].target.contains("%252Fchildren")) << added[0].target.toStdString();
}

TEST_F(PlaylistsTest, OneOfPhotosOpensAsAnAlbumDoes) {
    const auto client = TavuClient::FromPrimaryServer();
    Await(
        client->PostAsync("/playlists?type=photo&title=Water&uri=library%3A%2F%2F1%2Fdirectory%2F"
                          "%252Flibrary%252Fsections%252F4%252Fall%253Ftype%253D13"));
    const auto playlists = Await(client->GetContainerAsync("/playlists/all"));
    const auto water = std::ranges::find(playlists->Children(), "Water", &TavuItem::GetTitle);
    Await(NavigateByItemAsync(*PageNavigation::Current(), *water));
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::GenericContainerPage; }));
    Press("Pier");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::PhotoGalleryPage; }));
}

TEST_F(PlaylistsTest, AFilmFromARowComesWithItsSection) {
    Open<SectionPage>("/library/sections", "Movies");
    ASSERT_TRUE(Shows("Recently added"));
    const auto tiles = FindItems<Tile>(*Window().contentItem());
    ASSERT_FALSE(tiles.empty());
    QTest::mouseClick(&Window(), Qt::RightButton, {}, tiles.front()->mapToScene({20, 20}).toPoint());
    Press("Add to Playlist");
    Press("Long winter");
    ASSERT_TRUE(Eventually([&] { return !server.Log("PUT /playlists/*/items").empty(); }));
    const auto sections = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
    const auto movies = std::ranges::find(sections->Children(), "Movies", &TavuItem::GetTitle);
    const QByteArray request = server.Log("PUT /playlists/*/items").front().target;
    EXPECT_TRUE(request.contains("uri=library%3A%2F%2F" + (*movies)->LibrarySectionUuid().toUtf8() + "%2F"))
        << request.toStdString();
}

TEST_F(PlaylistsTest, ASmartOneFollowsTheFiltersAndStandsOnThePage) {
    const auto& section = Open<SectionPage>("/library/sections", "Movies").DataSource();
    Press("Browse");
    const auto genre = section.MediaFilters()->FindFilter("genre");
    Await(genre->LoadValuesAsync());
    section.MediaFilters()->ToggleValue(genre->GetOrAddValue("Drama", "Drama").get());
    ASSERT_TRUE(Eventually([&] { return section.Container() && section.Container()->address.contains("Drama"); }));
    Press("Play queue");
    Press("Create Smart Playlist");
    ASSERT_TRUE(Shows("Create"));
    Type("Tears");
    Press("Create");
    ASSERT_TRUE(Shows("Delete playlist"));
    const QByteArray request = server.Log("POST /playlists").at(0).target;
    EXPECT_TRUE(request.contains("smart=1") && request.contains("genre%253DDrama")) << request.toStdString();
    QTest::keyClick(&Window(), Qt::Key_Escape);

    const auto& playlists = OpenPlaylists().DataSource();
    EXPECT_EQ(Titles(playlists.VideoPlaylists()).first(), "Long winter");
    EXPECT_TRUE(Titles(playlists.VideoPlaylists()).contains("Tears"));
    EXPECT_FALSE(Titles(playlists.MusicPlaylists()).contains("Tears"));
}

TEST_F(PlaylistsTest, ThePageLoadsWhenTheServerIsBack) {
    for (const char* address : {"/", "/playlists/all"})
        server.Disturb(address, [](HttpAnswer& answer) { answer.hangsUp = true; });
    server.ClearLog();
    auto& page = OpenPlaylists();
    ASSERT_TRUE(Shows("Couldn’t load the playlists"));
    ASSERT_TRUE(Eventually([&] { return server.Log("GET /").size() > 4; }))
        << "the program tests the connection repeatedly";
    for (int i = 0; i < 4; ++i) Await(page.DataSource().RefreshStateAsync({}));  // as if the user pressed "Retry"
    server.EndDisturbances();
    server.ClearLog();
    EXPECT_TRUE(Eventually([&] { return !page.DataSource().MusicPlaylists().IsEmpty(); }));
    program->clock.Advance(6s);
    EXPECT_LE(server.Log("/playlists/all").size(), 2) << "several attempts wait for the server only once";
}

TEST_F(PlaylistsTest, ThePageLosesOneThatAnotherDeviceHasDeleted) {
    const auto& page = OpenPlaylists();
    const auto& lists = page.DataSource().VideoPlaylists();
    ASSERT_EQ(lists[0]->Title(), "Long winter");
    Await(PlayQueueClient(TavuClient::FromPrimaryServer())
              .DeletePlaylistAsync(lists[0]->Item()->MetadataId().value(), {}));
    Press("Long winter");
    EXPECT_TRUE(Shows("Long winter is no longer available"));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Long winter"); }));
    EXPECT_FALSE(page.IsPopupOpen());
}

TEST_F(PlaylistsTest, AnOpenOneIsLeftWhenItIsPlayedAfterAnotherDeviceHasDeletedIt) {
    const auto& page = OpenPlaylists();
    for (const auto& [title, command] : {std::pair("Long winter", "Coldwater Signal"), {"Rainy Sundays", "Shuffle"}}) {
        const auto& lists = page.DataSource().VideoPlaylists();
        const auto tile = std::ranges::find(lists, QString(title), [](const auto& each) { return each->Title(); });
        const int id = (*tile)->Item()->MetadataId().value();
        Press(title);
        ASSERT_TRUE(Shows(command));
        Await(PlayQueueClient(TavuClient::FromPrimaryServer()).DeletePlaylistAsync(id, {}));
        Press(command);
        EXPECT_TRUE(Shows(QString("%1 is no longer available").arg(title)));
        EXPECT_TRUE(Eventually([&] { return !page.IsPopupOpen() && !IsShown(title); })) << title;
        EXPECT_FALSE(IsShown("OK")) << "the message needs no dialog";
    }
}

TEST_F(PlaylistsTest, ThePageFollowsWhatIsDeleted) {
    auto& page = OpenPlaylists();
    TakeFinishedPicture("playlists");
    page.DataSource().SetMusicActive(true);
    Press("Late");
    Press("Delete playlist");
    Press("Yes");
    EXPECT_TRUE(
        Eventually([&] { return Titles(page.DataSource().MusicPlaylists()) == QStringList{"By the sea", "Early"}; }));

    const auto restored = Async::Make<PlaylistPopupDataSource>();
    EXPECT_TRUE(restored->RestoreState(page.DataSource().SaveState()));
    EXPECT_TRUE(restored->IsMusicActive());
    EXPECT_EQ(Titles(restored->MusicPlaylists()), Titles(page.DataSource().MusicPlaylists()));

    // A failure keeps the playlists on the page; an empty answer shows that there are none.
    server.On("/playlists/all", HttpAnswer{.status = 500});
    QTest::keyClick(&Window(), Qt::Key_F5);
    ASSERT_TRUE(Shows("Connection error"));
    EXPECT_TRUE(IsShown("Early"));
    server.On("/playlists/all",
              HttpAnswer::Xml("<MediaContainer><Playlist playlistType='hologram'/></MediaContainer>"));
    Press("Retry");
    EXPECT_TRUE(Shows("No music playlists yet"));
    TakeFinishedPicture("playlists-none");
}
