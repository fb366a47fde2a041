#include "ScriptedPlayer.h"

#include <App/Popups/Dialogs.h>
#include <App/Views/Video/VideoMediaControls.h>
#include <App/Views/Video/VideoPlayerFacet.h>
#include <App/Views/Video/VideoPlayerInteractiveViewModel.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/ThisPlayer/PlayerRequestHandler.h>
#include <Platform/Desktop/ScreenSaver.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/FakeNetwork.h>

#include <QScopeGuard>
#include <QTest>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;
using Cause = PlayerError::Cause;

namespace {

/// A page without a view.
class PlayerPage : public IPageBase, public ITimelineDataGenerator {
public:
    explicit PlayerPage(const std::shared_ptr<VideoPlayerFacet>& facet) : facet_(facet) {
        facet->SetPage(this);
        PageNavigation::SetCurrentPage(this, {});
    }
    ~PlayerPage() override {
        facet_->SetPage(nullptr);
        PageNavigation::SetCurrentPage(nullptr, {});
    }

    bool IsInPage() const override { return true; }
    LayoutAwareState LayoutState() const override { return LayoutAwareState::None; }
    QObject* UntypedDataSource() const override { return data.get(); }
    std::optional<NavigationPage> Kind() const override { return NavigationPage::VideoPlayerPage; }
    std::vector<std::shared_ptr<PageFacet>> Facets() const override { return {facet_}; }
    Async::Task<bool> NavigateSafelyAsync(NavigationPage, NavigationParameter) override {
        return []() -> Async::Task<bool> { co_return false; }();
    }
    void GoBack() override { ++returns; }
    Async::Scope& PageScope() override { return scope_; }
    TimelineDataContainer GetTimelineData(TimelineDataTargets targets) override {
        return {.location = PlayerLocation::FullScreenVideo, .video = facet_->GetMediaTimelineData(targets)};
    }

    const std::shared_ptr<VideoPlayerPageDataSource> data = Async::Make<VideoPlayerPageDataSource>();
    int returns = 0;

private:
    const std::shared_ptr<VideoPlayerFacet> facet_;
    Async::Scope scope_{{}};
};

struct VideoPlayerFacetTest : testing::Test {
    VideoPlayerFacetTest() {
        clock.Run();
        const auto attic = std::make_shared<TavuServer>(server.Identifier());
        attic->isOnOurNetwork = true;
        const auto connection = std::make_shared<TavuConnection>(server.Url());
        connection->ownership = ConnectionOwnership::Owned;
        attic->AddOrReplaceConnection(connection);
        process.serverManager->AddServer(attic);
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        process.serverManager->Publish();
        facet->OnNavigatedTo(NavigationMode::New, page);
    }
    ~VideoPlayerFacetTest() override {
        facet->OnNavigatedFrom(NavigationMode::Back, page);
        dialogs->CloseAll();
        for (const auto& coroutine : process.End()) ADD_FAILURE() << coroutine << " still waits";
    }

    /// Parameters for a queue of the items at `address`. The item at `selected` is played first.
    PlayQueuePageNavigationParams Queue(const QString& address, std::optional<int> selected = {}) {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto container = Await(client->GetContainerAsync(address));
        const auto item = container->Children().at(std::size_t(selected.value_or(0)));
        const auto queue =
            Await(queues->CreatePlayQueueAsync({.container = container, .selectedItem = item, .origin = "preplay"}));
        return {.queue = queue, .playbackOrigin = "preplay"};
    }
    /// The address of the film with this title.
    QString Find(const QString& title) {
        const auto films =
            Await(TavuClient::FromServer(server.Identifier())->GetContainerAsync("/library/sections/1/all"));
        const auto found = std::ranges::find(films->Children(), title, &TavuItem::GetTitle);
        return found == films->Children().end() ? QString() : (*found)->Address();
    }
    /// Parameters for a queue of the first season of a show.
    PlayQueuePageNavigationParams Season(std::optional<int> selected = {}) {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto shows = Await(client->GetContainerAsync("/library/sections/2/all"));
        const auto seasons = Await(client->GetContainerAsync(shows->Children().at(0)->Address()));
        return Queue(seasons->Children().at(0)->Address(), selected);
    }
    void Open(PlayQueuePageNavigationParams parameter) {
        Await(page.data->LoadStateAsync(std::move(parameter), {}));
        page.data->OnLoadedState();
        const auto before = player->sources.size();
        facet->OnLoadedState();
        ASSERT_TRUE(Eventually([&] { return player->sources.size() > before; }));
    }
    void Order(PlayerOrder::Any order) { Await(facet->ObeyAsync(std::move(order))); }
    bool OpensAgain(std::size_t count) {
        return Eventually([&] { return player->sources.size() == count; });
    }

    /// The line of the menu that is ticked.
    std::optional<VideoQualitySetting> MarkedQuality() const {
        const auto& lines = *page.data->Qualities();
        for (int row = 0; row < lines.Count(); ++row)
            if (lines[row]->IsSelected()) return lines[row]->Quality().id;
        return {};
    }

    Async::ManualClock clock;  ///< runs by itself, and can also be turned forward
    Process process{ProcessRole::Window, LogIdentifier::Tavu};
    StandIn::MediaServer server;
    const std::shared_ptr<Dialogs> dialogs = Async::Make<Dialogs>();
    const std::shared_ptr<ApplicationPlayQueueManager> queues =
        Async::Make<ApplicationPlayQueueManager>(*process.preferences, *process.serverManager);
    const std::shared_ptr<PlayerRequestHandler> endpoint =
        Async::Make<PlayerRequestHandler>(PlayerRequestHandler::Dependencies{
            *process.preferences, *process.serverManager, process.events, process.lifetime, Async::Clock::Current()});
    const std::shared_ptr<ScriptedPlayer> player = Async::Make<ScriptedPlayer>();
    const std::shared_ptr<VideoPlayerFacet> facet = Async::Make<VideoPlayerFacet>([this] { return player; });
    PlayerPage page{facet};
};

}  // namespace

