#include <App/Controls/Tiles/Tile.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/PlayQueues/VideoPlayQueuePage.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Library/ItemOperationClient.h>
#include <StandIn/MediaServer.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Somebody looks at what plays next, and changes it.
class PlayQueueTest : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage({"PlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"),
                                        NavigationPage::VideoPlayerPage, [] { return Async::Make<BlankPage>(); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    /// A queue of films, which begins with the first.
    void Queue(const QString& address = "/library/sections/1/all") {
        const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(address));
        Await(Queues().CreatePlayQueueAsync({.container = films, .origin = "test"}));
    }
    void OpenPage() {
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayQueuePage, {}));
        ASSERT_TRUE(Eventually([] { return !List().Items().IsEmpty(); }));
    }
    PlayQueuePageDataSource& OpenPlaylist() {
        const auto playlists = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/playlists"));
        const auto playlist = *std::ranges::find(playlists->Children(), "Long winter", &TavuItem::GetTitle);
        EXPECT_FALSE(Await(NavigateByItemAsync(*PageNavigation::Current(), playlist))) << "it has no page";
        EXPECT_TRUE(Shows("Delete playlist"));
        return *PopupHost::Current()->Find<PlayQueuePopup>()->List();
    }
    void ClosePlaylist() {
        PopupHost::Current()->Find<PlayQueuePopup>()->Close();
        ASSERT_TRUE(Eventually([] { return !PopupHost::Current()->IsPopupOpen(); }));
    }
    static PlayQueuePageDataSource& List() {
        return dynamic_cast<VideoPlayQueuePage&>(*PageNavigation::Current()).DataSource();
    }
    static PlayQueueManager& Queues() { return *ApplicationPlayQueueManager::Current(); }

    static QStringList Lines(const PlayQueuePageDataSource& list) {
        QStringList titles;
        for (const auto& row : list.Items()) titles << row->Title();
        return titles;
    }
    /// As the server has it now.
    static QStringList Queued() {
        QStringList titles;
        const auto queue = Queues().GetPlayQueue(MediaType::Video);
        const auto items =
            Await(TavuClient::FromPrimaryServer()->GetContainerAsync(queue->OriginatingContainerAddress()));
        for (const auto& item : items->Children()) titles << item->GetTitle();
        return titles;
    }

    StandIn::MediaServer server;
};

TEST_F(PlayQueueTest, IsPutInOrderByPointerAndKeys) {
    Queue();
    OpenPage();
    QStringList order = Lines(List());
    TakePicture(Window(), "play-queue-page");

    const auto handleOf = [&](int row) {
        const auto lines = FindItems<Tile>(*Window().contentItem());
        const auto line = std::ranges::find(lines, row, &Tile::Index);
        return (*line)->mapToScene({(*line)->width() - 24, (*line)->height() / 2}).toPoint();
    };
    const QPoint from = handleOf(1), to = handleOf(4);
    QTest::mousePress(&Window(), Qt::LeftButton, {}, from);
    for (int step = 1; step <= 10; ++step) QTest::mouseMove(&Window(), from + (to - from) * step / 10);
    QTest::qWait(100);
    TakePicture(Window(), "play-queue-drag");
    QTest::mouseRelease(&Window(), Qt::LeftButton, {}, to);
    order.move(1, 4);
    EXPECT_EQ(Lines(List()), order);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));

    // Where the pointer left the keyboard.
    QTest::keyClick(&Window(), Qt::Key_Tab);
    while (Window().activeFocusItem()->property("index") != 2) QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyClick(&Window(), Qt::Key_Up, Qt::ControlModifier);
    QTest::keyClick(&Window(), Qt::Key_Up, Qt::ControlModifier);
    order.move(2, 0);
    EXPECT_EQ(Lines(List()), order);
    QTest::keyClick(&Window(), Qt::Key_Delete);
    order.removeFirst();
    EXPECT_EQ(Lines(List()), order);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));
}

