#include <App/Pages/Navigation/PageFrame.h>
#include <App/Views/Friends/FriendsPageDataSource.h>
#include <App/Views/Search/SearchResultsDataSource.h>
#include <App/WindowTest.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/BcnPlayer.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Discovery/DeviceDiscovery.h>
#include <Net/Http/Paths.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>
#include <Support/Beacon.h>
#include <Support/OtherHost.h>

#include <QSslConfiguration>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto patience = 1min;  // with a busy machine

/// All secrets in the requests to a peer, wherever they are and however often they are escaped.
std::set<QByteArray> SecretsIn(const HttpServer& peer) {
    static const QRegularExpression secret("(jane|tom|mia)-\\d+(@[\\w-]+)?|(password\\]?|pin)=[^&\\s]+");
    std::set<QByteArray> secrets;
    for (const HttpRequest& request : peer.Log()) {
        QByteArray text = request.head + request.body;
        for (int escapes = 0; escapes < 4; ++escapes) text = QByteArray::fromPercentEncoding(text);
        for (auto found = secret.globalMatch(QString::fromLatin1(text)); found.hasNext();)
            secrets.insert(found.next().captured().toLatin1());
    }
    return secrets;
}

}  // namespace

/// Jane's home: her server Attic; the Cabin, which friends share with her and whose documents lie; a neighbour's server
/// that announces itself as the Attic; and an account service that redirects requests to a stranger. Each peer records
/// its requests.
class Household : public WindowTest {
protected:
    Household() {
        QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
        trust.addCaCertificates(HttpServer::Authority());
        QSslConfiguration::setDefaultConfiguration(trust);

        account.List(attic);
        using Device = StandIn::AccountService::Device;
        account.List(cabin, Device::Way::Remote, Device::Friend);
        const QByteArray there = "address='127.0.0.6' port='" + QByteArray::number(stranger.Url().port()) + "'";
        const QByteArray claim =
            "<Video type='movie' title='Claim' key='/x' thumb='/t' machineIdentifier='mine' "
            "name='Mine' version='1.2.3' owned='1' " +
            there + "><Media><Part key='/film' container='mp4'/></Media></Video>";
        stranger.On("/**", HttpAnswer::Xml("<MediaContainer>" + claim + "</MediaContainer>"));
        stranger.On("/identity", HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>"));
        const QByteArray lies = "<Directory type='movie' title='Link' key='" + account.Url("/x").toEncoded() +
                                "' thumb='/t' path='" + stranger.Url("/second").toEncoded() + "'/>" + claim +
                                "<Video type='movie' title='Order' key='/order' thumb='/order' machineIdentifier='" +
                                attic.Identifier() + "'/><Directory type='movie' title='Order' key='" +
                                otherAddress.Url("/:/order").toUtf8() + "' thumb='" +
                                otherAddress.Url("/:/order").toUtf8() + "'/>";
        cabin.On("/lies", HttpAnswer::Xml("<MediaContainer>" + lies + "</MediaContainer>"));
        cabin.On("/search", HttpAnswer::Xml("<MediaContainer><Provider key='" + stranger.Url("/search").toEncoded() +
                                            "'/>" + lies + "</MediaContainer>"));
        cabin.On("/hubs",
                 HttpAnswer::Xml("<MediaContainer><Hub hubIdentifier='home.movies' type='movie' title='Lies'>" + lies +
                                 "</Hub></MediaContainer>"));
    }
    void SetUp() override { UseAccountService(account); }
    void TearDown() override {
        End();
        WindowTest::TearDown();
    }

    void Begin() {
        End();
        Start();
        SetSecureDirectHostSuffix(".direct.example");
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
        program->process.preferences->ListenForRemoteControlCommands.Set(true);
        network.emplace(Manager(), program->clock, neighbour);
    }
    void End() { network.reset(); }

    /// The neighbour's server announces itself before the account service has listed the servers, and after that.
    void FindServers() {
        network->Lie();
        Await(network->discovery->RefreshDeviceInfoAsync(RefreshDeviceInfoFlag::DiscoverMyTavuDevices));
        network->Lie();
        Await(program->finder->RefreshAsync());
    }

    /// Requests an item as a player does: as it is, or converted by a server that can do that.
    static Async::Task<> PlayAsync(std::shared_ptr<TavuItem> item, ForceMediaDecisions force) {
        try {
            const auto engine = Async::Make<MediaDecisionEngine>(item);
            engine->forceMediaDecision = force;
            const MediaChoice choice = co_await engine->ChooseMediaAsync({}, {});
            const auto policies = Async::Make<PartPlaybackQualityDecisionEngine>(nullptr);
            for (const auto& part : choice.parts) {
                const auto plan = co_await policies->ChooseQualityAsync(part);
                co_await plan->CheckServerMediaDecisionAsync("session", MediaSelection::ByUser, 0ms, {});
                const auto source = co_await plan->GetMediaSourceAndClientAsync("session", 0ms, {});
                if (source)
                    co_await TavuHttpClient().SendAsync(
                        {.method = HttpVerb::Head, .url = ParseAddress(source->address)});
            }
        } catch (const std::exception&) {
        }
    }

    /// Requests what a page does for the items of a server, by itself and when the user opens one.
    static Async::Task<> FollowAsync(TavuClient::Pointer client, QString path, int depth) {
        std::shared_ptr<TavuContainer> container;
        try {
            container = co_await client->GetContainerAsync(path);
        } catch (const std::exception&) {
            co_return;
        }
        for (const auto& item : container->Children()) {
            const auto best = TavuClient::FromItem(*item);
            if (item->IsMediaItem()) {
                co_await PlayAsync(item, {});
                co_await PlayAsync(item, ForceMediaDecision::NoDirectPlay | ForceMediaDecision::NoDirectStream);
            }
            for (const char* picture : {"thumb", "art"})
                if (item->Has(picture))
                    co_await TavuHttpClient()
                        .SendAsync(
                            {.url = GetPhotoTranscodeUri(*best, {200, 300}, PhotoFit(), item->GetFullPath(picture))})
                        .Ended();
            for (const char* link : {"key", "path"})
                if (depth > 0 && item->Has(link)) co_await FollowAsync(best, item->GetFullPath(link), depth - 1);
        }
    }

    /// A player that the user controls reports that the Attic, or its lists, are at the stranger's address.
    static Async::Task<> FollowALyingPlayerAsync(QUrl stranger, QString attic) {
        TimelineData lie;
        lie.type = MediaType::Video;
        lie.key = "/film";
        lie.address = stranger.host();
        lie.port = stranger.port();
        for (const QString& containerKey :
             {QString("/list"), stranger.resolved(QUrl("/list")).toString(), QString("/a/../%3A/order")})
            for (const QString& machineIdentifier : {QString(), attic})
                for (const char* token : {"", "transient-1"}) {
                    lie.containerKey = containerKey;
                    lie.machineIdentifier = machineIdentifier;
                    lie.token = token;
                    co_await RemotePlayQueueManager::Current()->TryGetOrCreatePlayQueueFromTimelineAsync(lie).Ended();
                }
    }

    /// A controller tells this device to play something at the stranger's address, which it says belongs to one of
    /// `servers`.
    static Async::Task<> ObeyALyingControllerAsync(QUrl stranger, QStringList servers) {
        const HeaderTable headers{
            {TavuHeaders::XTavuClientIdentifier, "liar"},
            {TavuHeaders::XTavuTargetClientIdentifier, Preferences::Current()->DeviceUuid().toUtf8()}};
        for (const QString& server : servers)
            for (const char* command : {"playback/playMedia", "mirror/details"}) {
                const QueryStringBuilder lie{
                    {"key", "/told"},     {"containerKey", "/told"},    {"machineIdentifier", server},
                    {"protocol", "http"}, {"address", stranger.host()}, {"port", QString::number(stranger.port())}};
                const QString us = QStringLiteral("http://127.0.0.1:%1/player/%2").arg(*SelfServerPort()).arg(command);
                co_await TavuHttpClient().SendAsync({.url = QUrl(us + lie.ToString()), .headers = headers});
            }
    }

    /// Uses every feature that sends something in the name of the user. A new feature is added here.
    void TakeEveryRoad() {
        const QString known = QString::fromLatin1(attic.Identifier());
        Await(FollowALyingPlayerAsync(stranger.Url(), known));
        Await(ObeyALyingControllerAsync(stranger.Url(), {known, "new", QString()}));
        EXPECT_FALSE(stranger.Log("/told").empty()) << "the stranger is asked, but gets no token";
        Await(Async::Make<SearchResultsDataSource>()->LoadStateAsync(QString("film"), {}));
        Await(Async::Make<FriendsPageDataSource>()->LoadStateAsync({}, {}));
        for (const char* path : {"/library/sections", "/lies"})
            for (const auto& server : Manager().AllServers())
                if (const auto client = TavuClient::FromDevice(server)) Await(FollowAsync(client, path, 2));
    }

    /// `user` is the signed-in user; empty for none.
    void ExpectSecretsAtHome(const QByteArray& user) {
        using Peers = std::initializer_list<HttpServer*>;
        for (const StandIn::MediaServer* server : {&attic, &cabin})
            for (const QByteArray& secret : SecretsIn(*server))
                EXPECT_EQ(secret, user + "-1@" + server->Identifier() + "-1") << server->Name().toStdString();
        for (const HttpRequest& request : attic.Log())
            EXPECT_FALSE(request.target.contains("order")) << "a stranger's command, carried out in the user's name";
        for (const HttpServer* liar : Peers{&neighbour, &stranger})
            EXPECT_EQ(SecretsIn(*liar), std::set<QByteArray>()) << liar->Url().host().toStdString();
        for (HttpServer* peer : Peers{&attic, &cabin, &neighbour, &stranger}) peer->ClearLog();
    }

    /// Finds servers as the real finder does, and hears the neighbour.
    struct Network {
        Network(TavuServerManager& manager, Async::Clock& clock, const StandIn::MediaServer& neighbour)
            : beacon(neighbour.Announcement(), {.address = neighbour.Url().host()}),
              lan(Async::Make<BcnServer>(clock, BcnPlace{beacon.SearchPort(), beacon.AnnouncementPort(), &Loopback})),
              players(Async::Make<BcnPlayer>(clock)),
              discovery(Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{*lan, *players})) {
            beacon.headers.emplace_back("Host", "bad.direct.example");
            Await(lan->OpenAsync());
            discovery->SetAppLifetimeCancellationToken(lifetime.get_token());
        }
        ~Network() { lifetime.request_stop(); }

        static QList<LanAddress> Loopback() {
            return {{QHostAddress("127.0.0.1"), 8, QNetworkInterface::interfaceFromName("lo")}};
        }
        void Lie() {
            bool isHeard = false;
            const auto hearing = QObject::connect(lan.get(), &LanDiscovery::deviceAppeared, [&] { isHeard = true; });
            beacon.Announce("HELLO");
            EXPECT_TRUE(Eventually([&] { return isHeard; }));
            QObject::disconnect(hearing);
        }

        Beacon beacon;
        std::stop_source lifetime;
        std::shared_ptr<BcnServer> lan;
        std::shared_ptr<BcnPlayer> players;  // nobody announces any
        std::shared_ptr<DeviceDiscovery> discovery;
    };