/// The keys of a page that has just opened can come before its load.
TEST_F(VideoPlayerFacetTest, ObeysBeforeItKnowsItsFilm) {
    const auto season = Season(1);
    const PlayerOrder::Any orders[] = {PlayerOrder::SkipNext(),    PlayerOrder::SkipPrevious(),
                                       PlayerOrder::StepForward(), PlayerOrder::SeekTo{1min},
                                       PlayerOrder::Pause(),       PlayerOrder::Play()};
    for (const auto& order : orders) Await(facet->ObeyAsync(order));
    EXPECT_FALSE(facet->CanSkipNext());
    Open(season);
    EXPECT_EQ(page.data->GetItem()->GetTitle(), season.queue->SelectedItem()->GetTitle());
    EXPECT_TRUE(facet->CanSkipNext());
}

TEST_F(VideoPlayerFacetTest, PlaysAFilmInTwoParts) {
    auto parameter = Queue(Find("Overwinter"));
    parameter.viewOffset = 70min;  // in the second part
    Open(parameter);
    EXPECT_EQ(player->Last().startPosition, 12min);
    player->Begin(58min);
    EXPECT_EQ(player->State(), PlayerState::Playing);

    parameter.viewOffset = 0ms;
    Await(facet->ChangeCurrentItemAsync(parameter));
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(58min);
    bool hasPaused = false;
    {
        const QObject border;
        facet->connect(facet.get(), &VideoPlayerFacet::changed, &border, [&] { hasPaused |= !facet->IsPlaying(); });
        player->End();
        ASSERT_TRUE(OpensAgain(3));
    }
    EXPECT_FALSE(hasPaused) << "the controls would show";
    EXPECT_TRUE(server.Log("/:/scrobble").empty()) << "only the first of two parts was played";
    player->Begin(58min);
    player->PlayTo(20min);
    EXPECT_EQ(page.data->initialPosition, 78min);
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Server)->position, 78min);
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Controller)->position, 20min);
    player->End();
    EXPECT_TRUE(Eventually([&] { return !server.Log("/:/scrobble").empty(); }));
    EXPECT_TRUE(Eventually([&] { return page.returns == 1; })) << "nothing else is in the queue";
}

TEST_F(VideoPlayerFacetTest, SeeksFromOneFileOfAFilmToTheOther) {
    Open(Queue(Find("Overwinter")));
    player->Begin(58min);
    Order(PlayerOrder::SeekTo{70min});
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().startPosition, 12min);
    player->Begin(58min);
    EXPECT_EQ(facet->Position(), 70min);
    EXPECT_EQ(facet->Duration(), 116min);
    using enum PlayerOrder::SeekTo::Origin;
    Order(PlayerOrder::SeekTo{80min, Part});
    EXPECT_EQ(player->Position(), 22min) << "this controller knows only the whole film";
    Order(PlayerOrder::SeekTo{4s, Part});
    EXPECT_EQ(player->Position(), 4s);
    Order(PlayerOrder::StepBack());
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_EQ(player->Last().startPosition, 58min - 6s);
    player->Begin(58min);
    Order(PlayerOrder::SeekTo{200min});
    EXPECT_EQ(player->Position(), 58min - 6s) << "the film is shorter";
    player->End();
    ASSERT_TRUE(OpensAgain(4));
    player->Begin(58min);
    Order(PlayerOrder::SeekTo{10min});
    ASSERT_TRUE(OpensAgain(5));
    EXPECT_EQ(player->Last().startPosition, 10min);
    EXPECT_EQ(facet->Position(), 10min) << "also while the file opens";
    Await(TimelineSenderManager::Current()->TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {}));
    const auto isEnd = [](const auto& request) { return request.target.contains("state=stopped"); };
    EXPECT_TRUE(std::ranges::none_of(server.Log("/:/timeline"), isEnd)) << "the film goes on";
}

TEST_F(VideoPlayerFacetTest, StepsToTheEndWhenLittleIsLeft) {
    Open(Queue(Find("Dust Choir")));
    player->Begin(131min);
    player->PlayTo(131min - 10s);
    Order(PlayerOrder::StepForward());
    EXPECT_EQ(player->Position(), 131min - 1s);
    player->PlayTo(131min - 500ms);
    Order(PlayerOrder::StepForward());
    EXPECT_EQ(player->Position(), 131min - 500ms) << "and never back";
}

TEST_F(VideoPlayerFacetTest, KnowsThePlaceInAPartBetterThanTheServer) {
    Open(Queue(Find("Overwinter")));  // the server says that it has two parts of 58 minutes
    player->Begin(61min);
    player->PlayTo(60min);
    page.data->ChooseAudioStream(1);
    EXPECT_TRUE(Eventually([&] { return player->SelectedAudioTrack() == 1; }));
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().startPosition, 60min) << "still in the first part";
    page.data->ChooseQuality(0);
    ASSERT_TRUE(OpensAgain(3));
    player->Begin(61min);
    player->End();
    ASSERT_TRUE(OpensAgain(4));
    EXPECT_EQ(player->Last().audioTrack, 1) << "the language was chosen for the whole film";

    auto parameter = Queue(Find("Overwinter"));
    parameter.viewOffset = 110min;
    Await(facet->ChangeCurrentItemAsync(parameter));
    ASSERT_TRUE(OpensAgain(5));
    player->Begin(30min);  // the part ends before the position where it should start
    ASSERT_TRUE(OpensAgain(6));
    EXPECT_EQ(player->Last().startPosition, 30min - 5s)
        << "the part is played from shortly before its end, not skipped";
}

TEST_F(VideoPlayerFacetTest, DoesNotTakeAFileThatIsCutOffForAFilmThatWasSeen) {
    const auto endAt = [&](std::chrono::milliseconds position) {
        player->Begin(97min);
        player->PlayTo(position);
        player->SetState(PlayerState::Stopped);
        emit player->ended();
    };
    Open(Queue(Find("After the Salt")));
    endAt(30min);
    ASSERT_TRUE(page.data->ModelessMessage());
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nThe file ends early");
    EXPECT_EQ(page.data->GetItem()->ViewOffset(), 30min) << "the film resumes there the next time";
    EXPECT_EQ(page.returns, 0) << "the page stays open and shows the reason";

    Order(PlayerOrder::Play());
    ASSERT_TRUE(OpensAgain(2));
    endAt(94min);
    EXPECT_TRUE(Eventually([&] { return !server.Log("/:/scrobble").empty(); }))
        << "the film counts as watched: only its duration is a little wrong";
    EXPECT_EQ(server.Log("/:/scrobble").size(), 1u);
}

