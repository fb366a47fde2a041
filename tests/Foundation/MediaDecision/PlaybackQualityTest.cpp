#include "MediaDecisionTest.h"

#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>
#include <Net/Devices/Addresses.h>
#include <Support/HttpServer.h>

#include <QDir>
#include <QFile>
#include <QHostInfo>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using enum NetworkUsageOptIn;

struct PlaybackQualityTest : MediaDecisionTest {
    PlaybackQualityTest() { allowInsecureConnections = AutoDowngradeToInsecureConnection::Always; }

    static std::shared_ptr<PartDecision> FilmPart(const QByteArray& container = "mkv", const char* server = "attic") {
        const auto film = Item(
            "<Video type='movie' title='Low Tide' key='/library/metadata/7'><Media id='1' bitrate='9000'>"
            "<Part id='2' key='/library/parts/2/film' container='" +
                container + "'><Stream streamType='1' codec='h264' width='1920' height='1080'/></Part></Media></Video>",
            server);
        return Choose(film).parts.at(0);
    }
    static std::shared_ptr<PartDecision> TrackPart(const char* server = "attic") {
        return Choose(Item("<Track type='track' key='/library/metadata/9'><Media bitrate='320'><Part "
                           "container='mpc'/></Media>"
                           "</Track>",
                           server))
            .parts.at(0);
    }

    using Engine = PartPlaybackQualityDecisionEngine;
    std::shared_ptr<Engine> MakeEngine() {
        return Async::Make<Engine>([this](NetworkBehavior behavior) {
            questions.push_back(behavior);
            return Answer(answer);
        });
    }
    static Async::Task<NetworkUsageOptIn> Answer(NetworkUsageOptIn answer) { co_return answer; }
    std::shared_ptr<PartPlaybackQuality> Plan(const std::shared_ptr<PartDecision>& decision) {
        return Await(MakeEngine()->ChooseQualityAsync(decision));
    }

    static QString SourceOf(const std::shared_ptr<PartPlaybackQuality>& plan, const QString& session = "s-1") {
        const auto source = Await(plan->GetMediaSourceAndClientAsync(session, 0ms, {}));
        return source ? source->address : "none";
    }

    Platform::ConnectionProfile& Line() {
        auto& line = network.state.internetConnection;
        return line ? *line : line.emplace();
    }

    NetworkUsageOptIn answer = ProceedWithLimitedQuality;
    std::vector<NetworkBehavior> questions;
};

}  // namespace

TEST_F(PlaybackQualityTest, AsksOnceWhereDataCostMoney) {
    Line().isMetered = true;
    const auto plan = Plan(FilmPart());
    EXPECT_EQ(questions, std::vector{NetworkBehavior::Conservative});
    EXPECT_TRUE(plan->play);
    EXPECT_FALSE(plan->decision->directPlay);
    EXPECT_TRUE(SourceOf(plan).contains("&videoQuality=30&maxVideoBitrate=320&videoResolution=420x240&"))
        << SourceOf(plan).toStdString();
    Plan(FilmPart());
    EXPECT_EQ(questions.size(), 1u) << "the answer is kept";

    const auto track = TrackPart();
    EXPECT_EQ(Plan(track)->settings.musicBitrate, 64);
    EXPECT_TRUE(SourceOf(Plan(track)).contains("&musicBitrate=64&"));

    preferences->UseBandwidthConservativelyOverMeteredNetworks.Set(false);
    EXPECT_TRUE(Plan(FilmPart())->decision->directPlay);
    EXPECT_EQ(questions.size(), 1u);
}

TEST_F(PlaybackQualityTest, SparesTheNetworkWhereNobodyCanBeAskedAndLeavesTheQuestionOpen) {
    Line().isMetered = true;
    EXPECT_EQ(Await(Async::Make<Engine>()->ChooseQualityAsync(TrackPart()))->settings.musicBitrate, 64);
    answer = ProceedWithFullQuality;
    EXPECT_TRUE(Plan(FilmPart())->decision->directPlay);
    EXPECT_EQ(questions.size(), 1u);
}