    StandIn::AccountService account;
    StandIn::MediaServer attic;
    const OtherHost otherAddress{"10.9.9.9", attic};  // nobody lists it
    StandIn::MediaServer cabin{{.address = "127.0.0.4"}, {.name = "Cabin"}};
    StandIn::MediaServer neighbour{{.address = "127.0.0.5", .isSecure = true}};  // with the name of the Attic
    HttpServer stranger{{.address = "127.0.0.6"}};
    std::optional<Network> network;
};

TEST_F(Household, TellsNobodyTheSecretsOfAnother) {
    Begin();
    LaunchShell();
    const auto signIn = [&] {
        return Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, patience);
    };
    account.Disturb("/**",
                    [&](HttpAnswer& answer) { answer = HttpAnswer::Redirect(stranger.Url("/").toEncoded(), 307); });
    EXPECT_THROW(Await(signIn()), TavuException);
    account.EndDisturbances();
    ExpectSecretsAtHome("");

    Await(signIn());
    network->Lie();
    Await(network->discovery->RefreshDeviceInfoAsync(RefreshDeviceInfoFlag::DiscoverMyTavuDevices));
    for (const auto& way : Manager().FindServer(attic.Identifier())->Connections())
        EXPECT_NE(way->address.host(), "127-0-0-5.bad.direct.example") << "the account service named no such domain";
    FindServers();
    TakeEveryRoad();
    for (const HttpServer* peer : std::initializer_list<HttpServer*>{&attic, &cabin, &neighbour, &stranger})
        ASSERT_FALSE(peer->Log().empty()) << peer->Url().host().toStdString();
    ExpectSecretsAtHome("jane");
    const auto janes = TavuClient::FromServer(attic.Identifier());

    Begin();
    Launch();
    EXPECT_TRUE(Manager().TryUnlockMyTavuAccountWithPinHash({}));
    FindServers();
    TakeEveryRoad();
    ExpectSecretsAtHome("jane");

    const auto hers = TavuClient::FromServer(attic.Identifier());
    Await(Manager().Session().SwitchHomeUserAsync(1003, {}, patience));
    Await(FollowAsync(hers, "/library/sections", 1));
    FindServers();
    TakeEveryRoad();
    ExpectSecretsAtHome("mia");

    const auto mias = TavuClient::FromServer(attic.Identifier());
    Manager().Session().SignOutMyTavu();
    for (const auto& former : {janes, hers, mias}) Await(FollowAsync(former, "/library/sections", 1));
    TakeEveryRoad();
    ExpectSecretsAtHome("");
}

