#include <App/Controls/Tiles/MediaTileBase.h>
#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/NavigationObjects.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Account/SwitchHomeUserAccountPopup.h>
#include <App/Views/Home/MainPage.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// What players were told to play.
std::vector<PlayQueuePageNavigationParams> starts;
/// What a player page was told to do.
QStringList commands;

class PlayerFacet : public PageFacet, public IMediaPlayerFacet {
public:
    bool CanSkipNext() const override { return false; }
    bool CanSkipPrevious() const override { return false; }
    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override {
        starts.push_back(std::move(parameter));
        co_return;
    }
};

class PlayerPage : public BlankPage {
public:
    PlayerPage() { AddFacet(Async::Make<PlayerFacet>()); }

    OrderRules Rules() const override { return PageOrders::video; }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override {
        const QStringList names{
            "play",    "pause",   "toggle", "stop", "next",  "previous",
            "skip to", "forward", "back",   "fast", "rewind"};  // in the order of `PlayerOrder::Any`
        return Note(names.at(qsizetype(order.index())));
    }
    Async::Task<> ChannelUpAsync() override { return Note("channel up"); }

protected:
    void CreateState(const QString& parameterKey) override {
        starts.push_back(std::any_cast<PlayQueuePageNavigationParams>(NavigationObjects::Checkout(parameterKey)));
    }

private:
    static Async::Task<> Note(QString command) {
        commands << command;
        co_return;
    }
};

}  // namespace

/// The window with the home page, and a player page that records what it is told to play.
class PlayMediaTest : public WindowTest {
protected:
    void SetUp() override {
        starts.clear();
        commands.clear();
        NavigationHelper::RegisterPage({"PlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"),
                                        NavigationPage::VideoPlayerPage, [] { return Async::Make<PlayerPage>(); }});
        Start();
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    /// A film that was watched in part, and its container.
    static CreatePlayQueueParameters HalfWatchedFilm() {
        const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/onDeck"));
        return {.container = films, .selectedItem = films->Children().at(0), .origin = "test"};
    }
    bool IsPlaying(std::size_t count) {
        return Eventually([&] { return starts.size() == count; });
    }

    StandIn::MediaServer attic;
};

TEST_F(PlayMediaTest, GoesOnWithATileOfTheHomePage) {
    const auto itemOf = [](const MediaTileBase* tile) {
        return tile->property("item").value<HubDetailedItemDataSource*>()->Item();
    };
    const auto isBegun = [&](const MediaTileBase* tile) { return itemOf(tile)->ViewOffset() > 0ms; };
    std::vector<MediaTileBase*> tiles;
    ASSERT_TRUE(Eventually([&] {
        tiles = FindItems<MediaTileBase>(*Window().contentItem());
        return std::ranges::count_if(tiles, isBegun) > 1;
    }));
    auto* tile = *std::find_if(tiles.begin() + 1, tiles.end(), isBegun);
    const auto item = itemOf(tile);
    emit tile->playRequested();
    EXPECT_TRUE(tile->hasActiveFocus()) << "the user comes back to this tile";
    emit tile->playRequested();
    ASSERT_TRUE(IsPlaying(1));
    EXPECT_EQ(starts[0].queue->SelectedItem()->Address(), item->Address());
    EXPECT_EQ(starts[0].viewOffset, item->ViewOffset());
    EXPECT_EQ(starts[0].playbackOrigin, "home.continue");

    attic.ClearLog();
    Page().GoBack();
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), item, "test")));
    EXPECT_EQ(starts.at(1).queue, starts[0].queue) << "the queue exists already";
    EXPECT_TRUE(attic.Log("/playQueues").empty());
}

