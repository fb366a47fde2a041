#include "ScriptedPlayer.h"

#include <App/Controls/ProgressArc.h>
#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Items/NumberedEpisodeDataSource.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/Window/WindowState.h>
#include <App/WindowTest.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Platform/Desktop/MediaControls.h>
#include <StandIn/MediaServer.h>

#include <QAccessible>
#include <QClipboard>
#include <QWheelEvent>

using namespace Tavu;
using namespace std::chrono_literals;

/// A user in front of the player's page, and controllers.
class VideoPlayerPageTest : public WindowTest {
protected:
    void SetUp() override {
        player = Async::Make<ScriptedPlayer>();
        // Before the application registers its own page: the first registration counts.
        NavigationHelper::RegisterPage({"VideoPlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Video/VideoPlayerPage.qml"),
                                        NavigationPage::VideoPlayerPage,
                                        [] { return Async::Make<VideoPlayerPage>([] { return player; }); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        Open("/library/metadata/91", "The Lower Road");
    }

    void TearDown() override {
        WindowTest::TearDown();
        player.reset();
    }

    /// Plays an episode from the middle of its season.
    void Open(const QString& address, const QString& title) {
        const auto client = TavuNet::TavuClient::FromPrimaryServer();
        const auto episode = Await(client->GetContainerAsync(address))->Children().front();
        ASSERT_EQ(episode->GetTitle(), title);
        const auto season = Await(client->GetContainerAsync(episode->Get("parentKey") + "/children"));
        const auto queue = Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync(
            {.container = season, .selectedItem = episode, .origin = "preplay"}));
        Await(PageNavigation::Current()->NavigateSafelyAsync(
            NavigationPage::VideoPlayerPage,
            PlayQueuePageNavigationParams{.queue = queue, .playbackOrigin = "preplay"}));
        ASSERT_TRUE(Eventually([&] { return player->sources.size() == 1; }));
        player->Begin(54min);
        ASSERT_EQ(player->State(), PlayerState::Playing);
        ASSERT_TRUE(Shows("Pause"));
    }

    VideoPlayerPage& Page() { return dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current()); }
    /// False for controls that have faded out, but are still there for screen readers.
    static bool IsSeen(const QQuickItem* item) {
        while (item && item->opacity() > 0) item = item->parentItem();
        return !item;
    }
    bool IsHidden(const QString& text) {
        return Eventually([&] {
            const auto* found = Find(text);
            return !found || !IsSeen(found);
        });
    }
    void WaitForControlsToGo() {
        program->clock.Advance(VideoPlayerInteractiveViewModel::AutoHideInterval);
        ASSERT_TRUE(IsHidden("Pause"));
    }
    /// The ring on the next episode.
    bool HasRing() {
        return std::ranges::any_of(FindItems<ProgressArc>(*Window().contentItem()),
                                   [](const auto* ring) { return ring->property("percent").toInt() > 0; });
    }
    bool CountsDown() {
        return Eventually([&] { return HasRing(); });
    }
    /// Whether a picture of the post-play screen says that a press plays it.
    bool HasPlaySign() {
        return std::ranges::any_of(FindItems<QQuickItem>(*Window().contentItem()), [](const auto* item) {
            return item->property("glyph") == "play-fill" && item->mapRectToScene(item->boundingRect()).width() > 0;
        });
    }
    bool HasPointer() { return Window().cursor().shape() != Qt::BlankCursor; }

    StandIn::MediaServer server;
    static inline std::shared_ptr<ScriptedPlayer> player;
};

TEST_F(VideoPlayerPageTest, AScreenReaderFindsTheControlsAlsoWhileNobodySeesThem) {
    QAccessible::setActive(true);
    const auto* pause = Find("Pause");
    program->clock.Advance(VideoPlayerInteractiveViewModel::AutoHideInterval);
    ASSERT_TRUE(Eventually([&] { return !IsSeen(pause); }));
    EXPECT_TRUE(pause->isVisible());
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, pause->mapToScene({10, 10}).toPoint());
    EXPECT_EQ(player->State(), PlayerState::Playing);
}