TEST_F(VideoPlayerFacetTest, FindsAnotherWayWhenSomethingFails) {
    Open(Queue(Find("After the Salt")));
    const QUrl file = player->Last().address;
    EXPECT_TRUE(file.path().startsWith("/library/parts/")) << file.toString().toStdString();
    player->Begin(97min);
    player->PlayTo(30min);
    player->Fail(Cause::ConnectionLost);
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().address.path(), file.path()) << "a lost connection says nothing against the file";
    EXPECT_EQ(player->Last().startPosition, 30min);

    player->Fail(Cause::Damaged);
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_TRUE(player->Last().address.path().contains("/transcode/"))
        << player->Last().address.toString().toStdString();
    EXPECT_EQ(player->Last().startPosition, 30min);
    EXPECT_FALSE(page.data->ModelessMessage());

    player->Fail(Cause::UnknownFormat);
    const auto hasFailed = [&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); };
    ASSERT_TRUE(Eventually(hasFailed));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nThe file ends early or is damaged");
    EXPECT_EQ(player->sources.size(), 3u);
    EXPECT_EQ(page.returns, 0) << "the page stays open and shows the reason";
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Controller)->playState, TimelineState::Error);

    Order(PlayerOrder::Play());  // the user tries again
    ASSERT_TRUE(OpensAgain(4));
    EXPECT_EQ(player->Last().startPosition, 30min);
    EXPECT_FALSE(page.data->ModelessMessage());

    player->Fail(Cause::FileNotFound);
    ASSERT_TRUE(Eventually(hasFailed));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nThe file is no longer on Attic");
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Controller)->status, "The file is no longer on Attic");
}

TEST_F(VideoPlayerFacetTest, KeepsThePlaceOfAFilmThatFails) {
    const auto isToldOfFailureAt = [&](std::chrono::milliseconds place) {
        const QByteArray time = "&time=" + QByteArray::number(qint64(place.count())) + '&';
        return Eventually([&] {
            const auto log = server.Log("/:/timeline");
            return !log.empty() && log.back().target.contains("state=error") && log.back().target.contains(time);
        });
    };
    const auto parameter = Queue(Find("The Salt Lantern"));
    const auto before = parameter.queue->SelectedItem()->ViewOffset();
    ASSERT_GT(before, 30min);
    Open(parameter);
    player->Fail(Cause::FileNotFound);  // before its first picture
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); }));
    EXPECT_TRUE(isToldOfFailureAt(before));

    Order(PlayerOrder::Play());
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(112min);
    player->PlayTo(50min);
    player->SetState(PlayerState::Stopped);
    emit player->ended();
    EXPECT_TRUE(isToldOfFailureAt(50min)) << "the file ends early";
    for (const auto& timeline : server.Log("/:/timeline"))
        EXPECT_TRUE(timeline.target.contains("&time=")) << "the server would begin at 0:00: " << timeline.target.data();
}

TEST_F(VideoPlayerFacetTest, GoesOnWhenItsServerWasAwayForAMoment) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    // A converted film can only be tried in one other way.
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(97min);
    player->PlayTo(30min);
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    player->Fail(Cause::ServerNotFound);
    EXPECT_TRUE(Eventually([&] { return server.Log("/").size() >= 2; }));
    EXPECT_EQ(player->sources.size(), 2u);
    ASSERT_TRUE(page.data->ModelessMessage());
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "Buffering…");
    EXPECT_EQ(facet->State(), PlayerState::Buffering);
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Server)->playState, TimelineState::Buffering);
    Order(PlayerOrder::TogglePlayPause());
    EXPECT_EQ(facet->State(), PlayerState::Paused);
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Controller)->playState, TimelineState::Paused);
    server.EndDisturbances();
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_FALSE(page.data->ModelessMessage());
    EXPECT_EQ(facet->State(), PlayerState::Paused) << "also while the film opens again";
    EXPECT_EQ(facet->GetMediaTimelineData(TimelineDataTarget::Controller)->playState, TimelineState::Paused);
    bool isShownPaused = true;
    const QObject button;
    QObject::connect(facet.get(), &VideoPlayerFacet::changed, &button,
                     [&] { isShownPaused = facet->State() == PlayerState::Paused; });
    Order(PlayerOrder::TogglePlayPause());
    EXPECT_FALSE(isShownPaused);
    Order(PlayerOrder::TogglePlayPause());
    EXPECT_TRUE(isShownPaused);
    player->Begin(97min);
    EXPECT_EQ(player->State(), PlayerState::Paused) << "the user paused the film while it waited for its server";
    Order(PlayerOrder::TogglePlayPause());
    EXPECT_EQ(player->State(), PlayerState::Playing);

    player->PlayTo(50min);
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    player->Fail(Cause::ServerNotFound);
    const auto hasFailed = [&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); };
    EXPECT_TRUE(Eventually([&] {
        clock.Advance(1s);
        return hasFailed();
    })) << "the server does not come back";
    EXPECT_EQ(facet->Position(), 50min);
    EXPECT_EQ(facet->Duration(), 97min);
    page.data->SetModelessMessage({});
    Order(PlayerOrder::Play());
    EXPECT_TRUE(Eventually(hasFailed));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nCan’t reach Attic");
    EXPECT_FALSE(dialogs->Shown());
    EXPECT_EQ(page.returns, 0);
    clock.Advance(1h);
    EXPECT_EQ(player->sources.size(), 3u);
    server.EndDisturbances();
    ASSERT_TRUE(OpensAgain(4)) << "but the page is still open";
    EXPECT_EQ(player->Last().startPosition, 50min);
    EXPECT_FALSE(page.data->ModelessMessage());
}