TEST_F(PlayMediaTest, PlaysNothingOnceTheUserWantsTheHomePage) {
    attic.Disturb("/playQueues", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    const auto press = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/playQueues").empty(); }));
    QTest::keyClick(&Window(), Qt::Key_F12);
    attic.EndDisturbances();
    attic.Release();
    EXPECT_TRUE(Eventually([&] { return press.IsDone(); }));
    EXPECT_TRUE(starts.empty());
}

/// Another device goes on with a film after the page was loaded.
TEST_F(PlayMediaTest, GoesOnWhereTheUserIsByNow) {
    const auto request = HalfWatchedFilm();
    const auto film = request.selectedItem;
    const auto watchElsewhere = [&](std::chrono::milliseconds position) {
        const QString report = "/:/timeline?state=stopped&ratingKey=%1&time=%2";
        Await(TavuClient::FromPrimaryServer()->GetAsync(report.arg(film->Get("ratingKey")).arg(position.count())));
    };
    watchElsewhere(10min);
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), film, "test")));
    EXPECT_EQ(starts.at(0).viewOffset, 10min);
    Page().GoBack();
    watchElsewhere(11min);
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), film, "test")));
    EXPECT_EQ(starts.at(1).viewOffset, 11min) << "the queue exists already";
    Page().GoBack();
    watchElsewhere(12min);
    const auto resumed = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Shows("Resume playback from 12:00?"));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Await(resumed));
    EXPECT_EQ(starts.at(2).viewOffset, 12min);
    Page().GoBack();

    watchElsewhere(13min);
    attic.ClearLog();
    attic.Disturb(film->Address().toUtf8(), [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto started = PlayOnDeckVideoAsync(Page(), film, "test");
    ASSERT_TRUE(Eventually([&] { return !attic.Log(film->Address().toUtf8()).empty(); }));
    program->clock.Advance(1s);
    EXPECT_TRUE(Await(started)) << "nobody waits for a slow server";
    EXPECT_EQ(starts.at(3).viewOffset, 12min);
    attic.Release();
}

TEST_F(PlayMediaTest, GoesOnWithTheNextSeason) {
    const auto begun = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/onDeck"));
    const auto episode = *std::ranges::find(begun->Children(), "The Lower Road", &TavuItem::GetTitle);
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), episode, "test")));
    const auto& queue = starts.at(0).queue;
    EXPECT_EQ(queue->SelectedItem()->Address(), episode->Address());
    EXPECT_GT(queue->GetContainer()->Children().back()->Get<int>("parentIndex"), episode->Get<int>("parentIndex"));
}

TEST_F(PlayMediaTest, GoesOnWithAShow) {
    const auto client = TavuClient::FromPrimaryServer();
    const auto shows = Await(client->GetContainerAsync("/library/sections/2/all"));
    const auto show = *std::ranges::find(shows->Children(), "Night Tram", &TavuItem::GetTitle);
    const auto onDeck = Await(client->GetContainerAsync("/library/metadata/" + show->Get("ratingKey") + "/onDeck"));
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), show, "test")));
    EXPECT_EQ(starts.at(0).queue->SelectedItem()->Address(), onDeck->Children().at(0)->Address());
}

TEST_F(PlayMediaTest, GoesOnWithTheSeasonOfAnEpisodeThatWasPlayedAlone) {
    const auto begun = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/onDeck"));
    const auto episode = *std::ranges::find(begun->Children(), "The Lower Road", &TavuItem::GetTitle);
    EXPECT_TRUE(Await(PlaySingleVideoAsync(Page(), episode, 0ms, "preplay")));
    EXPECT_EQ(starts.at(0).queue->GetContainer()->Children().size(), 1u);
    Page().GoBack();
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), episode, "test")));
    EXPECT_GT(starts.at(1).queue->GetContainer()->Children().size(), 1u);
    EXPECT_EQ(starts.at(1).queue->SelectedItem()->Address(), episode->Address());
    Page().GoBack();

    auto* queues = ApplicationPlayQueueManager::Current();
    const auto alone = Await(queues->CreatePlayQueueAsync(
        {.container = std::make_shared<TavuContainer>(*begun, TavuContainer::Items{episode}),
         .createFromChildren = true}));
    const auto two =
        Await(queues->AddToPlayQueueAsync(alone, begun->Children().front(), false, PlayQueueManager::Place::AtTheEnd));
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), episode, "test")));
    EXPECT_TRUE(starts.at(2).queue->IsSameAs(*two)) << "the user has put it together";
}