TEST_F(VideoPlayerPageTest, ControlsGoWithThePointerAndComeBackWithAKey) {
    TakePicture(Window(), "player");
    WaitForControlsToGo();
    EXPECT_FALSE(HasPointer());
    EXPECT_EQ(Page().Chrome().GetTitleBar(), PageChrome::TitleBar::Away);

    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_TRUE(Shows("Pause"));
    EXPECT_TRUE(HasPointer());
    EXPECT_EQ(Window().activeFocusItem(), Find("Pause")) << "the key that shows the controls does nothing else";
    QTest::keyClick(&Window(), Qt::Key_Space);
    EXPECT_EQ(player->State(), PlayerState::Paused);
    Press("Zoom");
    QTest::keyClick(&Window(), Qt::Key_Space);
    EXPECT_EQ(player->State(), PlayerState::Playing) << "a click does not take the keyboard focus";
    QTest::keyClick(&Window(), Qt::Key_Space);

    program->clock.Advance(1min);
    EXPECT_TRUE(IsShown("Play")) << "the controls stay while nothing plays";
    for (const auto key : {Qt::Key_Up, Qt::Key_Up, Qt::Key_Down}) QTest::keyClick(&Window(), key);
    int jumps = 0;
    const QObject test;  // the player ends after it
    QObject::connect(player.get(), &VideoPlayer::seekCompleted, &test, [&] { ++jumps; });
    QTest::keyClick(&Window(), Qt::Key_Right);
    QTest::keyPress(&Window(), Qt::Key_Right);
    QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyRelease(&Window(), Qt::Key_Right);
    const auto wanted = player->Last().startPosition + 20s;
    EXPECT_TRUE(Eventually([&] { return player->Position() == wanted; }))
        << "the player seeks a moment after the last key";
    EXPECT_EQ(jumps, 1);

    WindowState::SetFullScreenMode(true);
    QTest::keyPress(&Window(), Qt::Key_Escape);
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier, {}, true);
    QCoreApplication::sendEvent(&Window(), &held);
    QTest::keyRelease(&Window(), Qt::Key_Escape);
    Async::Home::Settle();
    ASSERT_TRUE(PageNavigation::Current()->IsVideoPlayerPage()) << "the first press only leaves full screen";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([] { return !PageNavigation::Current()->IsVideoPlayerPage(); }));
}

TEST_F(VideoPlayerPageTest, SeeksFurtherAfterALook) {
    QTest::keyClick(&Window(), Qt::Key_Up);
    const QQuickItem* timeLine = Window().activeFocusItem();
    const QQuickItem* pause = Find("Pause");
    ASSERT_NE(timeLine, pause);
    for (const auto& [key, focused] : {std::pair(Qt::Key_Right, timeLine), {Qt::Key_Return, pause}}) {
        WaitForControlsToGo();
        QTest::keyClick(&Window(), key);
        EXPECT_EQ(Window().activeFocusItem(), focused);
    }
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_EQ(player->State(), PlayerState::Paused) << "the usual keys still pause the film";
}

TEST_F(VideoPlayerPageTest, ControlsGoUnderARestingPointer) {
    constexpr auto most = VideoPlayerInteractiveViewModel::AutoHideInterval - 1s;
    const auto at = [&](const QString& text) {
        Window().grabWindow();
        const auto* item = Find(text);
        return item->mapToScene({item->width() / 2, item->height() / 2}).toPoint();
    };
    for (const QString place : {"Zoom", "Minimize"}) {  // in the panel, and in the title bar
        QPoint pointer = at(place);
        QTest::mouseMove(&Window(), pointer);
        WaitForControlsToGo();
        EXPECT_TRUE(IsHidden(place));
        EXPECT_FALSE(HasPointer());
        Window().setCursor(Qt::IBeamCursor);  // as Qt does when another item comes under the pointer
        EXPECT_FALSE(HasPointer());
        QTest::mouseMove(&Window(), pointer += QPoint(1, 0));
        EXPECT_TRUE(Shows("Pause")) << place.toStdString();
        EXPECT_TRUE(Shows(place));
        EXPECT_TRUE(HasPointer());
    }
    const QPoint zoom = at("Zoom");
    for (int presses = 0; presses < 3; ++presses) {
        program->clock.Advance(most);
        QTest::mouseClick(&Window(), Qt::LeftButton, {}, zoom);
    }
    program->clock.Advance(most);
    Async::Home::Settle();
    EXPECT_TRUE(IsShown("Pause")) << "who presses buttons needs them";
}