/// The player itself still waits on the lost connection.
TEST_F(VideoPlayerFacetTest, GoesOnWhenAServerThatDisappearedIsBack) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    player->PlayTo(30min);
    player->isCutOff = true;
    player->SetState(PlayerState::Buffering);
    server.ClearLog();
    const auto wait = [&](std::size_t questions) {
        return Eventually([&] {
            clock.Advance(100ms);
            return server.Log("/").size() >= questions;
        });
    };
    ASSERT_TRUE(wait(3));
    EXPECT_EQ(player->sources.size(), 1u) << "the server is only slow";

    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    server.ClearLog();
    ASSERT_TRUE(wait(6));
    EXPECT_EQ(player->sources.size(), 1u);
    server.EndDisturbances();
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().startPosition, 30min);
}

TEST_F(VideoPlayerFacetTest, LetsTheDisplayTurnOffOnlyWhenNobodyWatches) {
    std::weak_ptr<const int> request;
    const auto restore = qScopeGuard([before = std::exchange(Platform::keepDisplayOnByWindow, [&] {
                                          const auto kept = std::make_shared<const int>();
                                          request = kept;
                                          return kept;
                                      })] { Platform::keepDisplayOnByWindow = before; });
    const auto isOn = [&](bool isOn) { return Eventually([&] { return request.expired() != isOn; }); };
    const auto staysOn = [&](std::chrono::minutes time) {
        clock.Advance(time);
        Async::Home::Settle();
        return !request.expired();
    };
    const auto turnsOff = [&] {
        clock.Advance(5min);
        return isOn(false);
    };
    Open(Queue(Find("Overwinter")));
    EXPECT_TRUE(isOn(true));
    player->Begin(58min);
    EXPECT_TRUE(staysOn(1h));
    Order(PlayerOrder::Pause());
    EXPECT_TRUE(turnsOff()) << "the film is paused";
    Order(PlayerOrder::Play());
    EXPECT_TRUE(isOn(true));
    player->SetState(PlayerState::Buffering);
    EXPECT_TRUE(staysOn(10min));
    player->End();
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(58min);
    EXPECT_TRUE(staysOn(1h));
    player->End();
    EXPECT_TRUE(staysOn(1min)) << "another film may follow";
    EXPECT_TRUE(turnsOff());
}

TEST_F(VideoPlayerFacetTest, AsksAgainWhenTheServerFailsForAMoment) {
    Open(Queue(Find("Overwinter")));
    player->Begin(58min);
    player->End();
    ASSERT_TRUE(OpensAgain(2));
    const QString secondPart = player->Last().address.path();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    player->Fail(Cause::ServerNotFound);
    server.EndDisturbances();
    for (const std::size_t count : {3, 4, 5}) {
        ASSERT_TRUE(OpensAgain(count));
        EXPECT_EQ(player->Last().address.path(), secondPart) << "a lost connection says nothing against the file";
        clock.Advance(6s);
        player->Fail(Cause::ConnectionLost);
    }
    ASSERT_TRUE(OpensAgain(6));
    EXPECT_TRUE(player->Last().address.path().contains("/transcode/"))
        << "after a while the film is tried in another way";
    player->Begin(58min);
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(OpensAgain(7));
    page.data->ChooseQuality(0);
    ASSERT_TRUE(OpensAgain(8));
    EXPECT_EQ(player->Last().address.path(), secondPart) << "after the user's choice, direct play is tried again";
}

TEST_F(VideoPlayerFacetTest, BlamesTheFileWhenItsServerIsThereButCannotConvertIt) {
    Open(Season());
    player->Fail(Cause::UnknownFormat);
    for (const std::size_t count : {2, 3, 4}) {
        ASSERT_TRUE(OpensAgain(count));
        EXPECT_TRUE(player->Last().address.path().contains("/transcode/"));
        player->Fail(Cause::ConnectionLost);
    }
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); }));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nThis file can’t be played");
    EXPECT_EQ(player->sources.size(), 4u);
    EXPECT_TRUE(facet->CanSkipNext()) << "the season goes on with the next episode";
}

TEST_F(VideoPlayerFacetTest, PlaysInTheSameWayHoweverOftenItsServerFails) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    std::size_t count = 2;
    for (const auto place : {30min + 0s, 30min + 5s, 30min + 9s}) {
        ASSERT_TRUE(OpensAgain(count++));
        player->Begin(97min);
        player->PlayTo(place);
        player->Fail(Cause::ConnectionLost);
    }
    ASSERT_TRUE(OpensAgain(count++));
    EXPECT_FALSE(page.data->forceMediaDecision);
    player->Begin(97min);
    player->PlayTo(40min);

    clock.Advance(1min);
    page.data->ChooseQuality(0);
    ASSERT_TRUE(OpensAgain(count++));
    player->Fail(Cause::ConnectionLost);
    ASSERT_TRUE(OpensAgain(count++));
    EXPECT_TRUE(player->Last().address.path().startsWith("/library/parts/"))
        << "the user has chosen the original quality";
}

TEST_F(VideoPlayerFacetTest, ShowsTheQualityThatHasLeftOutTheBestVersion) {
    process.preferences->VideoQuality.Set(VideoQualitySetting::Q3Mbps720p);
    Open(Queue(Find("Eleven Lanterns")));
    EXPECT_EQ(page.data->GetMedia()->GetVideoResolution().ToBroadcastString(), "720p");
    EXPECT_EQ(MarkedQuality(), VideoQualitySetting::Q3Mbps720p);
    page.data->ChooseQuality(0);
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(page.data->GetMedia()->GetVideoResolution().ToBroadcastString(), "4K");
    EXPECT_EQ(MarkedQuality(), VideoQualitySetting::Original);

    process.preferences->VideoQuality.Set(VideoQualitySetting::Q12Mbps1080p);
    Open(Queue(Find("Dust Choir")));
    EXPECT_EQ(MarkedQuality(), VideoQualitySetting::Original) << "its only version is within the limit";
}