TEST_F(PlaybackQualityTest, AsksEachTimeAbroad) {
    Line().isRoaming = true;
    const auto engine = MakeEngine();
    for (int part = 0; part < 2; ++part) Await(engine->ChooseQualityAsync(FilmPart()));
    EXPECT_EQ(questions.size(), 1u) << "for one playback";
    Line() = {.isOverDataLimit = true};
    answer = ProceedWithFullQuality;
    EXPECT_TRUE(Plan(FilmPart())->decision->directPlay);
    EXPECT_EQ(questions, (std::vector{NetworkBehavior::OptInRoaming, NetworkBehavior::OptInOverDataLimit}));
    EXPECT_FALSE(preferences->PromptedUserToUseBandwidthConservativelyOverMeteredNetworks());
}

TEST_F(PlaybackQualityTest, PlaysNothingWhenTheUserStops) {
    Line().isRoaming = true;
    answer = Stop;
    attic->ActiveConnection()->type = TavuConnectionType::Remote;
    manager.Publish();
    const auto plan = Plan(FilmPart("webm"));
    EXPECT_EQ(plan->decision->networkLocation, MediaNetworkLocation::Remote);
    EXPECT_FALSE(plan->play);
    EXPECT_EQ(SourceOf(plan), "none");
    answer = ProceedWithLimitedQuality;
    EXPECT_TRUE(SourceOf(Plan(FilmPart("webm"))).contains("&maxVideoBitrate=320&")) << "from afar, too";
}

TEST_F(PlaybackQualityTest, AsksNoChildAndNobodyForWhatIsHere) {
    Line().isMetered = true;
    const MyTavuAccount child{.accessToken = "token", .id = 3, .isRestricted = true, .isInHome = true};
    attic->ActiveConnection()->origin = ConnectionOrigin::MyTavu;  // a child gets no other servers
    manager.SetMyTavuAccount(child);
    preferences->SetAccount(child);
    EXPECT_FALSE(Plan(FilmPart())->decision->directPlay) << "as the parents left it";

    Line().isRoaming = true;
    SetSelfServerPort(32500);
    manager.UpdateSelfServer();
    const auto film =
        ReadItem("<Video type='movie' key='/sync/1/7'><Media><Part key='/sync/1/7/film.mkv'/></Media></Video>", library,
                 TavuClient::FromSelf());
    const auto plan = Plan(Choose(film).parts.at(0));
    EXPECT_THROW(SourceOf(plan), TavuFileNotFoundException);
    QDir().mkpath(storage->BaseFolder() + "/sync/1/7");
    QFile file(storage->BaseFolder() + "/sync/1/7/film.mkv");
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    EXPECT_EQ(QUrl(SourceOf(plan)).toLocalFile(), file.fileName());
    EXPECT_TRUE(questions.empty());
}

TEST_F(PlaybackQualityTest, LeadsToTheFileOrToWhoConvertsIt) {
    attic->ActiveConnection()->accessToken = "secret";
    manager.Publish();
    EXPECT_EQ(SourceOf(Plan(FilmPart())),
              "http://10.0.0.5:32400/library/parts/2/film?X-Tavu-Token=secret&X-Tavu-Client-Identifier=desk-1");
    const QString converted = SourceOf(Plan(FilmPart("webm")));
    EXPECT_TRUE(
        converted.startsWith("http://10.0.0.5:32400/video/:/transcode/universal/start.m3u8?session=s-1&path=%2F"))
        << converted.toStdString();

    // The item was sent over the old connection, but it plays over the one that is active now.
    const auto old = FilmPart();
    const auto moved = std::make_shared<TavuConnection>(QUrl("http://10.0.0.9:32400"));
    moved->SetConnectionState(ConnectionState::Available);
    moved->SetIdentified(true);
    attic->AddOrReplaceConnection(moved);
    attic->TrySetActiveConnection(moved);
    manager.Publish();
    EXPECT_TRUE(SourceOf(Plan(old)).startsWith("http://10.0.0.9:32400/library/parts/2/film?"));

    AddServer("cellar", "http://10.0.0.7:32400", "0.9.12.0", Capability::AudioTranscoder);
    EXPECT_FALSE(SourceOf(Plan(TrackPart())).contains("musicBitrate=256"));
    const auto track = TrackPart("cellar");
    track->musicBitrate.reset();
    EXPECT_TRUE(SourceOf(Plan(track)).contains("&musicBitrate=256&")) << "it knows no original quality";
}