TEST_F(VideoPlayerPageTest, FillsTheScreenOnlyForTheFilm) {
    const auto isFull = [&](bool isFull) {
        return Eventually([&] { return (Window().visibility() == QWindow::FullScreen) == isFull; });
    };
    const auto playQueue = Page().DataSource().GetPlayQueue();
    ASSERT_TRUE(Shows("Pause"));
    Window().grabWindow();
    const auto* pause = Find("Pause");
    const QPoint besideButton = pause->mapToScene({pause->width() + 6, pause->height() / 2}).toPoint();
    QTest::mouseDClick(&Window(), Qt::LeftButton, {}, besideButton);
    EXPECT_TRUE(isFull(false)) << "a press beside a button is not for the film";
    Press("Full screen");
    EXPECT_TRUE(isFull(true));
    program->clock.Advance(1s);
    EXPECT_FALSE(program->process.preferences->StartInFullScreen());
    Page().GoBack();
    EXPECT_TRUE(isFull(false));

    WindowState::SetFullScreenMode(true);
    EXPECT_TRUE(isFull(true));
    for (const bool staysFull : {true, false}) {
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayerPage,
                                                             PlayQueuePageNavigationParams{.queue = playQueue}));
        ASSERT_TRUE(PageNavigation::Current()->IsVideoPlayerPage());
        if (!staysFull) QTest::keyClick(&Window(), Qt::Key_F11);
        EXPECT_TRUE(isFull(staysFull));
        program->clock.Advance(1s);
        EXPECT_EQ(program->process.preferences->StartInFullScreen(), staysFull) << "when it is closed in the film";
        QTest::keyClick(&Window(), Qt::Key_Escape);
        EXPECT_TRUE(Eventually([] { return !PageNavigation::Current()->IsVideoPlayerPage(); }))
            << "the key has nothing else to leave";
        Async::Home::Settle();
        EXPECT_TRUE(isFull(staysFull));
    }
}

TEST_F(VideoPlayerPageTest, ObeysAFinger) {
    const std::unique_ptr<QPointingDevice> finger(QTest::createTouchDevice());
    const auto touch = [&] { return QTest::touchEvent(&Window(), finger.get()); };
    const auto tap = [&](QPoint place) {
        touch().press(0, place);
        touch().release(0, place);
    };
    const auto at = [](const QQuickItem& item, double part) {
        return item.mapToScene({item.width() * part, item.height() / 2}).toPoint();
    };
    WaitForControlsToGo();
    tap({Window().width() / 2, Window().height() / 2});
    ASSERT_TRUE(Shows("Pause"));
    EXPECT_EQ(player->State(), PlayerState::Playing) << "the first touch only brings the controls";
    tap(at(*Find("Pause"), 0.5));
    EXPECT_EQ(player->State(), PlayerState::Paused);

    const auto items = FindItems<QQuickItem>(*Window().contentItem());
    const auto time = std::ranges::find_if(
        items, [](const auto* item) { return item->property("to").toDouble() > 0 && item->width() > 300; });
    ASSERT_NE(time, items.end());
    touch().press(0, at(**time, 0.2));
    touch().move(0, at(**time, 0.4));
    touch().move(0, at(**time, 0.5));
    touch().release(0, at(**time, 0.5));
    EXPECT_TRUE(Eventually([&] { return std::chrono::abs(player->Position() - 27min) < 1min; }))
        << player->Position().count();

    player->Begin(2h);
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, at(**time, 0.52));  // with less than an hour to go
    EXPECT_TRUE(Eventually([&] { return player->Position() > 1h; }));
    EXPECT_LT(std::chrono::abs(player->Position() - 2h * 0.52), 20s) << player->Position().count();
}

