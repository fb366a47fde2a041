#include <App/Controls/Tiles/Tile.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Music/MusicPlayerPage.h>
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

/// The user looks at the play queue or a playlist, and edits it.
class PlayQueueLinesTest : public WindowTest {
protected:
    explicit PlayQueueLinesTest(StandIn::Traits traits = {}) : server({}, std::move(traits)) {}

    void SetUp() override {
        NavigationHelper::RegisterPage({"PlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"),
                                        NavigationPage::VideoPlayerPage, [] { return Async::Make<BlankPage>(); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    /// Creates a queue of all films, with this one selected.
    void Queue(std::size_t first = 0) {
        const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
        Await(Queues().CreatePlayQueueAsync(
            {.container = films, .selectedItem = films->Children().at(first), .origin = "test"}));
    }
    void OpenPage() {
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayQueuePage, {}));
        ASSERT_TRUE(Eventually([] { return !List().Items().IsEmpty(); }));
    }
    PlayQueuePageDataSource& OpenPlaylist() {
        const auto playlists = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/playlists"));
        const auto playlist = *std::ranges::find(playlists->Children(), "Long winter", &TavuItem::GetTitle);
        EXPECT_FALSE(Await(NavigateByItemAsync(*PageNavigation::Current(), playlist)))
            << "a playlist has a popup, not a page";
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
    /// Null for a row that is not in view.
    Tile* Line(int row) {
        const auto lines = FindItems<Tile>(*Window().contentItem());
        const auto line = std::ranges::find(lines, row, &Tile::Index);
        return line == lines.end() ? nullptr : *line;
    }
    bool IsInSight(int row) {
        const auto* line = Line(row);
        const QRectF place = line ? line->mapRectToScene(line->boundingRect()) : QRectF();
        return line && place.top() > 0 && place.bottom() < Window().height();
    }
    QPoint HandleOf(int row) {
        return Line(row)->mapToScene({Line(row)->width() - 24, Line(row)->height() / 2}).toPoint();
    }
    /// Where the "Remove" button of this row is once the list has stopped scrolling.
    QPoint BinOf(int row) {
        QPoint bin;
        const auto rests = [&] {
            QTest::qWait(50);
            auto* line = Line(row);
            const auto* button = line ? FindByText(line, "Remove from queue") : nullptr;
            return button && std::exchange(bin, button->mapToScene({10, 10}).toPoint()) == bin;
        };
        EXPECT_TRUE(Eventually(rests));
        return bin;
    }
    void UseToken(const QString& token) {
        Manager().PrimaryServer()->ActiveConnection()->accessToken = token;
        Manager().Publish();
    }
    static void Drag(int from, int to) {
        const auto line = List().Items()[from];
        List().Move(line.get(), to);
        List().Drop(line.get());
    }
    static PlayQueueManager& Queues() { return *ApplicationPlayQueueManager::Current(); }

    static QStringList Lines(const PlayQueuePageDataSource& list) {
        QStringList titles;
        for (const auto& row : list.Items()) titles << row->Item()->GetTitle();
        return titles;
    }
    static QString Address() { return Queues().GetPlayQueue(MediaType::Video)->OriginatingContainerAddress(); }
    /// The titles in the queue that the server has now.
    static QStringList Queued(const QString& address = Address()) {
        QStringList titles;
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(address + "?window=100"));
        for (const auto& item : items->Children()) titles << item->GetTitle();
        return titles;
    }

    StandIn::MediaServer server;
};

TEST_F(PlayQueueLinesTest, IsPutInOrderByPointerAndKeys) {
    Queue();
    OpenPage();
    QStringList order = Lines(List());
    TakePicture(Window(), "play-queue-page");

    const QPoint from = HandleOf(1), to = HandleOf(4);
    QTest::mousePress(&Window(), Qt::LeftButton, {}, from);
    for (int step = 1; step <= 10; ++step) QTest::mouseMove(&Window(), from + (to - from) * step / 10);
    TakeFinishedPicture("play-queue-drag");
    QTest::mouseRelease(&Window(), Qt::LeftButton, {}, to);
    order.move(1, 4);
    EXPECT_EQ(Lines(List()), order);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));

    // The row that was dragged has the keyboard focus.
    ASSERT_EQ(Window().activeFocusItem()->property("index").toInt(), 4);
    for (int i = 0; i < 2; ++i) QTest::keyClick(&Window(), Qt::Key_Up);
    QTest::keyClick(&Window(), Qt::Key_Up, Qt::ControlModifier);
    QTest::keyClick(&Window(), Qt::Key_Up, Qt::ControlModifier);
    order.move(2, 0);
    EXPECT_EQ(Lines(List()), order);
    QTest::keyClick(&Window(), Qt::Key_Delete);
    order.removeFirst();
    EXPECT_EQ(Lines(List()), order);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));
}

