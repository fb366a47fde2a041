#include <App/Popups/Toast.h>
#include <App/Views/Video/Playback/VideoSubtitles.h>
#include <Foundation/MediaDecision/MediaDecisionTest.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// A player whose position the test sets.
class StandingPlayer : public VideoPlayer {
public:
    void Open(Source) override {}
    void Play() override { SetState(PlayerState::Playing); }
    void Pause() override { SetState(PlayerState::Paused); }
    void Stop() override { SetState(PlayerState::Stopped); }
    Async::Task<bool> SeekAsync(std::chrono::milliseconds to) override {
        position = to;
        emit seekCompleted();
        return Async::Completion<bool>().Awaited();
    }
    PlayerState State() const override { return state_; }
    std::chrono::milliseconds Position() const override { return position; }
    std::chrono::milliseconds Duration() const override { return 2h; }
    bool CanSeek() const override { return true; }
    double BufferingProgress() const override { return 1; }
    double Volume() const override { return 1; }
    void SetVolume(double) override {}
    bool IsMuted() const override { return false; }
    void SetMuted(bool) override {}
    int SelectedAudioTrack() const override { return -1; }
    void SelectAudioTrack(int) override {}
    void SelectSubtitles(std::optional<int>) override {}
    void ShowSubtitles(const QString&) override {}

    std::chrono::milliseconds position = 60s;

private:
    void SetState(PlayerState state) {
        state_ = state;
        emit stateChanged();
    }
    PlayerState state_ = PlayerState::Paused;
};

/// A film whose subtitles a server converts while it plays.
struct VideoSubtitlesTest : MediaDecisionTest {
    VideoSubtitlesTest() {
        AddServer("cellar", server.Url().toString(), "3.2.0.14", Capability::SubtitlesTranscoder);
        const auto film = Item(
            "<Video type='movie' title='Low Tide' key='/library/metadata/7'><Media><Part id='2' key='/parts/2' "
            "container='mkv'><Stream streamType='1' codec='h264'/><Stream streamType='3' codec='srt' selected='1' "
            "id='5'/></Part></Media></Video>",
            "cellar");
        const auto decision = std::make_shared<PartDecision>(film->Media().at(0)->Parts().at(0), 0);
        decision->directPlay = true;
        decision->subtitles = SubtitleDecision::Sidecar;
        part = Async::Make<PartPlaybackQuality>(decision);
    }

    bool Shows(const QString& text) {
        return Eventually([&] { return subtitles->Text() == text; });
    }
    QByteArray LastRequest(const char* what) {
        const auto log = server.Log(QString("/subtitles/:/transcode/universal/") + what);
        return log.empty() ? QByteArray() : log.back().target;
    }

    static constexpr char start[] = "/subtitles/:/transcode/universal/start";

    Async::ManualClock clock;
    HttpServer server;
    std::shared_ptr<PartPlaybackQuality> part;
    StandingPlayer player;
    const std::shared_ptr<VideoSubtitles> subtitles = Async::Make<VideoSubtitles>(player);
};

const QByteArray filmTexts =
    "WEBVTT\n\n01:01.000 --> 01:03.000\nWho is there?\n\n01:02.000 --> 01:04.000\nNobody.\n\n"
    "10:00.000 --> 10:02.000\nLate";

}  // namespace

TEST_F(VideoSubtitlesTest, StandInThePictureWhileSomebodySpeaks) {
    server.On(start, HttpAnswer{.body = filmTexts});
    subtitles->Start(part, "", 0s);
    ASSERT_TRUE(Eventually([&] { return !LastRequest("start").isEmpty(); }));
    EXPECT_TRUE(LastRequest("start").contains("offset=60")) << LastRequest("start").toStdString();
    EXPECT_FALSE(subtitles->StandaloneSession().isEmpty());

    player.position = 601s;
    player.Pause();
    ASSERT_TRUE(Shows("Late")) << "the last cue has no blank line after it";
    player.position = 61s;
    player.Pause();
    EXPECT_EQ(subtitles->Text(), "Who is there?");
    player.Play();
    const auto advance = [&](std::chrono::milliseconds film) {
        player.position += film;
        clock.Advance(1s);
    };
    advance(960ms);  // the player reports the picture before
    EXPECT_TRUE(Shows("Who is there?\nNobody."));
    advance(40ms);
    EXPECT_EQ(subtitles->Text(), "Who is there?\nNobody.") << "the film stands still";
    advance(1s);
    EXPECT_TRUE(Shows("Nobody."));
    advance(1s);
    EXPECT_TRUE(Shows(""));

    server.ClearLog();
    server.Disturb(start, [](HttpAnswer& answer) { answer.haltAfter = filmTexts.indexOf("10:00"); });
    const auto asksAfterSeek = [&](std::chrono::seconds position) {
        static_cast<void>(player.SeekAsync(position));
        clock.Advance(VideoSubtitles::SeekPause);
        const QByteArray offset = "offset=" + QByteArray::number(qint64(position.count()));
        return Eventually([&] { return LastRequest("start").contains(offset); });
    };
    EXPECT_TRUE(asksAfterSeek(10s)) << "the server did not convert this part";
    EXPECT_TRUE(asksAfterSeek(300s)) << "the new conversion has not got there, though the first one had";
    EXPECT_EQ(LastRequest("stop"), "") << "the server goes on with the same session";
    Await(subtitles->StopAsync());
    EXPECT_FALSE(LastRequest("stop").isEmpty());
    EXPECT_EQ(subtitles->StandaloneSession(), "");
}

TEST_F(VideoSubtitlesTest, ComeFromTheFileWhenThePlayerReadsThem) {
    emit player.subtitleTextChanged("Who is there?\n");
    EXPECT_EQ(subtitles->Text(), "Who is there?");
    Await(subtitles->StopAsync());
    EXPECT_EQ(subtitles->Text(), "Who is there?") << "only what the server sends has ended";
    emit player.subtitleTextChanged({});
    EXPECT_EQ(subtitles->Text(), "");
}

TEST_F(VideoSubtitlesTest, TellThatTheServerHasNone) {
    const auto toast = Async::Make<Toast>(clock);
    server.On(start, HttpAnswer{.status = 404});
    subtitles->Start(part, "", 0s);
    EXPECT_TRUE(Eventually([&] { return toast->Messages()->rowCount() == 1; }));
}

TEST_F(VideoSubtitlesTest, AreAskedForAgainAfterAPause) {
    struct ShortClock : Async::Clock {
        Async::Task<> DelayAsync(std::chrono::milliseconds time, std::stop_token token) override {
            EXPECT_EQ(time, VideoSubtitles::RetryPause);
            return Async::Delay(1ms, token);
        }
    } shortClock;
    const auto patient = Async::Make<VideoSubtitles>(player, shortClock);
    std::atomic<int> requests = 0;
    server.On(start, [&](const HttpRequest&) -> HttpAnswer {
        switch (++requests) {
            case 1: return {.status = 400};
            case 2: return {.hangsUp = true};
            case 3: return {.body = filmTexts, .cutAfter = 20};
            default: return {.body = filmTexts};
        }
    });
    player.position = 61s;
    patient->Start(part, "", 0s);
    EXPECT_TRUE(Eventually([&] { return patient->Text() == "Who is there?"; }));
    EXPECT_EQ(requests, 4);
}