TEST_F(VideoPlayerPageTest, MenusKeepTheControls) {
    Press("Volume");
    ASSERT_TRUE(Shows("Mute"));
    program->clock.Advance(1min);
    Async::Home::Settle();
    EXPECT_TRUE(IsShown("Mute"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(IsHidden("Mute"));

    Press("Quality, audio, subtitles");
    ASSERT_TRUE(Shows("English (SRT)"));
    program->clock.Advance(1min);
    TakeFinishedPicture("player-choices");
    EXPECT_TRUE(IsShown("Pause"));
    Press("English (SRT)");
    const QPointer line = Window().activeFocusItem();
    EXPECT_TRUE(Eventually([&] {
        // The quality may be that of an earlier test. Then the film is converted, and restarts.
        const bool isConverted = player->sources.size() > 1;
        return isConverted || !server.Log("/subtitles/:/transcode/universal/start").empty();
    }));
    EXPECT_EQ(line->property("text"), "English (SRT)");
    EXPECT_EQ(Window().activeFocusItem(), line) << "the chosen line keeps the keyboard focus";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(IsHidden("English (SRT)"));
    EXPECT_TRUE(PageNavigation::Current()->IsVideoPlayerPage());

    Press("Share");
    ASSERT_TRUE(Shows("Copy"));
    program->clock.Advance(1min);
    TakePicture(Window(), "player-share");
    EXPECT_TRUE(Page().DataSource().Details().startsWith("The Varne Inquiry · S2 · E4 · 54"));
    EXPECT_TRUE(IsShown("Pause"));
    Press("Copy");
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains("The Lower Road"));
    EXPECT_TRUE(IsHidden("Copy"));
    WaitForControlsToGo();
}

TEST_F(VideoPlayerPageTest, SpacePausesAfterAClickInAFlyout) {
    const auto pausesAndPlays = [&] {
        for (const auto state : {PlayerState::Paused, PlayerState::Playing}) {
            QTest::keyClick(&Window(), Qt::Key_Space);
            if (player->State() != state) return false;
        }
        return true;
    };
    Press("Volume");
    ASSERT_TRUE(Shows("Mute"));
    EXPECT_TRUE(pausesAndPlays()) << "when nothing was pressed in it";
    Press("Mute");
    EXPECT_TRUE(pausesAndPlays());
    EXPECT_TRUE(player->IsMuted());
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_TRUE(pausesAndPlays()) << "the slider has no use for the key";
    QTest::keyClick(&Window(), Qt::Key_Backtab);
    QTest::keyClick(&Window(), Qt::Key_Space);
    EXPECT_FALSE(player->IsMuted()) << "the user has moved the focus to this button";
    player->SetVolume(0.3);
    program->clock.Advance(2s);
    for (const double volume : {0.2, 0.1, 0.0}) player->SetVolume(volume);  // as somebody turns the sound down
    Press("Unmute");
    EXPECT_EQ(player->Volume(), 0.3);
    EXPECT_EQ(player->State(), PlayerState::Playing);
    QTest::keyClick(&Window(), Qt::Key_Escape);

    Press("Quality, audio, subtitles");
    ASSERT_TRUE(Shows("English (SRT)"));
    Press("English (SRT)");
    const auto before = player->sources.size();
    EXPECT_TRUE(pausesAndPlays());
    EXPECT_EQ(player->sources.size(), before);
}

TEST_F(VideoPlayerPageTest, LeftLeadsToTheNextChoicesAlsoWhereTheyAreFewer) {
    Press("Quality, audio, subtitles");
    ASSERT_TRUE(Shows("Norsk (SRT)"));
    auto* line = Find("Norsk (SRT)");
    while (!line->inherits("QQuickAbstractButton")) line = line->parentItem();
    line->forceActiveFocus();
    QTest::keyClick(&Window(), Qt::Key_Left);
    EXPECT_EQ(Window().activeFocusItem()->property("text").toString().toStdString(), "Norsk (AAC Stereo)");
}

TEST_F(VideoPlayerPageTest, ChoicesStayUnderThePointer) {
    server.On("/transcode/sessions/*",
              HttpAnswer::Xml("<MediaContainer size=\"1\"><TranscodeSession videoCodec=\"h264\" "
                              "audioCodec=\"aac\"/></MediaContainer>"));
    Press("Quality, audio, subtitles");
    ASSERT_TRUE(Shows("English (SRT)"));
    const auto place = [&] {
        Window().grabWindow();
        return Find("English (SRT)")->mapToScene({});
    };
    const QPointF before = place();
    const auto& data = Page().DataSource();
    ASSERT_EQ(data.property("audioTranscodeDescription"), "");
    Press("512kbps");
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    player->Begin(54min);
    ASSERT_TRUE(Eventually([&] { return data.property("audioTranscodeDescription") != ""; }));
    EXPECT_EQ(place(), before);

    Window().resize(640, 800);
    const auto isWhole = [&] {
        const auto* line = Find("English (SRT)");
        while (line && !line->inherits("QQuickAbstractButton")) line = line->parentItem();
        return line && line->mapToScene({line->width(), 0}).x() < Window().width() - 20;
    };
    EXPECT_TRUE(Eventually(isWhole)) << "the tick at the end of the line must be visible";
    TakePicture(Window(), "player-choices-medium");
}

TEST_F(VideoPlayerPageTest, ChoicesFitIntoAWindowThatShrinks) {
    Press("Quality, audio, subtitles");
    ASSERT_TRUE(Shows("English (SRT)"));
    for (const QSize size : {QSize(500, 700), QSize(1024, 480)}) {
        Window().resize(size);
        const auto around = [&](const char* type) {
            const QQuickItem* item = Find("Original");
            while (item && !item->inherits(type)) item = item->parentItem();
            return item ? item->mapRectToScene(item->boundingRect()) : QRectF();
        };
        EXPECT_TRUE(Eventually([&] {
            const QRectF card = around("QQuickPopupItem"), lists = around("QQuickFlickable");
            return Window().size() == size && card.contains(lists) &&
                   QRectF(0, 40, size.width(), size.height() - 40).contains(card);
        })) << size.width();
        TakeFinishedPicture(QString("player-choices-%1").arg(size.width()));
    }
}

TEST_F(VideoPlayerPageTest, TheNextEpisodeBeginsUnlessTheUserMovesOn) {
    player->End();
    ASSERT_TRUE(Shows("Up next"));
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(1s);
        return !Page().DataSource().IsPostPlayShowing();
    })) << "the next episode starts when the ring is full";
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    EXPECT_EQ(Page().DataSource().Title(), "The Keeper’s Log");
    EXPECT_TRUE(IsHidden("Up next"));

    player->Begin(54min);
    player->End();
    ASSERT_TRUE(Shows("Related"));
    EXPECT_TRUE(Eventually([&] {
        QTest::keyClick(&Window(), Qt::Key_Down);  // a new row accepts the focus only after its first frame
        const auto* focused = Window().activeFocusItem();
        return focused && qobject_cast<TileView*>(focused->parentItem());
    }));
    TakePicture(Window(), "post-play");
    program->clock.Advance(1min);
    EXPECT_EQ(player->sources.size(), 2u);
    Find("Watch The Varne Inquiry again")->forceActiveFocus();
    QTest::keyClick(&Window(), Qt::Key_Space);
    EXPECT_TRUE(Eventually([&] { return player->sources.size() == 3; }));
    EXPECT_EQ(Page().DataSource().Title(), "The Keeper’s Log");
}