/// The keyboard focus is on a row from the beginning, but whoever uses the pointer does not see it.
TEST_F(PlayQueueLinesTest, ChangesOnlyAFilmThatIsMarked) {
    const PlayQueuePageDataSource& list = OpenPlaylist();
    ASSERT_TRUE(Eventually([&] { return list.Items().Count() > 3; }));
    QStringList order = Lines(list);
    const std::pair<Qt::Key, Qt::KeyboardModifiers> keys[] = {{Qt::Key_Delete, Qt::NoModifier},
                                                              {Qt::Key_Down, Qt::ControlModifier}};
    for (const auto& [key, modifiers] : keys) {
        Press("Long winter");
        QTest::keyClick(&Window(), key, modifiers);
        EXPECT_EQ(Lines(list), order) << "this press shows which film is meant";
        QTest::keyClick(&Window(), key, modifiers);
        if (key == Qt::Key_Delete) order.removeFirst();
        else order.move(0, 1);
        EXPECT_EQ(Lines(list), order);
    }
}

TEST_F(PlayQueueLinesTest, KnowsTheEntriesOfAPlaylistByTheListThatTheyAreIn) {
    OpenPlaylist();
    auto* popup = PopupHost::Current()->Find<PlayQueuePopup>();
    TakeFinishedPicture("playlist-popup");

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

TEST_F(PlayQueueLinesTest, SaysNothingOfAPlaylistThatItDoesNotKnow) {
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
    EXPECT_FALSE(IsShown("This playlist is empty."));
}

TEST_F(PlayQueueLinesTest, TellsTheServerEverythingThoughItIsClosedAtOnce) {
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
    program->clock.Stop();  // on a busy machine, answers could come after their timeout
    Manager().SetAppLifetimeCancellationToken(program->process.lifetime.ExtendedExecutionCancellationToken());
    Window().close();
    QTest::qWait(1000);  // no event shows that the program goes on
    EXPECT_FALSE(program->hasEnded);
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return program->hasEnded; }));
    EXPECT_EQ(requests(), 4u);
}

TEST_F(PlayQueueLinesTest, DoesNotKeepTheProgramAliveForADeadServer) {
    PlayQueuePageDataSource& list = OpenPlaylist();
    server.Disturb("DELETE /**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) list.Delete(list.Items()[0].get());
    const auto closed = program->clock.Now();
    Window().close();
    EXPECT_TRUE(Eventually([&] {
        if (!program->hasEnded) program->clock.Advance(1s);
        return program->hasEnded;
    }));
    EXPECT_LT(program->clock.Now() - closed, 3min);
}

TEST_F(PlayQueueLinesTest, ChangesNoOtherThanTheOneOnShow) {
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
}

TEST_F(PlayQueueLinesTest, IsChangedInTheNameOfWhoDidItThoughAnotherUserTakesOver) {
    UseToken("jane-here");
    Queue();
    OpenPage();
    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    server.ClearLog();
    for (int i = 0; i < 2; ++i) List().Delete(List().Items()[0].get());
    const auto removals = [&] { return server.Log("DELETE /playQueues/**"); };
    ASSERT_TRUE(Eventually([&] { return removals().size() == 1; }));
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    UseToken("mia-here");
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return removals().size() == 2; }));
    EXPECT_TRUE(removals().back().target.contains("jane-here"));
}