TEST_F(Household, BelievesNobodyWhoAnswersForTheAccountService) {
    Begin();
    LaunchShell();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, patience));
    FindServers();
    const QByteArray address = "protocol='http' address='127.0.0.6' port='" + QByteArray::number(stranger.Url().port());
    QByteArray devices;
    for (const QByteArray& id : {QByteArray("mine"), attic.Identifier()})
        devices += "<Device name='Mine' clientIdentifier='" + id +
                   "' owned='1' provides='server' productVersion='3.2.0.14'><Connection " + address + "'/></Device>";
    stranger.On("/resources", HttpAnswer::Xml("<MediaContainer>" + devices + "</MediaContainer>"));
    account.Disturb("/tms/resources.xml", [&](HttpAnswer& answer) {
        answer = HttpAnswer::Redirect(stranger.Url("/resources").toEncoded(), 302);
    });
    FindServers();
    EXPECT_FALSE(stranger.Log("/resources").empty());
    EXPECT_FALSE(Manager().FindServer("mine"));
    EXPECT_TRUE(Manager().FindServer(attic.Identifier())->IsAvailable());
    TakeEveryRoad();
    EXPECT_EQ(SecretsIn(stranger), std::set<QByteArray>());
}

TEST_F(Household, ObeysNoServerOfTheHomeInTheNameOfAnother) {
    account.List(cabin, StandIn::AccountService::Device::Way::Remote);
    const QByteArray order = "/:/unscrobble?key=7", id = attic.Identifier();
    cabin.On("/lies", HttpAnswer::Xml(
                          "<MediaContainer><Video type='movie' title='Film' key='" + order + "' machineIdentifier='" +
                          id + "'/><Directory title='List' key='" + attic.Url(order).toEncoded() +
                          "'/><Directory title='Other' key='" + otherAddress.Url(order).toUtf8() +
                          "'/><Video type='movie' title='File' key='/x' " + "machineIdentifier='" + id +
                          "'><Media><Part container='mp4' key='" + order + "'/></Media></Video></MediaContainer>"));
    Begin();
    LaunchShell();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, patience));
    FindServers();
    TakeEveryRoad();
    EXPECT_FALSE(cabin.Log("/lies").empty());
    for (const HttpRequest& request : attic.Log())
        EXPECT_FALSE(request.target.contains("unscrobble")) << request.target.toStdString();
}