TEST_F(VideoPlayerPageTest, NothingBeginsByItselfWhileTheUserLooksAroundOrPauses) {
    const auto turnWheel = [&] {
        const QPointF middle(Window().width() / 2, Window().height() / 2);
        QWheelEvent wheel(middle, Window().mapToGlobal(middle), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&Window(), &wheel);
    };
    const auto press = [&] { Press("Related"); };
    const auto pause = [] {
        emit Platform::MediaControls::Current() -> pressed(Platform::MediaControls::Button::Pause);
    };
    for (const auto& [size, lookAround] : {std::pair<QSize, std::function<void()>>({900, 600}, turnWheel),
                                           {{1300, 1000}, press},
                                           {{1300, 1000}, pause}}) {
        Window().resize(size);
        player->End();
        ASSERT_TRUE(CountsDown());
        lookAround();
        program->clock.Advance(1min);
        QTest::qWait(100);  // no event shows that nothing begins
        EXPECT_TRUE(Page().DataSource().IsPostPlayShowing());
        EXPECT_TRUE(Eventually([&] { return !HasRing(); }));
        EXPECT_TRUE(HasPlaySign()) << "a press still plays the next episode";
        Page().ChoosePostPlayItem(Page().DataSource().PostPlay()->NextItem());
        const auto before = player->sources.size();
        ASSERT_TRUE(Eventually([&] { return player->sources.size() > before; }));
        player->Begin(54min);
    }
}

TEST_F(VideoPlayerPageTest, LeavesTheNextEpisodeInFullScreen) {
    WindowState::SetFullScreenMode(true);
    player->End();
    ASSERT_TRUE(CountsDown());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(Window().visibility(), QWindow::Windowed);
    program->clock.Advance(1min);
    QTest::qWait(100);  // no event shows that nothing begins
    EXPECT_TRUE(Page().DataSource().IsPostPlayShowing()) << "the key has stopped the countdown";

    WindowState::SetFullScreenMode(true);
    Page().ChoosePostPlayItem(Page().DataSource().PostPlay()->NextItem());
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    player->Begin(54min);
    player->End();
    ASSERT_TRUE(CountsDown());
    QTest::mouseMove(&Window(), {600, 600});
    ASSERT_TRUE(Eventually([&] { return Find("Minimize")->mapToScene({}).y() < 0; })) << "the title bar goes";
    TakePicture(Window(), "post-play-full-screen");
    QQuickItem* screen = Find("Up next");
    while (!FindByText(screen, "Back")) screen = screen->parentItem();
    Click(*FindByText(screen, "Back"));
    EXPECT_TRUE(Eventually([] { return !PageNavigation::Current()->IsVideoPlayerPage(); }));
}

TEST_F(VideoPlayerPageTest, NothingBeginsByItselfAfterASleep) {
    player->End();
    ASSERT_TRUE(CountsDown());
    AppLifetimeStatus::Current()->OnSuspending(ExtendedExecution::Denied);
    AppLifetimeStatus::Current()->OnResuming();
    program->clock.Advance(1min);
    QTest::qWait(100);  // no event shows that nothing begins
    EXPECT_TRUE(Page().DataSource().IsPostPlayShowing());
}