TEST_F(PlayQueueLinesTest, SaysNothingOfChangesToAPlaylistThatWasDeletedMeanwhile) {
    PlayQueuePageDataSource& list = OpenPlaylist();
    server.Disturb("DELETE /playlists/*/items/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) list.Delete(list.Items()[0].get());
    ASSERT_TRUE(Eventually([&] { return !server.Log("DELETE /playlists/*/items/*").empty(); }));
    Press("Delete playlist");
    Press("Yes");
    ASSERT_TRUE(Eventually([] { return !PopupHost::Current()->IsPopupOpen(); }));
    auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    server.EndDisturbances();
    server.Release();
    QTest::qWait(300);  // no signal says that no dialog opens
    EXPECT_FALSE(Dialogs::Current()->Shown());
    EXPECT_TRUE(page->IsInPage());
    EXPECT_EQ(server.Log("DELETE /playlists/*/items/*").size(), 1u);
}

TEST_F(PlayQueueLinesTest, GoesOnWithAPlaylistThatAnotherDeviceHasChanged) {
    PlayQueuePageDataSource& list = OpenPlaylist();
    const QString address = list.CurrentQueue()->OriginatingContainerAddress();
    const auto removeElsewhere = [&](int row) {
        Await(Queues().DeletePlaylistItemAsync(list.CurrentQueue(), list.Items()[row]->PlayQueueOrPlaylistItemId()));
    };
    QStringList order = Lines(list);
    removeElsewhere(0);
    list.Delete(list.Items()[0].get());
    order.removeAt(0);
    EXPECT_TRUE(Eventually([&] { return list.CurrentQueue()->ItemCount() == order.size(); }));
    EXPECT_EQ(Lines(list), order);

    removeElsewhere(0);
    const auto last = list.Items()[2];
    list.Move(last.get(), 1);
    list.Drop(last.get());
    order.move(2, 1);
    order.removeAt(0);
    EXPECT_TRUE(Eventually([&] { return Lines(list) == order; }));
    EXPECT_EQ(Queued(address), order);
    EXPECT_FALSE(Dialogs::Current()->Shown());
}

TEST_F(PlayQueueLinesTest, GoesOnWithAQueueThatAnotherDeviceHasChanged) {
    Queue();
    OpenPage();
    QStringList order = Lines(List());
    const auto removeElsewhere = [&](int row) {
        const QString id = List().Items()[row]->Item()->Get("playQueueItemID");
        Await(TavuClient::FromPrimaryServer()->DeleteAsync(Address() + "/items/" + id));
        order.removeAt(row);
    };
    removeElsewhere(3);
    Drag(3, 1);
    EXPECT_TRUE(Eventually([&] { return Lines(List()) == order; })) << "the line is gone";

    removeElsewhere(4);
    Drag(6, 5);
    order.move(5, 4);
    EXPECT_TRUE(Eventually([&] { return Lines(List()) == order; })) << "the line above its new place is gone";
    EXPECT_EQ(Queued(), order);
    EXPECT_FALSE(Dialogs::Current()->Shown());
}

TEST_F(PlayQueueLinesTest, PutsLinesWhereTheUserLeavesThemThoughTheServerDoesNotMoveOne) {
    Queue();
    OpenPage();
    QStringList order = Lines(List());
    const QString first = List().Items()[0]->Item()->Get("playQueueItemID");
    server.On("PUT /playQueues/*/items/" + first + "/move", HttpAnswer{.status = 500});
    Drag(0, 3);
    Drag(6, 4);
    order.move(6, 4);  // after item 3, because the server has not moved item 0 between them
    Press("OK");
    EXPECT_TRUE(Eventually([&] { return Lines(List()) == order; }));
    EXPECT_EQ(Queued(), order);
}

TEST_F(PlayQueueLinesTest, KeepsWhatPlaysInSightWhenItIsShuffled) {
    Queue(20);
    OpenPage();
    ASSERT_TRUE(Eventually([&] { return IsInSight(20) && IsInSight(22); }))
        << "the list opens at the playing item, and shows what comes next";
    ASSERT_FALSE(IsInSight(0));
    List().Shuffle();
    ASSERT_TRUE(Eventually([&] { return List().CurrentRow() == 0; }));
    EXPECT_TRUE(Eventually([&] { return IsInSight(0); }));
}

TEST_F(PlayQueueLinesTest, FollowsTheMusicUnlessTheUserIsElsewhere) {
    const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=10"));
    const auto queue = Await(Queues().CreatePlayQueueAsync({.container = songs, .origin = "test"}));
    ASSERT_GT(std::ssize(queue->GetContainer()->Children()), 42);
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {})));
    auto& data = dynamic_cast<MusicPlayerPage&>(*PageNavigation::Current()).DataSource();
    const auto play = [&](std::size_t row) {
        queue->SetSelectedItemId(queue->GetContainer()->Children().at(row)->PlayQueueItemId());
        data.ShowQueue(queue);
    };
    const auto isAround = [&](int row) {
        return Eventually([&] { return IsInSight(row - 2) && IsInSight(row) && IsInSight(row + 2); });
    };
    const auto isAtTop = [&] { return IsInSight(0) && !IsInSight(20); };
    play(20);
    EXPECT_TRUE(isAround(20)) << "what has played and what comes next";
    play(30);
    EXPECT_TRUE(isAround(30));

    QQuickItem* view = Line(30);
    while (!view->inherits("QQuickFlickable")) view = view->parentItem();
    const double place = view->property("contentY").toDouble();
    QMetaObject::invokeMethod(view, "jumpTo", Q_ARG(double, 0));
    ASSERT_TRUE(Eventually(isAtTop));
    play(31);
    QTest::qWait(400);  // no event shows that the list stays where it is
    EXPECT_TRUE(isAtTop()) << "the user has scrolled away";

    QMetaObject::invokeMethod(view, "jumpTo", Q_ARG(double, place));
    ASSERT_TRUE(Eventually([&] { return IsInSight(31); }));
    play(40);
    EXPECT_TRUE(isAround(40)) << "and is back";

    QMetaObject::invokeMethod(view, "jumpTo", Q_ARG(double, 0));
    ASSERT_TRUE(Eventually(isAtTop));
    play(30);
    play(31);
    EXPECT_TRUE(isAround(31)) << "nobody has scrolled for a whole song";

    QMetaObject::invokeMethod(view, "jumpTo", Q_ARG(double, 0));
    ASSERT_TRUE(Eventually(isAtTop));
    play(32);
    QTest::qWait(400);
    EXPECT_TRUE(isAtTop()) << "the user has just scrolled back there";
}