TEST_F(PlaybackQualityTest, PlaysNothingFromThisMachineForAServerElsewhere) {
    const auto play = [&](const QString& host) {
        const auto film = FilmPart();
        film->part->Set("key", "http://" + host + ":631/jobs");
        return SourceOf(Plan(film));
    };
    EXPECT_TRUE(play("203.0.113.7").startsWith("http://203.0.113.7:631/jobs"));
    EXPECT_EQ(play("127.0.0.1"), "none");
    const QString name = QHostInfo::localHostName();
    if (QHostInfo::fromName(name).addresses().isEmpty()) GTEST_SKIP() << "This machine does not know its own name";
    EXPECT_EQ(play(name), "none") << "players look names up themselves";
}

TEST_F(PlaybackQualityTest, AsksAServerThatWasAwayWhetherItIsBack) {
    HttpServer server;
    server.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='den' transcoderVideo='1'/>"));
    const auto den = AddServer("den", server.Url().toString(), "0.9.16.0", Capability::VideoTranscoder);
    manager.Publish();
    const auto film = Item("<Video type='movie' key='/x'><Media><Part container='webm'/></Media></Video>", "den");
    const auto plan = Plan(Choose(film).parts.at(0));
    den->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    EXPECT_TRUE(SourceOf(plan).startsWith(server.Url().toString()));
}

TEST_F(PlaybackQualityTest, TellsNobodyATokenOverAnOpenLine) {
    const auto phone = AddServer("phone", "https://phone.example", "0.9.16.0", {});
    phone->ActiveConnection()->accessToken = "secret";
    manager.Publish();
    const auto clip = [] {
        return Item("<Video type='clip' title='Low Tide' key='/x'><Media><Part container='webm'/></Media></Video>",
                    "phone", "identifier='com.tavuapp.channels.films'");
    };
    EXPECT_EQ(SourceOf(Plan(Choose(clip()).parts.at(0))), "none");
    AddServer("safe", "https://safe.example", "0.9.16.0", Capability::VideoTranscoder);
    manager.RemoveServer(attic);
    EXPECT_TRUE(SourceOf(Plan(Choose(clip()).parts.at(0))).startsWith("https://safe.example/video/:/transcode/"));
}

TEST_F(PlaybackQualityTest, HearsWhatTheServerThinks) {
    HttpServer server;
    AddServer("modern", server.Url().toString(), "0.9.17.0",
              Capability::VideoTranscoder | Capability::StreamingDecision);
    const auto check = [&](const QByteArray& answer) {
        server.On("/video/:/transcode/universal/decision", HttpAnswer::Xml(answer));
        const auto plan = Plan(FilmPart("mkv", "modern"));
        Await(plan->CheckServerMediaDecisionAsync("s-1", MediaSelection::Automatic, 0ms, {}));
        return plan->serverMediaDecision.has_value();
    };
    EXPECT_TRUE(check("<MediaContainer generalDecisionCode='1000'/>"));
    EXPECT_TRUE(server.Log().back().Line().startsWith(
        "GET "
        "/video/:/transcode/universal/decision?session=s-1&path=%2Flibrary%2Fmetadata%2F7&mediaIndex=0&partIndex=0"));
    EXPECT_FALSE(check("<Garbage/>")) << "no answer is no refusal";
    try {
        check("<MediaContainer generalDecisionCode='1000' mdeDecisionCode='3001' mdeDecisionText='Too slow'/>");
        ADD_FAILURE();
    } catch (const TavuServerMediaDecisionErrorException& refusal) {
        EXPECT_STREQ(refusal.what(), "Too slow");
        EXPECT_FALSE(refusal.IsFatal());
    }
    EXPECT_THROW(check("<MediaContainer generalDecisionCode='2000'/>"), TavuServerMediaDecisionErrorException);

    server.ClearLog();
    const auto plan = Plan(FilmPart());  // of a server that makes no decisions
    Await(plan->CheckServerMediaDecisionAsync("s-1", MediaSelection::Automatic, 0ms, {}));
    EXPECT_TRUE(server.Log().empty());
}