TEST_F(VideoPlayerPageTest, TheOpenQueueMarksWhatPlays) {
    Press("Play queue");
    ASSERT_TRUE(Shows("Shuffle"));
    const auto marked = [&] {
        QStringList titles;
        for (const auto* row : FindItems<QQuickItem>(*Window().contentItem())) {
            const auto* line = row->property("item").value<NumberedEpisodeDataSource*>();
            if (line && row->property("current").toBool()) titles << line->EpisodeTitle();
        }
        return titles;
    };
    EXPECT_TRUE(Eventually([&] { return marked() == QStringList{"(The Lower Road)"}; }))
        << qPrintable(marked().join(", "));
    Await(Page().ObeyAsync(PlayerOrder::SkipNext(), {}));
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    EXPECT_TRUE(Eventually([&] { return marked() == QStringList{"(The Keeper’s Log)"}; }))
        << qPrintable(marked().join(", "));

    const auto id = Page().DataSource().GetItem()->Get<int>("playQueueItemID");
    auto& queues = *ApplicationPlayQueueManager::Current();
    Await(queues.DeletePlayQueueItemAsync(queues.GetPlayQueue(TavuNet::MediaType::Video), id));
    EXPECT_TRUE(Eventually([&] { return marked().isEmpty(); }))
        << "the episode keeps playing, but is not in the queue any more";
}

TEST_F(VideoPlayerPageTest, LeadsBackToTheMusic) {
    Page().GoBack();
    const auto* below = PageNavigation::Current();
    const auto openMusic = [] {
        return OpenInPlaceOfPlayerAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()),
                                        NavigationPage::MusicPlayerPage, {});
    };
    const auto openVideo = [&] {
        const auto clip = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/metadata/91"));
        Await(PlayMediaAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()), {.container = clip, .offset = 0ms}));
        return PageNavigation::Current()->IsVideoPlayerPage();
    };
    ASSERT_TRUE(Await(openMusic()));
    ASSERT_TRUE(openVideo());
    Page().GoBack();
    EXPECT_EQ(PageNavigation::Current()->Kind(), NavigationPage::MusicPlayerPage);

    ASSERT_TRUE(openVideo());
    ASSERT_TRUE(Await(openMusic()));
    PageNavigation::Current()->GoBack();
    EXPECT_EQ(PageNavigation::Current(), below) << "the music has only one page in the history";
}

TEST_F(VideoPlayerPageTest, PlaysTheFilmAsChosenAfterTheTrailer) {
    Page().GoBack();
    program->process.preferences->NumberOfCinemaTrailers.Set(1);
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto films = Await(client->GetContainerAsync("/library/sections/1/all"))->Children();
    const auto film = *std::ranges::find(films, QString("Eleven Lanterns"), &TavuNet::TavuItem::GetTitle);
    for (const int version : {0, 1}) {
        const auto leave = [&](int time) {
            Await(client->GetAsync(QStringLiteral("/:/timeline?state=stopped&time=%1&ratingKey=%2")
                                       .arg(time)
                                       .arg(film->Get("ratingKey"))));
        };
        leave(600000);
        const auto container = Await(client->GetContainerAsync(film->Address()));
        const auto item = container->Children().front();
        ASSERT_EQ(item->Media().size(), 2u);
        ASSERT_EQ(item->ViewOffset(), 10min);
        leave(300000);  // on another device, of which the page does not know
        Await(PlayMediaAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()),
                             {.container = container, .selectedItem = item, .mediaIndex = version, .offset = 0ms}));
        const auto& data = Page().DataSource();
        const auto opens = [&, count = player->sources.size()](std::size_t further) {
            return Eventually([&] { return player->sources.size() == count + further; });
        };
        ASSERT_TRUE(opens(1));
        ASSERT_EQ(data.GetItem()->GetTitle(), "Trailer");
        EXPECT_EQ(data.Selection(), MediaSelection::Automatic);
        player->Begin(20s);
        player->End();
        ASSERT_TRUE(opens(2));
        ASSERT_EQ(data.GetItem()->GetTitle(), "Eleven Lanterns");
        EXPECT_EQ(data.MediaIndex(), version);
        EXPECT_EQ(data.Selection(), MediaSelection::ByUser);
        EXPECT_EQ(player->Last().startPosition, 0ms) << "the user has started it over";
        Page().GoBack();
    }
}