TEST_F(PlayQueueLinesTest, IsBesideEveryButtonOfTheMusicPlayer) {
    const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=10"));
    const auto queue = Await(Queues().CreatePlayQueueAsync({.container = songs, .origin = "test"}));
    queue->SetSelectedItemId(queue->GetContainer()->Children().at(2)->PlayQueueItemId());
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {})));
    dynamic_cast<MusicPlayerPage&>(*PageNavigation::Current()).DataSource().ShowQueue(queue);
    ASSERT_TRUE(Shows("Share"));
    ASSERT_TRUE(Eventually([&] { return IsInSight(2); }));
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&Window(), key);
        return Window().activeFocusItem();
    };
    QQuickItem* volume = Find("Mute")->nextItemInFocusChain();  // at its loudest
    for (QQuickItem* last : {Find("Share"), volume}) {
        last->forceActiveFocus();
        EXPECT_EQ(press(Qt::Key_Right), Line(2));
        EXPECT_EQ(press(Qt::Key_Left), last);
    }
    press(Qt::Key_Right);
    EXPECT_EQ(press(Qt::Key_Down), Line(3));
    press(Qt::Key_Left);
    EXPECT_EQ(press(Qt::Key_Right), Line(3)) << "where the user was";

    press(Qt::Key_Left);
    QQuickItem* view = Line(3);
    while (!view->property("contentY").isValid()) view = view->parentItem();
    QMetaObject::invokeMethod(view, "jumpTo", Q_ARG(double, 10'000));  // as the wheel does
    Window().grabWindow();
    EXPECT_GT(press(Qt::Key_Right)->property("index").toInt(), 5) << "a line in sight, where the user has scrolled";
}

TEST_F(PlayQueueLinesTest, GoesOnUnderAHeldLine) {
    Queue();
    OpenPage();
    QStringList order = Lines(List());
    const auto held = List().Items()[1];
    const QPoint from = HandleOf(1), edge(from.x(), Window().height() - 20);
    QTest::mousePress(&Window(), Qt::LeftButton, {}, from);
    QTest::mouseMove(&Window(), edge);  // at once
    const int seen = held->Number();
    EXPECT_TRUE(Eventually([&] { return held->Number() > seen + 1; }))
        << "the list scrolls on though the pointer rests";
    QTest::mouseRelease(&Window(), Qt::LeftButton, {}, edge);
    order.move(1, held->Number());
    EXPECT_EQ(Lines(List()), order);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));
}