TEST_F(PlayMediaTest, PlaysTheFilmOfTheServerWhoseTileWasPressed) {
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    const auto request = HalfWatchedFilm();
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), request.selectedItem, "test")));
    Page().GoBack();

    Await(OpenServerAsync(cabin.Url().toString(), {}));
    const auto film = HalfWatchedFilm().selectedItem;
    ASSERT_EQ(film->Address(), request.selectedItem->Address()) << "servers use the same numbers";
    EXPECT_TRUE(Await(PlayOnDeckVideoAsync(Page(), film, "test")));
    EXPECT_EQ(starts.at(1).queue->ServerId(), cabin.Identifier());
}

TEST_F(PlayMediaTest, AsksWhereToBegin) {
    const auto request = HalfWatchedFilm();
    const auto resume = request.selectedItem->ViewOffset();
    const QString question =
        "Resume playback from " + QTime(0, 0).addMSecs(int(resume.count())).toString("mm:ss") + "?";
    const auto dismissed = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Shows(question));
    TakeFinishedPicture("resume-question");
    EXPECT_FALSE(Await(PlayMediaAsync(Page(), request))) << "the first question is still open";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_THROW(Await(dismissed), Async::OperationCanceled);
    EXPECT_TRUE(attic.Log("/playQueues").empty());

    const auto resumed = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Shows(question));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Await(resumed));
    EXPECT_EQ(starts.at(0).viewOffset, resume);

    const auto restarted = PlaySingleVideoAsync(Page(), request.selectedItem, {}, "test");
    Press("Start over");
    EXPECT_TRUE(Await(restarted));
    EXPECT_EQ(starts.at(1).viewOffset, 0ms) << "on the same player page";
    EXPECT_EQ(request.selectedItem->ViewOffset(), resume) << "nothing was watched yet";

    Await(TavuClient::FromPrimaryServer()->GetAsync("/:/timeline?state=stopped&time=400&ratingKey=" +
                                                    request.selectedItem->Get("ratingKey")));
    EXPECT_TRUE(Await(PlayMediaAsync(Page(), request))) << "without a question about 00:00";
    EXPECT_EQ(starts.at(2).viewOffset, 0ms);
}

TEST_F(PlayMediaTest, KeepsAQueueThatTheUserHasMade) {
    auto* queues = ApplicationPlayQueueManager::Current();
    auto request = HalfWatchedFilm();
    request.offset = 5min;
    const auto queue = Await(queues->CreatePlayQueueAsync(request));
    const auto edited =
        Await(queues->AddToPlayQueueAsync(queue, request.selectedItem, false, PlayQueueManager::Place::Next));
    ASSERT_TRUE(edited->HasBeenEdited());
    for (const char* answer : {"No", "Yes"}) {
        const auto start = PlayMediaAsync(Page(), request);
        ASSERT_TRUE(Shows("Video Play Queue"));
        EXPECT_TRUE(starts.empty());
        EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), edited);
        Press(answer);
        EXPECT_EQ(Await(start), answer == std::string_view("Yes"));
    }
    EXPECT_EQ(starts.at(0).viewOffset, 5min);
}

TEST_F(PlayMediaTest, ForgetsWhatStillLoadsWhenTheUserGoesOn) {
    auto* queues = ApplicationPlayQueueManager::Current();
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    const auto before = Await(queues->CreatePlayQueueAsync(request));
    attic.ClearLog();
    attic.Disturb("POST /playQueues", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    auto start = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Eventually([&] { return attic.Log("POST /playQueues").size() == 1; }));
    Press("Movies");
    attic.Release();
    EXPECT_THROW(Await(start), Async::OperationCanceled);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), before);

    start = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Eventually([&] { return attic.Log("POST /playQueues").size() == 2; }));
    Press("Home");
    attic.EndDisturbances();
    EXPECT_TRUE(Await(PlayMediaAsync(Page(), request))) << "the user plays something on the next page";
    EXPECT_THROW(Await(start), Async::OperationCanceled);
    EXPECT_EQ(starts.size(), 1);
}