TEST_F(VideoPlayerFacetTest, AsksForNoBetterQualityAfterAFailure) {
    const auto bitrate = [&] { return QUrlQuery(player->Last().address).queryItemValue("maxVideoBitrate"); };
    process.preferences->VideoQuality.Set(VideoQualitySetting::Q1500Mbps720p);
    Open(Queue(Find("After the Salt")));
    EXPECT_EQ(bitrate(), "1500");
    clock.Advance(16s);
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(bitrate(), "1500") << "the line was too slow for the first try";
    player->Begin(97min);
    player->PlayTo(30min);
    player->Fail(Cause::ConnectionLost);
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_EQ(bitrate(), "1500");
    player->Begin(97min);
    EXPECT_EQ(MarkedQuality(), VideoQualitySetting::Q1500Mbps720p);

    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(OpensAgain(4));
    player->Begin(97min);
    player->Fail(Cause::ConnectionLost);
    ASSERT_TRUE(OpensAgain(5));
    EXPECT_EQ(bitrate(), "96") << "the user has chosen it";
}

TEST_F(VideoPlayerFacetTest, BlamesNoFileForASlowServer) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(OpensAgain(2));
    clock.Advance(16s);
    ASSERT_TRUE(OpensAgain(3)) << "converted in another way";
    clock.Advance(16s);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); }));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The video failed to play\n\nPlayback failed to start on time");
}

TEST_F(VideoPlayerFacetTest, HasAServerLimitTheQualityOnAMeteredNetwork) {
    const FakeNetwork network({.internetConnection = Platform::ConnectionProfile{.isMetered = true}});
    Await(page.data->LoadStateAsync(Queue(Find("After the Salt")), {}));
    page.data->OnLoadedState();
    facet->OnLoadedState();
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown() != nullptr; }));
    dialogs->Shown()->Answer(int(dialogs->Shown()->commands.indexOf("Play with limited quality")));
    ASSERT_TRUE(OpensAgain(1));
    const QUrl address = player->Last().address;
    EXPECT_TRUE(address.path().contains("/transcode/")) << address.toString().toStdString();
    EXPECT_FALSE(QUrlQuery(address).queryItemValue("session").isEmpty()) << "a server converts nothing without one";
}

TEST_F(VideoPlayerFacetTest, BeginsWhereAControllerSentItBeforeItOpened) {
    Await(page.data->LoadStateAsync(Queue(Find("After the Salt")), {}));
    page.data->OnLoadedState();
    facet->OnLoadedState();
    Order(PlayerOrder::SeekTo{10min});
    ASSERT_TRUE(OpensAgain(1));
    EXPECT_EQ(player->Position(), 10min);
    EXPECT_EQ(facet->Position(), 10min);
}

TEST_F(VideoPlayerFacetTest, PlaysAnotherFilmWithoutTheMessageOfTheLast) {
    Open(Queue(Find("After the Salt")));
    const auto lost = facet->ChangeCurrentItemAsync(Queue(Find("Below Deck Nine")));
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown() != nullptr; }));
    EXPECT_EQ(dialogs->Shown()->content, "Media is inaccessible");
    Await(facet->ChangeCurrentItemAsync(Queue(Find("Overwinter"))));
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_TRUE(Eventually([&] { return !dialogs->Shown(); }));
    EXPECT_EQ(page.returns, 0);
}