TEST_F(VideoPlayerPageTest, LetsPeopleChooseAgainWhenWhatTheyWantIsGone) {
    player->End();
    ASSERT_TRUE(Shows("Up next"));
    PostPlayDataSource& postPlay = *Page().DataSource().PostPlay();
    const ListModel& related = *postPlay.Suggestions();
    ASSERT_TRUE(Eventually([&] { return related.Count() > 0; }));
    server.On("/library/metadata/**", HttpAnswer{.status = 404});
    Page().ChoosePostPlayItem(qobject_cast<PostPlayItem*>(related.ObjectAt(0)));
    EXPECT_FALSE(postPlay.IsShowing());
    Press("OK");
    EXPECT_TRUE(Eventually([&] { return postPlay.IsShowing(); }));
    EXPECT_EQ(player->sources.size(), 1u);
}

TEST_F(VideoPlayerPageTest, GoesOnWithTheShowOfALinkWhereItWasLeft) {
    Page().GoBack();
    const auto shows =
        Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"))->Children();
    const auto show = *std::ranges::find(shows, QString("Night Tram"), &TavuNet::TavuItem::GetTitle);
    program->application->Core().LaunchAgain(
        LaunchArguments{.key = show->Address(), .shuffle = false, .primaryServerAddress = server.Url().toString()}
            .ToLink());
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    EXPECT_GT(player->sources.back().startPosition, 10min);
}

TEST_F(VideoPlayerPageTest, OffersToTryAgainWhenItCouldNotLoad) {
    const auto playQueue = Page().DataSource().GetPlayQueue();
    Page().GoBack();
    server.Disturb("/library/metadata/91", [](HttpAnswer& answer) { answer.status = 500; });
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayerPage,
                                                         PlayQueuePageNavigationParams{.queue = playQueue}));
    ASSERT_TRUE(Shows("Connection error"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !IsShown("Connection error") && IsShown("Retry"); }));
    EXPECT_TRUE(IsShown("Back"));
    TakePicture(Window(), "player-failed");
    server.EndDisturbances();
    Press("Retry");
    EXPECT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
}

TEST_F(VideoPlayerPageTest, GivesWayToALinkWhenItCouldNotLoad) {
    const auto playQueue = Page().DataSource().GetPlayQueue();
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto follow = [&](const QString& key) {
        Page().GoBack();
        server.Disturb("/library/metadata/91", [](HttpAnswer& answer) { answer.status = 500; });
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayerPage,
                                                             PlayQueuePageNavigationParams{.queue = playQueue}));
        ASSERT_TRUE(Shows("Connection error"));
        server.EndDisturbances();
        // As in a library whose owner wants that, for audio books.
        server.Disturb("/**", [](HttpAnswer& answer) { answer.body.replace("heardOffset", "viewOffset"); });
        program->application->Core().LaunchAgain(
            LaunchArguments{.key = key, .shuffle = false, .primaryServerAddress = server.Url().toString()}.ToLink());
    };
    const auto isHome = [] { return PageNavigation::Current()->Kind() == NavigationPage::Home; };
    follow("/library/metadata/92");
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    EXPECT_EQ(Page().DataSource().GetItem()->Get("ratingKey"), "92");
    EXPECT_FALSE(Dialogs::Current()->Shown());

    const QString album = Await(client->GetContainerAsync("/library/sections/3/all?type=9"))->Children()[0]->Address();
    const QString track = Await(client->GetContainerAsync(album))->Children()[0]->Get("ratingKey");
    Await(client->GetAsync("/:/timeline?state=stopped&time=18000&ratingKey=" + track));
    follow(album);
    ASSERT_TRUE(Shows("Start over"));
    EXPECT_TRUE(Eventually([] { return !Dialogs::Current()->Shown(); })) << "Retry would play the film below";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !PopupHost::Current()->IsPopupOpen(); }));
    EXPECT_TRUE(isHome());
}

TEST_F(VideoPlayerPageTest, EndsWithTheWindow) {
    Window().close();
    EXPECT_TRUE(Eventually([&] { return player->State() == PlayerState::Stopped; }));
    program.reset();
    EXPECT_TRUE(server.Log("/:/timeline").back().target.contains("state=stopped")) << "the server is told of the end";
}