TEST_F(PlayMediaTest, PlaysWhatWasPressedLast) {
    const auto request = HalfWatchedFilm();
    const auto wrong = request.selectedItem, right = request.container->Children().back();
    ASSERT_NE(wrong->Address(), right->Address());
    const std::pair<const char*, std::size_t> steps[] = {
        {"/library/metadata/**", 2},  // for how far the film was watched, and for its list
        {"POST /playQueues", 1},
    };
    for (const auto& [step, requests] : steps) {
        starts.clear();
        attic.ClearLog();
        attic.Disturb(step, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        const auto first = PlayOnDeckVideoAsync(Page(), wrong, "test");
        ASSERT_TRUE(Eventually([&] { return attic.Log(step).size() == requests; })) << step;
        const auto last = PlayOnDeckVideoAsync(Page(), right, "test");
        EXPECT_FALSE(Await(PlayOnDeckVideoAsync(Page(), right, "test"))) << "a second press for the same film";
        ASSERT_TRUE(Eventually([&] { return attic.Log(step).size() == 2 * requests; })) << step;
        attic.EndDisturbances();
        attic.Release();
        EXPECT_THROW(Await(first), Async::OperationCanceled) << step;
        EXPECT_TRUE(Await(last)) << step;
        ASSERT_EQ(starts.size(), 1u) << step;
        EXPECT_EQ(starts[0].queue->SelectedItem()->Address(), right->Address()) << step;
        Page().GoBack();
        ApplicationPlayQueueManager::Current()->ResetCurrentPlayQueue(MediaType::Video);
    }
}

TEST_F(PlayMediaTest, PlaysALinkAlsoWhenTheUserGoesOn) {
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    attic.Disturb("POST /playQueues", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto start = PlayMediaAsync(Page(), request, PagePlayMediaFlag::FromOutside);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("POST /playQueues").empty(); }));
    Press("Movies");
    attic.Release();
    EXPECT_TRUE(Await(start));
    EXPECT_EQ(starts.size(), 1);
}

TEST_F(PlayMediaTest, SaysWhatFails) {
    attic.On("/playQueues", HttpAnswer{.status = 500});
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    const auto start = PlayMediaAsync(Page(), request);
    ASSERT_TRUE(Shows("Error creating a new Play Queue"));
    Press("OK");
    EXPECT_FALSE(Await(start));

    attic.On("/library/**", HttpAnswer{.status = 500});
    const auto onDeck = PlayOnDeckVideoAsync(Page(), request.selectedItem, "test");
    ASSERT_TRUE(Shows("Error playing video"));
    EXPECT_FALSE(Page().ProgressBar()->IsBusy());
    Press("OK");
    EXPECT_FALSE(Await(onDeck));
    EXPECT_TRUE(starts.empty());
}

TEST_F(PlayMediaTest, PlaysWhatAControllerSends) {
    const auto request = HalfWatchedFilm();
    const auto target = [] { return dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current()); };
    Await(target()->PlayVideoAsync(request.container, request.selectedItem, 1, 7min));
    ASSERT_TRUE(IsPlaying(1));
    EXPECT_EQ(starts[0].queue->GetChosenMediaIndex(*starts[0].queue->SelectedItem()), 1);
    EXPECT_EQ(starts[0].viewOffset, 7min);
    EXPECT_EQ(starts[0].playbackOrigin, "companion");

    const auto queue = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/playQueues/1"));
    Await(target()->PlayQueueAsync(queue, queue->Children().back(), MediaType::Video, {}, 0ms));
    ASSERT_TRUE(IsPlaying(2));
    EXPECT_EQ(starts[1].queue->SelectedItem(), queue->Children().back());
    EXPECT_EQ(ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video), starts[1].queue);
}