TEST_F(PlayQueueLinesTest, FollowsTheOrderOfTheServer) {
    Queue();
    OpenPage();
    const QStringList order = Lines(List());
    const auto second = List().Items()[1];
    List().Shuffle();
    ASSERT_TRUE(Eventually([&] { return Lines(List()) != order; }));
    EXPECT_EQ(Lines(List()), Queued());
    EXPECT_EQ(List().Items()[second->Number()], second) << "the row has moved, and was not made anew";

    server.On("PUT /playQueues/*/items/*/move", HttpAnswer{.status = 500});
    const QStringList shuffled = Lines(List());
    const auto first = List().Items()[0];
    List().Move(first.get(), 3);
    EXPECT_NE(Lines(List()), shuffled);
    List().Drop(first.get());
    EXPECT_TRUE(Shows("Error modifying Play Queue"));
    Press("OK");
    EXPECT_EQ(Lines(List()), shuffled) << "the server has refused the move";

    server.On("DELETE /playQueues/*/items/*", HttpAnswer{.status = 500});
    const auto focusedRow = [&] { return Window().activeFocusItem()->property("index").toInt(); };
    QTest::keyClick(&Window(), Qt::Key_Tab);
    while (focusedRow() != 2) QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyClick(&Window(), Qt::Key_Delete);
    Press("OK");
    EXPECT_EQ(Lines(List()), shuffled);
    EXPECT_TRUE(Eventually([&] { return focusedRow() == 2; })) << "another press of Delete removes the same item";

    server.On("GET /playQueues/*", HttpAnswer{.status = 404});
    Await(List().RefreshStateAsync({}));
    EXPECT_EQ(Lines(List()), shuffled);
    List().Play(List().Items()[1].get());
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsVideoPlayerPage(); }))
        << "the server has lost the queue, but not the films";
}

TEST_F(PlayQueueLinesTest, GoesOnWithoutWhatWasDeleted) {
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

TEST_F(PlayQueueLinesTest, LosesNothingToAClickThatWasMeantForThePageBefore) {
    Queue();
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayQueuePage, {}));
    const QPoint bin = BinOf(0);
    const QStringList order = Lines(List());
    QTest::mouseMove(&Window(), bin);
    QTest::mouseMove(&Window(), bin + QPoint(2, 0));
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, bin);
    EXPECT_EQ(Lines(List()), order);
    QTest::mouseMove(&Window(), bin + QPoint(0, 100));
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, bin);
    EXPECT_EQ(Lines(List()), order.mid(1));
}

/// The next line moves below the pointer between the two clicks.
TEST_F(PlayQueueLinesTest, LosesOneLineToADoubleClick) {
    Queue();
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayQueuePage, {}));
    const QPoint bin = BinOf(0);
    const QStringList order = Lines(List());
    QTest::mouseMove(&Window(), bin + QPoint(0, 100));
    QTest::mouseMove(&Window(), bin);
    const auto send = [&](QEvent::Type type) {
        const bool isRelease = type == QEvent::MouseButtonRelease;
        QMouseEvent event(type, bin, Window().mapToGlobal(bin), Qt::LeftButton,
                          isRelease ? Qt::NoButton : Qt::LeftButton, {});
        QCoreApplication::sendEvent(&Window(), &event);
    };
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) send(type);
    EXPECT_EQ(Lines(List()), order.mid(1));
    Window().grabWindow();
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease})
        send(type);
    EXPECT_EQ(Lines(List()), order.mid(1));
}

