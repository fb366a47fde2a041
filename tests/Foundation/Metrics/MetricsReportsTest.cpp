#include "MetricsTest.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/MediaDecision/PartDecision.h>
#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Metrics/MetricsContext.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Metrics/TavuMetricsEventRelayer.h>
#include <Support/Containers.h>

using namespace Tavu;
using namespace std::chrono_literals;
using Mode = TavuMetricsUserInteractionMode;

TEST_F(MetricsTest, FillsAClickFromItsPage) {
    const TavuNet::MetricsRecord page{{"page", "library"}, {"type", "movie"}, {"identifier", "7"}};
    ReportClick({.action = "play", .page = "preplay", .type = "movie"});
    ReportClick({.action = "play", .mode = Mode::Pen}, page);
    ReportClick({.action = "play", .type = "show"}, page);
    ReportItemClick({.action = {}, .page = "home", .context = "onDeck", .mode = Mode::Touch});
    ReportToggleViewClick("library", TavuNet::MetadataType::PhotoAlbum, "all");
    EXPECT_EQ(Told(),
              R"(client:click {"action": "play","page": "preplay","type": "movie"}
client:click {"action": "play","page": "library","type": "movie","mode": "pen","identifier": "7"}
client:click {"action": "play","page": "library","type": "show","identifier": "7"}
client:click {"action": "item","page": "home","context": "onDeck","mode": "touch"}
client:click {"action": "toggleview","page": "library","type": "photo","view": "all"})");
}

TEST_F(MetricsTest, TellsWhatIsPlayed) {
    const auto film = ReadItem(R"(<Video type="movie"><Media videoCodec="h264" audioCodec="aac" container="mkv"
        bitrate="4200"><Part key="/a.mkv"><Stream id="3" streamType="3" selected="1" codec="srt"/></Part></Media></Video>)",
                               "identifier='com.tavuapp.plugins.library'");
    const auto session = ReadItem(R"(<TranscodeSession videoCodec="hevc" videoDecision="transcode" protocol="hls"/>)");
    const auto& media = *film->Media().front();
    PartDecision decision(media.Parts().front(), 0);
    decision.videoQuality = *VideoQuality::Find(VideoQualitySetting::Q4Mbps720p);

    ReportPlaybackItemStart(media, {.offset = 754'400ms, .origin = "preplay"});
    ReportPlaybackItemStart(media,
                            {.decision = &decision, .transcodeSession = session.get(), .reasonIfRestart = "quality"});
    ReportPlaybackItemEnd(90'500ms, "completed");
    ReportPlaybackFailure(media, "No media/ü");
    ReportPlaybackSessionEnd(*film, 2, 91'500ms);
    const std::string item = R"("type": "movie","identifier": "com.tavuapp.plugins.library","serverType": "online",)"
                             R"("connectionType": "remote")";
    EXPECT_EQ(Told(),
              "playback:itemstart {" + item +
                  R"(,"videoDecision": "direct","audioDecision": "direct","container": "mkv","videoCodec": "h264",)"
                  R"("audioCodec": "aac","bitrate": 4200,"context": "preplay","offset": 754})"
                  "\nplayback:itemrestart {" +
                  item +
                  R"(,"videoDecision": "transcode","subtitleDecision": "direct","protocol": "hls","container": "mkv",)"
                  R"("videoCodec": "hevc","subtitleFormat": "srt","bitrate": 4000,"reason": "quality"})"
                  "\nplayback:itemend {\"playbackTime\": 90,\"status\": \"completed\"}"
                  "\nplayback:failure {" +
                  item + R"(,"error": "No%20media%2F%C3%BC"})" +
                  "\nplayback:sessionend {\"playbackCount\": 2,\"playbackTime\": 92," + item + '}');
}

TEST_F(MetricsTest, TellsWhichFeaturesAreUsed) {
    ReportChannelLaunch({});
    ReportSearch("preplay");
    ReportClientUpload(TavuNet::MetadataType::Photo);
    ReportClaimServer();
    EXPECT_EQ(Told(), R"(channel:launch {"identifier": ""}
client:search {"page": "preplay"}
client:upload {"type": "photo"}
client:claimServer)");
}

TEST_F(MetricsTest, PassesOnWhatOthersAnnounce) {
    EventManager events;
    const TavuMetricsEventRelayer relayer(events, manager);
    using enum TavuNet::AccountChange;
    for (const auto change : {Restored, SignedIn, Updated, Locked, Unlocked, Switched, SignedOut})
        emit manager.myTavuAccountChanged(change);
    emit events.preferenceChanged("AudioBoost");  // changed only because another user is signed in
    emit events.preferenceSet("SubtitleSize", 120);
    emit events.preferenceSet("_AppState", 1);

    const auto attic = std::make_shared<TavuNet::TavuServer>("attic");
    attic->version = {1, 2, 3, 4};
    const auto connection = std::make_shared<TavuNet::TavuConnection>(QUrl("https://attic.example"));
    connection->type = TavuNet::TavuConnectionType::Relay;
    connection->ownership = TavuNet::ConnectionOwnership::Owned;
    connection->SetConnectionState(TavuNet::ConnectionState::Available);
    const auto search = manager.BeginServerDiscovery();  // while it runs, only the user chooses a server
    manager.MergeConnection(attic, connection);
    manager.SetPrimaryServer(attic);
    manager.SetPrimaryServer(nullptr);
    EXPECT_EQ(Told(), R"(client:signin {"mode": "password"}
client:switchuser
client:signout
client:setting {"setting": "SubtitleSize","value": 120,"page": "settings"}
client:selectserver {"serverType": "owned","serverVersion": "1.2.3.4","connectionType": "relayed","secure": true,"context": "picker"})");
}

TEST(MetricsContextTest, DescribesTheDevice) {
    using Platform::BatteryReport, Platform::ConnectionProfile;
    using enum BatteryReport::Status;
    struct {
        std::optional<ConnectionProfile> network;
        std::optional<BatteryReport> battery;
        TavuNet::MetricsRecord status;
    } const cases[] = {
        {{}, {}, {{"linkStatus", "offline"}}},
        {ConnectionProfile{.interfaceType = Platform::InterfaceType::Ethernet,
                           .connectivity = Platform::ConnectivityLevel::ConstrainedInternetAccess},
         BatteryReport{NotPresent, {}},
         {{"linkType", "wired"}, {"power", "charged"}}},
        {ConnectionProfile{.interfaceType = Platform::InterfaceType::Cellular,
                           .connectivity = Platform::ConnectivityLevel::LocalAccess},
         BatteryReport{Discharging, 62.5},
         {{"linkType", "cellular"}, {"linkStatus", "offline"}, {"power", "battery"}, {"batteryLevel", 62}}},
        {{}, BatteryReport{Idle, 97}, {{"linkStatus", "offline"}, {"power", "charged"}, {"batteryLevel", 100}}},
    };
    for (const auto& [network, battery, status] : cases)
        EXPECT_EQ(TavuNet::ConvertRequestsToJson({GetDeviceStatus(network, battery)}),
                  TavuNet::ConvertRequestsToJson({status}));
}