TEST_F(PlayMediaTest, AsksNoMoreOnceAControllerPlaysSomethingElse) {
    auto* queues = ApplicationPlayQueueManager::Current();
    const auto target = [] { return dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current()); };
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    for (const bool isInPlayer : {false, true}) {
        starts.clear();
        const auto made = Await(queues->CreatePlayQueueAsync(request));
        Await(queues->AddToPlayQueueAsync(made, request.selectedItem, false, PlayQueueManager::Place::Next));
        const auto start = PlayMediaAsync(Page(), request);
        ASSERT_TRUE(Shows("Video Play Queue")) << isInPlayer;

        Await(target()->PlayVideoAsync(request.container, request.container->Children().back(), {}, 7min));
        EXPECT_TRUE(Eventually([&] { return start.IsDone(); })) << "The request of a controller is no second press";
        ASSERT_TRUE(Shows("Video Play Queue")) << "the question is about the film of the controller now";
        const auto queue = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/playQueues/1"));
        Await(target()->PlayQueueAsync(queue, queue->Children().back(), MediaType::Video, {}, 0ms));
        ASSERT_TRUE(IsPlaying(1));
        EXPECT_TRUE(Eventually([] { return !Dialogs::Current()->Shown(); })) << isInPlayer;
    }
}

TEST_F(PlayMediaTest, LeavesNoQuestionOverTheFilmOfAController) {
    const auto request = HalfWatchedFilm();
    const auto question = Dialogs::AskAsync(SimpleYesNoDialog("Delete Media", "Really?"));
    const auto message = ShowSimpleDialogAsync("Error", "Connection refused");
    const auto notice = ShowNoticeAsync("Please Sign In Again", "Your credentials have expired.");
    ASSERT_TRUE(Shows("Delete Media"));
    Await(dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current())
              ->PlayVideoAsync(request.container, request.selectedItem, {}, 7min));
    ASSERT_TRUE(IsPlaying(1));
    EXPECT_EQ(Await(question), SimpleYesNoDialogOutcome::No);
    Await(message);
    EXPECT_TRUE(Shows("Please Sign In Again")) << "this notice is not about the page";
}

TEST_F(PlayMediaTest, PlaysNothingBehindTheQuestionWhoIsThere) {
    auto request = HalfWatchedFilm();
    request.offset = 0ms;
    std::stop_source answer;
    const auto question = Async::Make<SwitchHomeUserAccountPopup>(SwitchHomeUserAccountPopup::Initiative::User)
                              ->ShowAsync(answer.get_token());
    auto* target = dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current());
    EXPECT_THROW(Await(target->PlayVideoAsync(request.container, request.selectedItem, 1, 0ms)), TavuErrorException);
    EXPECT_FALSE(Await(PlayMediaAsync(Page(), request, {})));

    answer.request_stop();
    ASSERT_TRUE(Eventually([&] { return question.IsDone(); }));
    EXPECT_TRUE(Await(PlayMediaAsync(Page(), request, {})));
    EXPECT_EQ(starts.size(), 1u);
}