/// It can be pressed until the next frame, as by a second press of Delete. Its menu then has no line any more.
TEST_F(PlayQueueLinesTest, TakesNoOrderFromALineThatIsGone) {
    Queue();
    OpenPage();
    auto& list = List();
    const QStringList order = Lines(list).mid(1);
    const auto gone = list.Items()[0];
    list.Delete(gone.get());
    for (auto* line : {gone.get(), static_cast<NumberedEpisodeDataSource*>(nullptr)}) {
        list.Delete(line);
        list.Move(line, 3);
        list.Play(line);
        EXPECT_EQ(Lines(list), order);
    }
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));
    EXPECT_EQ(&List(), &list) << "nothing plays";
    EXPECT_FALSE(Dialogs::Current()->Shown());
}

TEST_F(PlayQueueLinesTest, KeepsItsButtonsWhereTheyAreWhileThePointerDeletesLines) {
    const auto& list = OpenPlaylist();
    ASSERT_TRUE(Shows("Remove from playlist"));
    const auto top = [&] { return Find("Shuffle")->mapToScene({}).y(); };
    double before = 0;
    ASSERT_TRUE(Eventually([&] { return QTest::qWait(50), std::exchange(before, top()) == before; }));
    QTest::mouseMove(&Window(), Find("Remove from playlist")->mapToScene({10, 10}).toPoint());
    const int count = list.Items().Count();
    PopupHost::Current()->Find<PlayQueuePopup>()->List()->Delete(list.Items()[count - 1].get());
    EXPECT_TRUE(Eventually([&] { return list.Items().Count() == count - 1; }));
    Window().grabWindow();
    EXPECT_EQ(top(), before);
    QTest::mouseMove(&Window(), {5, 400});
    EXPECT_TRUE(Eventually([&] { return top() < before; }));
}

/// The server sends only five films of the queue at a time.
class LongPlayQueueTest : public PlayQueueLinesTest {
protected:
    LongPlayQueueTest() : PlayQueueLinesTest({.queueWindow = 5}) {}
};

TEST_F(LongPlayQueueTest, TakesALineToTheTopOfWhatCanBeSeenAndNoFurther) {
    Queue(10);
    OpenPage();
    QStringList order = Queued();
    ASSERT_EQ(Lines(List()), order.mid(8, 5));
    Drag(3, 0);
    order.move(11, 8);
    EXPECT_TRUE(Eventually([&] { return Queued() == order; }));
}

TEST_F(LongPlayQueueTest, TakesALineNoFurtherWhenAnotherUserTakesOver) {
    UseToken("jane-here");
    Queue(10);
    OpenPage();
    const QString address = Address();
    QStringList order = Queued();
    server.Disturb("PUT /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto moves = [&] { return server.Log("PUT /playQueues/**"); };
    Drag(1, 2);
    Drag(3, 0);
    order.move(9, 10);
    order.move(11, 8);
    ASSERT_TRUE(Eventually([&] { return moves().size() == 1; }));
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    UseToken("mia-here");
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return Queued(address) == order; }));
    for (const auto& move : moves()) EXPECT_TRUE(move.target.contains("jane-here"));
}

TEST_F(LongPlayQueueTest, KeepsStillWhileTheUserHoldsALine) {
    Queue(10);
    OpenPage();
    server.Disturb("PUT /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Drag(0, 1);
    const QStringList order = Lines(List());
    const auto before = Queues().GetPlayQueue(MediaType::Video);
    const QString next = List().Items()[4]->Item()->Get("ratingKey");
    Await(TavuClient::FromPrimaryServer()->GetAsync(
        "/:/timeline?containerKey=" + before->OriginatingContainerAddress() + "&ratingKey=" + next));
    QTest::mousePress(&Window(), Qt::LeftButton, {}, HandleOf(3));
    Queues().SetSelectedItem(MediaType::Video, *List().Items()[4]->Item()->PlayQueueItemId());
    server.Release();
    ASSERT_TRUE(Eventually([&] { return Queues().GetPlayQueue(MediaType::Video) != before; }));
    QTest::qWait(50);  // no event shows that the list stays as it is
    EXPECT_EQ(Lines(List()), order);
    QTest::mouseRelease(&Window(), Qt::LeftButton, {}, HandleOf(3));
    EXPECT_TRUE(Eventually([&] { return Lines(List()) != order; })) << "the server has sent another part";
}