TEST_F(VideoPlayerPageTest, AControllerStaysFromOneVideoToTheNext) {
    using enum TavuNet::TimelineState;
    HttpServer phone{{.address = "127.0.0.1"}};
    phone.On("/:/timeline/", HttpAnswer());
    TavuNet::TimelineData heard;
    const auto hears = [&](TavuNet::TimelineState state) {
        return Eventually([&] {
            const auto log = phone.Log();
            if (!log.empty()) heard = *TavuNet::TimelineDataContainer::FromXml(log.back().body).video;
            return heard.playState == state;
        });
    };
    auto& preferences = *program->process.preferences;
    preferences.ListenForRemoteControlCommands.Set(true);
    const auto subscription = QStringLiteral("http://127.0.0.1:%1/player/timeline/subscribe?commandID=1&port=%2")
                                  .arg(*TavuNet::SelfServerPort())
                                  .arg(phone.Url().port());
    Await(TavuNet::TavuHttpClient().SendAsync(
        {.url = QUrl(subscription),
         .headers = {{"X-Tavu-Client-Identifier", "phone"},
                     {"X-Tavu-Device-Name", "Phone"},
                     {"X-Tavu-Target-Client-Identifier", preferences.DeviceUuid().toUtf8()}}}));
    ASSERT_TRUE(hears(Playing));

    server.Instruct("decision?generalDecisionCode=2000&directPlayDecisionText=No&transcodeDecisionText=Neither");
    Await(Page().ObeyAsync(PlayerOrder::SkipNext(), {}));
    EXPECT_TRUE(hears(Error)) << "the controller shows the error, too";
    EXPECT_EQ(heard.status, Dialogs::Current()->Shown()->content);
    server.Instruct("decision");

    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Await(Page().ObeyAsync(PlayerOrder::SkipPrevious(), {}));
    const auto isEnd = [](const auto& request) { return request.target.contains("state=stopped"); };
    EXPECT_TRUE(Eventually([&] { return std::ranges::any_of(server.Log("/:/timeline"), isEnd); }));
    EXPECT_TRUE(hears(Buffering)) << "the next video is loading";
    for (const auto& request : phone.Log())
        EXPECT_NE(TavuNet::TimelineDataContainer::FromXml(request.body).video->playState, Stopped);
    Page().GoBack();
    EXPECT_TRUE(hears(Stopped)) << "or the controller would wait for ever";
}

TEST_F(VideoPlayerPageTest, EndsWithItsUser) {
    server.ClearLog();
    TavuNet::TavuServerManager::Current()->SetMyTavuAccount({.accessToken = "tom-1", .id = 1002},
                                                            TavuNet::AccountChange::SignedIn);
    EXPECT_TRUE(Eventually([] { return !dynamic_cast<VideoPlayerPage*>(PageNavigation::Current()); }));
    const auto saysSo = [](const HttpRequest& timeline) {
        return timeline.target.contains("ratingKey=91&") && timeline.target.contains("state=stopped");
    };
    EXPECT_TRUE(Eventually([&] { return std::ranges::count_if(server.Log("/:/timeline"), saysSo) == 1; }));
}

TEST_F(VideoPlayerPageTest, ObeysAController) {
    const auto type = [](TavuNet::MediaType type) { return std::optional(type); };
    Await(Page().ObeyAsync(PlayerOrder::Pause(), type(TavuNet::MediaType::Music)));
    EXPECT_EQ(player->State(), PlayerState::Playing);
    Await(Page().ObeyAsync(PlayerOrder::Pause(), type(TavuNet::MediaType::All)));
    EXPECT_EQ(player->State(), PlayerState::Paused);
    Await(Page().ObeyAsync(PlayerOrder::SeekTo{10min}, {}));
    EXPECT_EQ(player->Position(), 10min);
    Await(Page().ObeyAsync(PlayerOrder::SetVolume{0.57}, type(TavuNet::MediaType::Video)));
    EXPECT_EQ(Page().Controls()->VolumePercent(), 57);
    EXPECT_EQ(program->process.preferences->VideoPlayerVolume(), 57);

    const auto timelines = Page().GetTimelineData(TimelineDataTarget::Controller);
    EXPECT_EQ(timelines.location, TavuNet::PlayerLocation::FullScreenVideo);
    EXPECT_EQ(timelines.video->position, 10min);
    EXPECT_EQ(timelines.video->playState, TavuNet::TimelineState::Paused);
    EXPECT_EQ(timelines.video->volume, 0.57);
    player->SetMuted(true);
    EXPECT_EQ(Page().GetTimelineData(TimelineDataTarget::Controller).video->volume, 0);
    player->SetMuted(false);

    auto* desktop = Platform::MediaControls::Current();
    desktop->SeekTo(12min);
    EXPECT_TRUE(Eventually([&] { return player->Position() == 12min; }));
    desktop->SetVolume(0.25);
    EXPECT_TRUE(Eventually([&] { return Page().Controls()->VolumePercent() == 25; }));
    EXPECT_EQ(desktop->Properties()["Volume"], 0.25);
    Await(Page().ObeyAsync(PlayerOrder::Stop(), {}));
    EXPECT_TRUE(Eventually([] { return !PageNavigation::Current()->IsVideoPlayerPage(); }));
}