TEST_F(VideoPlayerFacetTest, GoesOnWithTheNextEpisode) {
    Open(Season(1));
    const QString second = page.data->Title();
    EXPECT_TRUE(facet->CanSkipNext() && facet->CanSkipPrevious());
    player->Begin(48min);
    page.data->ChooseAudioStream(1);
    EXPECT_TRUE(Eventually([&] { return player->SelectedAudioTrack() == 1; }));
    player->End();
    ASSERT_TRUE(Eventually([&] { return page.data->IsPostPlayShowing(); }));
    EXPECT_TRUE(page.data->PostPlay()->HasCountdown());
    const QString third = page.data->PostPlay()->NextItem()->Item()->GetTitle();
    EXPECT_EQ(player->sources.size(), 1u);
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.status = 503; });
    EXPECT_FALSE(facet->IsPictureOld());
    Order(PlayerOrder::Play());
    EXPECT_TRUE(facet->IsPictureOld()) << "the picture belongs to the previous item";
    EXPECT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }));
    EXPECT_FALSE(dialogs->Shown()) << "the server fails only for a moment";
    server.EndDisturbances();
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_FALSE(page.data->ModelessMessage());
    EXPECT_EQ(page.data->Title(), third);
    EXPECT_EQ(player->Last().audioTrack, 1) << "in the same language";
    EXPECT_FALSE(page.data->IsPostPlayShowing());

    player->Begin(48min);
    EXPECT_FALSE(facet->IsPictureOld());
    Order(PlayerOrder::SkipPrevious());
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_EQ(page.data->Title(), second);

    player->Begin(48min);
    Order(PlayerOrder::SkipNext());
    Order(PlayerOrder::SkipNext());
    ASSERT_TRUE(OpensAgain(4));
    EXPECT_EQ(page.data->GetItem()->Get<int>("index"), 4) << "both skips count";

    player->Begin(48min);
    server.ClearLog();
    server.Disturb("/library/metadata/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Order(PlayerOrder::SkipPrevious());
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/metadata/**").empty(); }));
    Order(PlayerOrder::SkipPrevious());
    server.EndDisturbances();
    server.Release();
    ASSERT_TRUE(OpensAgain(5));
    EXPECT_EQ(page.data->GetItem()->Get<int>("index"), 2) << "the second skip counts while the first is still loading";
}

TEST_F(VideoPlayerFacetTest, BeginsAnEpisodeAgainThatWasSeenToItsEnd) {
    auto parameter = Season();
    parameter.queue =
        std::make_shared<PlayQueue>(AdoptPlayQueue(*parameter.queue->GetContainer()), MediaType::Video,
                                    PlayQueue::Origin{.isLocal = true});  // so no server says where to begin
    Open(parameter);
    player->Begin(48min);
    player->PlayTo(47min);
    Order(PlayerOrder::SkipNext());
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(48min);
    player->PlayTo(20min);
    Order(PlayerOrder::SkipPrevious());
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_EQ(player->Last().startPosition, 0ms);
    player->Begin(48min);
    Order(PlayerOrder::SkipNext());
    ASSERT_TRUE(OpensAgain(4));
    EXPECT_EQ(player->Last().startPosition, 20min);
}

TEST_F(VideoPlayerFacetTest, SaysSoWhenTheNextEpisodeTakesLongToCome) {
    Open(Season());
    player->Begin(48min);
    ASSERT_TRUE(Eventually([&] { return page.data->PostPlay() != nullptr; }));
    server.Disturb("/playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    player->End();
    clock.Advance(4s);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "Opening…");
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return page.data->IsPostPlayShowing() && !page.data->ModelessMessage(); }));
}

TEST_F(VideoPlayerFacetTest, SeesThatNothingFollowsAnyMore) {
    Open(Queue("/library/sections/1/all", 0));
    player->Begin(97min);
    ASSERT_TRUE(Eventually([&] { return page.data->PostPlay() != nullptr; }));
    const auto queue = queues->GetPlayQueue(MediaType::Video);
    const auto films = queue->GetContainer()->Children();
    ASSERT_TRUE(facet->CanSkipNext());
    bool isNextShown = true;
    const QObject button;
    QObject::connect(facet.get(), &VideoPlayerFacet::changed, &button, [&] { isNextShown = facet->CanSkipNext(); });
    for (const auto& film : films | std::views::drop(1))
        Await(queues->DeletePlayQueueItemAsync(queue, film->Get<int>("playQueueItemID")));
    EXPECT_FALSE(isNextShown);
}

TEST_F(VideoPlayerFacetTest, LeavesNoFilmOutWhenTheOneThatPlaysIsTakenOut) {
    Open(Queue("/library/sections/1/all", 1));
    player->Begin(97min);
    const auto queue = queues->GetPlayQueue(MediaType::Video);
    const auto films = queue->GetContainer()->Children();
    const auto remove = [&](std::size_t film) {
        Await(queues->DeletePlayQueueItemAsync(queue, films[film]->Get<int>("playQueueItemID")));
    };
    Await(queues->MovePlayQueueItemAsync(queue, films[3]->Get<int>("playQueueItemID"),
                                         films[1]->Get<int>("playQueueItemID")));
    remove(1);
    EXPECT_EQ(player->State(), PlayerState::Playing);
    Order(PlayerOrder::SkipNext());
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(page.data->Title(), films[3]->GetTitle());

    player->Begin(97min);
    remove(3);
    Order(PlayerOrder::SkipPrevious());
    ASSERT_TRUE(OpensAgain(3));
    EXPECT_EQ(page.data->Title(), films[0]->GetTitle());

    player->Begin(97min);
    for (std::size_t film = 4; film < films.size(); ++film) remove(film);
    remove(0);
    EXPECT_TRUE(facet->CanSkipNext());
    EXPECT_FALSE(facet->CanSkipPrevious());
    remove(2);
    EXPECT_FALSE(facet->CanSkipNext());
}

TEST_F(VideoPlayerFacetTest, SaysSoWhenAFilmTakesLongToBegin) {
    Open(Queue(Find("After the Salt")));
    EXPECT_FALSE(page.data->ModelessMessage());
    clock.Advance(4s);
    EXPECT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }))
        << "the user reads that the film is still opening";
    player->Begin(97min);
    EXPECT_FALSE(page.data->ModelessMessage());

    server.Disturb("/video/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    ASSERT_TRUE(Eventually([&] { return !server.Log("/video/:/transcode/universal/decision").empty(); }));
    clock.Advance(4s);
    EXPECT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; })) << "also after a restart";
    server.EndDisturbances();
    server.Release();
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_FALSE(page.data->ModelessMessage());
}

TEST_F(VideoPlayerFacetTest, ExplainsAStall) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    player->PlayTo(1min);
    player->SetState(PlayerState::Buffering);
    clock.Advance(4s);
    const auto isExplained = [&] {
        const auto* message = page.data->ModelessMessage();
        return message && message->Message().startsWith("Your connection to the server is not fast enough");
    };
    ASSERT_TRUE(Eventually(isExplained));
    player->SetState(PlayerState::Playing);
    EXPECT_TRUE(page.data->ModelessMessage()) << "the user needs time to read it, and the next stall follows soon";
    clock.Advance(10s);
    EXPECT_TRUE(Eventually([&] { return !page.data->ModelessMessage(); }));

    player->SetState(PlayerState::Buffering);
    clock.Advance(1min);
    Async::Home::Settle();
    EXPECT_FALSE(isExplained()) << "the user knows it";
}

TEST_F(VideoPlayerFacetTest, NamesTheServerThatHasGoneAwayDuringAStall) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    player->PlayTo(1min);
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    player->SetState(PlayerState::Buffering);
    clock.Advance(4s);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() && page.data->ModelessMessage()->IsError(); }));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "The connection to Attic was lost");
}

TEST_F(VideoPlayerFacetTest, ObeysAServerThatEndsTheSession) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    server.Instruct("timeline?terminationCode=2006&terminationText=Bedtime");
    clock.Advance(2s);
    player->PlayTo(1min);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }));
    EXPECT_EQ(page.data->ModelessMessage()->Message(), "Bedtime");
    player->SetState(PlayerState::Buffering);
    player->SetState(PlayerState::Playing);
    EXPECT_TRUE(page.data->ModelessMessage()) << "the message stays while the buffered data are played";
    player->Fail(Cause::ConnectionLost);
    EXPECT_TRUE(Eventually([&] { return page.returns == 1; }));
    ASSERT_TRUE(dialogs->Shown());
    EXPECT_EQ(dialogs->Shown()->title, "Session terminated by server");
    EXPECT_EQ(player->sources.size(), 1u) << "the film is not tried in another way";
}

TEST_F(VideoPlayerFacetTest, BeginsNothingByItselfAfterAServerHasEndedTheSession) {
    Open(Season());
    player->Begin(48min);
    server.Instruct("timeline?terminationCode=2006&terminationText=Bedtime");
    clock.Advance(2s);
    player->PlayTo(1min);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }));
    player->Fail(Cause::ConnectionLost);
    ASSERT_TRUE(Eventually([&] { return page.data->IsPostPlayShowing(); }));
    EXPECT_FALSE(page.data->PostPlay()->HasCountdown());
    EXPECT_EQ(player->sources.size(), 1u);
}

TEST_F(VideoPlayerFacetTest, GoesOnWhenAServerDecidesWithEveryAnswer) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    Order(PlayerOrder::Pause());
    server.Instruct("timeline?generalDecisionCode=1001&availableBandwidth=2000");
    clock.Advance(2s);
    player->PlayTo(1min);
    ASSERT_TRUE(OpensAgain(2));
    player->Begin(97min);
    EXPECT_EQ(player->State(), PlayerState::Paused) << "nothing starts by itself: the user may be away";
    const auto heard = [&] { return server.Log("/:/timeline").size(); };
    for (const auto position : {20min, 40min, 60min}) {
        const auto before = heard();
        clock.Advance(2min);
        player->PlayTo(position);
        EXPECT_TRUE(Eventually([&] { return heard() > before; }));
    }
    Await(TimelineSenderManager::Current()->TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {}));
    EXPECT_EQ(player->sources.size(), 2u);
    EXPECT_EQ(player->State(), PlayerState::Paused) << "and no restart is pending";
}

TEST_F(VideoPlayerFacetTest, ChangesStreamsAndQualityWhereItIs) {
    Open(Queue(Find("Dust Choir")));
    player->Begin(131min);
    player->PlayTo(10min);
    ASSERT_GT(page.data->AudioStreams()->Count(), 1);
    page.data->ChooseAudioStream((*page.data->AudioStreams())[0]->IsSelected() ? 1 : 0);
    EXPECT_TRUE(Eventually([&] { return player->SelectedAudioTrack() >= 0 || player->sources.size() > 1; }));
    EXPECT_EQ(server.Log("/library/parts/*").size(), 1u);

    EXPECT_TRUE((*page.data->SubtitleStreams())[0]->IsSelected());
    page.data->ChooseQuality(page.data->Qualities()->Count() - 1);
    page.data->ChooseSubtitleStream(1);  // before the film has begun again
    EXPECT_TRUE(Eventually([&] {
        const QUrl& address = player->Last().address;
        return address.path().contains("/transcode/") && !address.query().contains("subtitles=none");
    })) << player->Last().address.toString().toStdString();
    EXPECT_EQ(player->Last().startPosition, 10min);
    EXPECT_TRUE((*page.data->SubtitleStreams())[1]->IsSelected());
    player->Begin(131min);
    Order(PlayerOrder::Stop());
    EXPECT_TRUE(Eventually([&] { return !server.Log("/video/:/transcode/universal/stop").empty(); }));
}

TEST_F(VideoPlayerFacetTest, LeavesSoundAndSubtitlesOfTheFilmAfterATrailer) {
    process.preferences->NumberOfCinemaTrailers.Set(1);
    const QString address = Find("Dust Choir");
    const auto film = Await(TavuClient::FromServer(server.Identifier())->GetContainerAsync(address))->Children()[0];
    const auto media = film->Media().front();
    const auto& streams = media->Parts().front()->Streams();
    const auto subtitles = std::ranges::find(streams, TavuStreamType::Subtitle, &TavuStream::Type);
    ASSERT_NE(subtitles, streams.end());
    Await(SelectStreamAsync(film, media, TavuStreamType::Subtitle, (*subtitles)->Id()));
    server.ClearLog();
    Open(Queue(address));
    ASSERT_EQ(page.data->GetItem()->GetTitle(), "Trailer");
    player->Begin(20s);
    player->End();
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(page.data->GetItem()->GetTitle(), "Dust Choir");
    EXPECT_TRUE(server.Log("/library/parts/*").empty()) << "the selection on the server is not changed";
}

TEST_F(VideoPlayerFacetTest, ClipsFollowOneAnotherWithoutControls) {
    const auto controls = Async::Make<VideoPlayerInteractiveViewModel>(facet);
    const auto leavesControls = [&] {
        clock.Advance(VideoPlayerInteractiveViewModel::AutoHideInterval);
        return Eventually([&] { return !controls->IsInteractive(); });
    };
    Open(Queue(Find("The Salt Lantern") + "/extras", 1));
    player->Begin(20s);
    EXPECT_TRUE(leavesControls());
    bool haveShown = false;
    QObject::connect(controls.get(), &VideoPlayerInteractiveViewModel::isInteractiveChanged,
                     [&] { haveShown |= controls->IsInteractive(); });
    for (const std::size_t clip : {2, 3}) {
        player->End();
        ASSERT_TRUE(OpensAgain(clip));
        player->Begin(20s);
    }
    EXPECT_FALSE(haveShown);
    Order(PlayerOrder::Pause());
    EXPECT_TRUE(controls->IsInteractive()) << "also when another device pauses the clip";
    Order(PlayerOrder::Play());
    EXPECT_TRUE(leavesControls());
    player->Fail(Cause::Damaged);
    EXPECT_TRUE(Eventually([&] { return controls->IsInteractive(); })) << "nothing plays";
}

TEST_F(VideoPlayerFacetTest, TakesTheSoundThatAControllerWants) {
    Open(Queue(Find("Dust Choir")));
    player->Begin(131min);
    player->PlayTo(10min);
    const auto& streams = *page.data->AudioStreams();
    const int wanted = streams[streams[0]->IsSelected() ? 1 : 0]->Id();
    int shown = 0;
    const QObject pageOfFilm;
    QObject::connect(EventManager::Current(), &EventManager::itemStreamChanged, &pageOfFilm,
                     [&](const EventManager::Item& film, TavuStreamType type) {
                         shown = film->Media().front()->Parts().front()->GetSelectedStream(type)->Id();
                     });
    Await(facet->ObeyAsync(PlayerOrder::SetStreams{.audio = wanted}));
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().startPosition, 10min);
    EXPECT_EQ(shown, wanted);
}

TEST_F(VideoPlayerFacetTest, TellsItsServerOnceThatAFilmBegins) {
    const auto count = [&](const char* state) {
        return std::ranges::count_if(server.Log("/:/timeline"),
                                     [=](const auto& request) { return request.target.contains(state); });
    };
    Open(Queue(Find("After the Salt")));
    EXPECT_TRUE(Eventually([&] { return count("state=buffering") == 1; }));
    player->Begin(97min);
    EXPECT_TRUE(Eventually([&] { return count("state=playing") == 1; }));
    EXPECT_EQ(count("state=buffering"), 1);
}

TEST_F(VideoPlayerFacetTest, TellsItsServerThatAFilmWasLeftBeforeItsFirstPicture) {
    const auto isTold = [&](const char* state) {
        const auto log = server.Log("/:/timeline");
        return std::ranges::any_of(log, [=](const auto& request) { return request.target.contains(state); });
    };
    Open(Queue(Find("After the Salt")));
    EXPECT_TRUE(Eventually([&] { return isTold("state=buffering"); }));
    Order(PlayerOrder::Stop());
    EXPECT_TRUE(Eventually([&] { return isTold("state=stopped"); }))
        << "or the server would list it as playing for minutes";
}

TEST_F(VideoPlayerFacetTest, EndsWithAFilmWhatWasWantedOfIt) {
    Open(Queue("/library/sections/1/all", 0));
    player->Begin(97min);
    const auto wanted = page.data->AudioStreams()->Count() > 1 ? (*page.data->AudioStreams())[1]->Id() : 0;
    server.Disturb("/library/parts/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto command = facet->ObeyAsync(PlayerOrder::SetStreams{.audio = wanted});
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/parts/*").empty(); }));
    Order(PlayerOrder::SkipNext());
    ASSERT_TRUE(OpensAgain(2));
    server.EndDisturbances();
    server.Release();
    EXPECT_THROW(Await(command), Async::OperationCanceled) << "the controller learns that it came too late";
    player->Begin(97min);
    EXPECT_EQ(player->sources.size(), 2u) << "the command does not restart the next film";

    player->Fail(Cause::FileNotFound);
    ASSERT_TRUE(Eventually([&] { return page.data->ModelessMessage() != nullptr; }));
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.status = 503; });
    Order(PlayerOrder::SkipNext());
    EXPECT_TRUE(Eventually([&] { return facet->IsPictureOld(); }));
    const auto* message = page.data->ModelessMessage();
    EXPECT_FALSE(message && message->IsError()) << "the error belongs to the previous film";
    server.EndDisturbances();
}

TEST_F(VideoPlayerFacetTest, StopsWhenTheMachineSleeps) {
    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    player->PlayTo(20min);
    process.lifetime.OnSuspending(ExtendedExecution::Denied);
    EXPECT_EQ(player->State(), PlayerState::Stopped);
    const auto isEnd = [](const auto& request) { return request.target.contains("state=stopped"); };
    EXPECT_TRUE(Eventually([&] { return std::ranges::any_of(server.Log("/:/timeline"), isEnd); }));
    facet->OnLoadedState();  // the data of the page may arrive after the suspension
    QTest::qWait(300);       // no signal says that nothing starts
    EXPECT_EQ(player->sources.size(), 1u);

    process.lifetime.OnResuming();
    facet->OnAppResumed();
    ASSERT_TRUE(OpensAgain(2));
    EXPECT_EQ(player->Last().startPosition, 20min);
    player->Begin(97min);
    EXPECT_EQ(player->State(), PlayerState::Paused) << "nothing starts by itself: the user may be away";
}

TEST_F(VideoPlayerFacetTest, ShowsTheDesktopTheTimesOfTheWholeFilm) {
    Platform::MediaControls desktop;
    const auto shown = Async::Make<VideoMediaControls>();
    shown->OnNavigatedTo(NavigationMode::New, page);
    auto inTwoFiles = Queue(Find("Overwinter"));
    inTwoFiles.viewOffset = 70min;
    Open(inTwoFiles);
    player->Begin(58min);
    EXPECT_EQ(desktop.Position() / 1min, 70);
    EXPECT_EQ(desktop.Properties()["Metadata"].toMap()["mpris:length"].toLongLong(), 116 * 60'000'000LL);
    Order(PlayerOrder::Stop());  // or the film would still tell `shown` of its end
    shown->OnNavigatedFrom(NavigationMode::Back, page);
}

TEST_F(VideoPlayerFacetTest, IsSeenInTheDesktopsMediaWidget) {
    Platform::MediaControls desktop;
    const Async::ServiceThread thread("Pictures");
    const auto pictures = Async::Make<PictureStore>(thread, PictureFiles(Platform::CacheFolder() + "/Pictures"));
    const auto shown = Async::Make<VideoMediaControls>();
    shown->OnNavigatedTo(NavigationMode::New, page);
    const auto seen = [&](const char* name) { return desktop.Properties()["Metadata"].toMap()[name].toString(); };

    Open(Queue(Find("After the Salt")));
    player->Begin(97min);
    EXPECT_EQ(desktop.Properties()["PlaybackStatus"], "Playing");
    EXPECT_EQ(seen("xesam:title"), "After the Salt");
    ASSERT_TRUE(Eventually([&] { return !seen("mpris:artUrl").isEmpty(); }));
    const QString art = QUrl(seen("mpris:artUrl")).toLocalFile();
    EXPECT_FALSE(QImage(art).isNull()) << "the desktop gets a file, no address of the server";
    Order(PlayerOrder::Pause());
    EXPECT_EQ(desktop.Properties()["PlaybackStatus"], "Paused");

    auto& manager = *process.serverManager;
    auto account = manager.MyTavuAccount();
    account.isLocked = true;
    manager.SetMyTavuAccount(account, AccountChange::Locked);
    EXPECT_TRUE(desktop.Properties().isEmpty()) << "while the application is locked, another person may be there";
    account.isLocked = false;
    manager.SetMyTavuAccount(account, AccountChange::Unlocked);
    EXPECT_EQ(seen("xesam:title"), "After the Salt");

    Order(PlayerOrder::Stop());
    EXPECT_EQ(desktop.Properties()["PlaybackStatus"], "Stopped") << "the user can resume the film from the widget";
    shown->OnNavigatedFrom(NavigationMode::Back, page);
    EXPECT_TRUE(desktop.Properties().isEmpty());
    EXPECT_TRUE(Eventually([&] { return !QFile::exists(art); })) << "the next user must not find the picture";
}