TEST_F(PlayMediaTest, PlaysNothingThatTheUserBeforeHasPressed) {
    auto& manager = *TavuServerManager::Current();
    manager.SetMyTavuAccount({.accessToken = "ada", .id = 1}, AccountChange::SignedIn);
    Await(OpenServerAsync(attic.Url().toString(), {}));
    ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
    const auto film = HalfWatchedFilm().selectedItem;
    film->Set("viewOffset", 0);
    attic.ClearLog();
    attic.Disturb("/library/metadata/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto play = PlayOnDeckVideoAsync(Page(), film, "home");
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/library/metadata/**").empty(); }));

    manager.SetMyTavuAccount({.accessToken = "mia", .id = 3, .isRestricted = true}, AccountChange::Switched);
    Await(OpenServerAsync(attic.Url().toString(), {}));
    attic.Release();
    EXPECT_THROW(Await(play), Async::OperationCanceled);
    EXPECT_TRUE(starts.empty());
}

TEST_F(PlayMediaTest, SaysThatTheServerOfATileIsAway) {
    const auto film = HalfWatchedFilm().selectedItem;
    attic.Disturb("/library/metadata/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto play = PlayOnDeckVideoAsync(Page(), film, "home");
    Press("OK");
    EXPECT_FALSE(Await(play));
    EXPECT_TRUE(starts.empty());
}

TEST_F(PlayMediaTest, TakesMediaKeysOnEveryPage) {
    program->process.preferences->RemoteControlPlayItems.Set(true);
    const auto press = [&](int key, Qt::KeyboardModifiers modifiers = {}) {
        QKeyEvent event(QEvent::KeyPress, key, modifiers);  // QTest does not know all of these keys
        QCoreApplication::sendEvent(&Window(), &event);
    };
    const auto tile = dynamic_cast<MainPage&>(Page()).DataSource().Rows()[0]->Tiles()[1];
    Page().FocusItem(tile.get());
    ASSERT_TRUE(
        Eventually([&] { return Window().activeFocusItem()->property("item").value<QObject*>() == tile.get(); }));
    press(Qt::Key_P);
    press(Qt::Key_MediaTogglePlayPause);
    ASSERT_TRUE(IsPlaying(1)) << "the focused tile";
    EXPECT_EQ(starts[0].queue->SelectedItem()->Address(), tile->Item()->Address());
    EXPECT_EQ(starts[0].playbackOrigin, "nowplaying");

    press(Qt::Key_Space);
    press(Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
    press(Qt::Key_AudioRewind);
    press(Qt::Key_ChannelUp);
    press(Qt::Key_MediaPlay);  // the key that ordinary keyboards have
    for (const auto button : {Platform::MediaControls::Button::Play, Platform::MediaControls::Button::Pause})
        emit Platform::MediaControls::Current() -> pressed(button);
    EXPECT_EQ(commands, (QStringList{"toggle", "next", "rewind", "channel up", "toggle", "play", "pause"}));

    auto account = TavuServerManager::Current()->MyTavuAccount();
    account.isLocked = true;
    TavuServerManager::Current()->SetMyTavuAccount(account, AccountChange::Locked);
    commands.clear();
    press(Qt::Key_MediaTogglePlayPause);
    for (const auto button : {Platform::MediaControls::Button::Next, Platform::MediaControls::Button::Pause})
        emit Platform::MediaControls::Current() -> pressed(button);
    EXPECT_EQ(commands, (QStringList{"pause", "pause"})) << "without the PIN, people may only silence what plays";
}

TEST_F(PlayMediaTest, SilencesMusicBeforeAnybodyHasSignedIn) {
    struct Music : IMusicPlayer {
        Music() : IMusicPlayer(Place::ThisDevice) {}
        bool IsAvailable() const override { return false; }  // the server may not have sent its queue yet
        bool IsPlaying() const override { return true; }
        void SetMuted(bool) override {}
        TimelineData GetMediaTimelineData(TimelineDataTargets) const override { return {}; }
        void CarryOut(const PlayerOrder::Any& order) override {
            ++(std::holds_alternative<PlayerOrder::Pause>(order) ? pauses : others);
        }
        int pauses = 0, others = 0;
    } music;
    PageNavigation::SetCurrentPage(nullptr, {});  // as while the first page asks who is watching
    for (const int key : {Qt::Key_MediaTogglePlayPause, Qt::Key_MediaPause, Qt::Key_MediaStop, Qt::Key_MediaNext,
                          Qt::Key_ChannelUp, Qt::Key_Space}) {
        QKeyEvent event(QEvent::KeyPress, key, {});
        QCoreApplication::sendEvent(&Window(), &event);
    }
    EXPECT_EQ(music.pauses, 3);
    EXPECT_EQ(music.others, 0);
}