TEST_F(PlayQueueTest, KnowsTheEntriesOfAPlaylistByTheListThatTheyAreIn) {
    OpenPlaylist();
    auto* popup = PopupHost::Current()->Find<PlayQueuePopup>();
    QTest::qWait(250);  // until it has come to rest, for people to look at
    TakePicture(Window(), "playlist-popup");

    QStringList order = Lines(*popup->List());
    order.move(0, 1);
    const auto first = popup->List()->Items()[0];
    const QByteArray id = first->Item()->Get("playlistItemID").toUtf8();
    popup->List()->Move(first.get(), 1);
    popup->List()->Drop(first.get());
    ASSERT_TRUE(Eventually([&] { return !server.Log("/playlists/*/items/*/move").empty(); }));
    EXPECT_EQ(server.Log("/playlists/*/items/*/move")[0].Path().split('/').value(4), id);

    EXPECT_EQ(Lines(*popup->List()), order);

    popup->List()->Play(first.get());
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); }));
    EXPECT_FALSE(PopupHost::Current()->IsPopupOpen());
    EXPECT_EQ(Dialogs::Current()->Shown(), nullptr);
    OpenPage();
    const auto entry = List().Items()[1]->Item();
    ASSERT_TRUE(entry->Has("playlistItemID"));
    List().Delete(List().Items()[1].get());
    ASSERT_TRUE(Eventually([&] { return !server.Log("/playQueues/*/items/*").empty(); }));
    EXPECT_EQ(server.Log("/playQueues/*/items/*")[0].Path().split('/').value(4),
              entry->Get("playQueueItemID").toUtf8());
}

TEST_F(PlayQueueTest, SaysNothingOfAPlaylistThatItDoesNotKnow) {
    const auto playlists = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/playlists"));
    const auto playlist = *std::ranges::find(playlists->Children(), "Long winter", &TavuItem::GetTitle);
    server.Disturb("/playlists/**", [](HttpAnswer& answer) {
        answer.late = HttpAnswer::untilReleased;
        answer.status = 500;
    });
    Await(NavigateByItemAsync(*PageNavigation::Current(), playlist));
    EXPECT_TRUE(Shows("Long winter"));
    EXPECT_FALSE(IsShown("Play queue"));
    server.Release();
    Press("OK");
    EXPECT_TRUE(Eventually([] { return !Dialogs::Current()->Shown(); }));
    EXPECT_TRUE(IsShown("Long winter"));
    EXPECT_FALSE(IsShown("There is nothing in it."));
}

TEST_F(PlayQueueTest, TellsTheServerEverythingThoughItIsClosedAtOnce) {
    const auto requests = [&] { return server.Log("DELETE /playlists/*/items/*").size(); };
    PlayQueuePageDataSource& list = OpenPlaylist();
    server.Disturb("/playlists/**", [](HttpAnswer& answer) { answer.late = 50ms; });
    const QStringList rest = Lines(list).mid(2);
    for (int i = 0; i < 2; ++i) list.Delete(list.Items()[0].get());
    ClosePlaylist();
    PlayQueuePageDataSource& again = OpenPlaylist();
    ASSERT_TRUE(Eventually([&] { return !again.Items().IsEmpty(); }));
    EXPECT_EQ(Lines(again), rest);
    EXPECT_EQ(requests(), 2u);

    server.Disturb("/playlists/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) again.Delete(again.Items()[0].get());
    program->clock.Stop();  // a busy machine answers late
    Manager().SetAppLifetimeCancellationToken(program->process.lifetime.ExtendedExecutionCancellationToken());
    Window().close();
    QTest::qWait(1000);
    EXPECT_FALSE(program->hasEnded);
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return program->hasEnded; }));
    EXPECT_EQ(requests(), 4u);
}

TEST_F(PlayQueueTest, DoesNotKeepTheProgramAliveForADeadServer) {
    PlayQueuePageDataSource& list = OpenPlaylist();
    server.Disturb("DELETE /**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) list.Delete(list.Items()[0].get());
    const auto closed = program->clock.Now();
    Window().close();
    EXPECT_TRUE(Eventually([&] { return program->hasEnded; }));
    EXPECT_LT(program->clock.Now() - closed, 15s);
}

TEST_F(PlayQueueTest, ChangesNoOtherThanTheOneOnShow) {
    Queue();
    OpenPage();
    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) List().Delete(List().Items()[0].get());
    const auto requests = [&] { return server.Log("DELETE /playQueues/**").size(); };
    ASSERT_TRUE(Eventually([&] { return requests() == 1; }));
    const QString shown = Queues().GetPlayQueue(MediaType::Video)->OriginatingContainerAddress();
    Queue();
    const QStringList next = Queued();
    server.EndDisturbances();
    server.Release();
    const auto isAtRest = [page = dynamic_cast<PageBase*>(PageNavigation::Current())] {
        return !page->ProgressBar()->IsBusy();
    };
    ASSERT_TRUE(Eventually(isAtRest));
    EXPECT_EQ(requests(), 2u);
    for (const auto& request : server.Log("DELETE /playQueues/**"))
        EXPECT_TRUE(request.Path().startsWith(shown.toUtf8() + '/')) << request.Path().toStdString();
    EXPECT_EQ(Queued(), next);

    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) List().Delete(List().Items()[0].get());
    ASSERT_TRUE(Eventually([&] { return requests() == 3; }));
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    server.EndDisturbances();
    server.Release();
    QTest::qWait(200);  // the page has gone, so nothing tells when the other would have been sent
    EXPECT_EQ(requests(), 3u) << "the next user wants nothing of it";
}

TEST_F(PlayQueueTest, FollowsTheOrderOfTheServer) {
    Queue();
    OpenPage();
    const QStringList order = Lines(List());
    const auto second = List().Items()[1];
    List().Shuffle();
    ASSERT_TRUE(Eventually([&] { return Lines(List()) != order; }));
    EXPECT_EQ(Lines(List()), Queued());
    EXPECT_EQ(List().Items()[second->Number()], second) << "the same line in another place";

    server.On("PUT /playQueues/*/items/*/move", HttpAnswer{.status = 500});
    const QStringList shuffled = Lines(List());
    const auto first = List().Items()[0];
    List().Move(first.get(), 3);
    EXPECT_NE(Lines(List()), shuffled);
    List().Drop(first.get());
    EXPECT_TRUE(Shows("Error modifying Play Queue"));
    Press("OK");
    EXPECT_EQ(Lines(List()), shuffled) << "the server said no";

    server.On("DELETE /playQueues/*/items/*", HttpAnswer{.status = 500});
    const auto focusedRow = [&] { return Window().activeFocusItem()->property("index").toInt(); };
    QTest::keyClick(&Window(), Qt::Key_Tab);
    while (focusedRow() != 2) QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyClick(&Window(), Qt::Key_Delete);
    Press("OK");
    EXPECT_EQ(Lines(List()), shuffled);
    EXPECT_TRUE(Eventually([&] { return focusedRow() == 2; })) << "to try again removes no other one";

    server.On("GET /playQueues/*", HttpAnswer{.status = 404});
    List().Play(List().Items()[1].get());
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); }))
        << "the server has lost the queue, but not the films";
}

TEST_F(PlayQueueTest, GoesOnWithoutWhatWasDeleted) {
    Queue();
    const auto films = Queues().GetPlayQueue(MediaType::Video)->GetContainer()->Children();
    Queues().SetSelectedItem(MediaType::Video, *films[2]->PlayQueueItemId());
    Await(ItemOperationClient(films[2]).DeleteAsync());
    emit program->process.events.itemDeleted(films[2]);
    EXPECT_TRUE(Eventually([&] {
        const auto selected = Queues().GetPlayQueue(MediaType::Video)->SelectedItem();
        return selected->GetTitle() == films[3]->GetTitle();
    }));
}
