#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/DeviceDiscovery.h>
#include <Net/Http/NetworkReply.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>
#include <Support/CameraFolder.h>
#include <Support/FakeNetwork.h>

#include <QSslConfiguration>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

namespace {

enum Speaks { Https, Http };
enum Place { AtHome, OtherSubnet, Elsewhere, AtAFriends };
enum KnownBy {
    Announcement,  ///< in the home network
    Account,       ///< the account service lists it, and announcements do not get through
    Both,
    Address,  ///< somebody has typed it in
    AddressAndAccount,
};
enum Who { Nobody, Jane, JaneOfLastTime, JaneLater, Mia };
using enum AutoDowngradeToInsecureConnection;
enum Trouble {
    Fine,
    Asleep,
    TooOld,
    OnlyItsRelayWorks,
    PacketsVanish,
    Unclaimed,
    LetsOnlyItsOwnerIn,
    LetsNobodyIn,  ///< nor says who it is
    Slow,
    HangsOverHttp,  ///< at a port that also takes https, which the account service does not list
    BadCertificate,
    BadCertificateOnly,  ///< and no plain http
    NoCertificate,       ///< though the account service lists https
    InAContainer,        ///< the account service lists only an address in there, so the user types it in
    InACafe,
    MovesToACafe,               ///< while the application runs
    GetsANewAddress,            ///< and another server its old one
    GetsANewAddressInAnOutage,  ///< of the account service, so the user types it in
    Late,
    WakesUp,   ///< some seconds after the user has come home
    NoServer,  ///< at all
    SlowAccountService,
    NoList,  ///< the account service cannot send it
};
enum Friend { Nobodys, Open, WithoutCertificate };

/// A household with one server and maybe a friend's, and what its home page says.
struct Home {
    friend void PrintTo(const Home& home, std::ostream* out) { *out << home.name; }

    const char* name;
    Speaks speaks;
    Place place;
    KnownBy known;
    Who who;
    AutoDowngradeToInsecureConnection insecureConnections;
    const char* says;                       ///< "Continue watching" is above the films
    std::vector<const char*> buttons = {};  ///< lead to the films
    Trouble trouble = Fine;
    Friend friends = Nobodys;  ///< "Boathouse", which the account service lists, too
};

constexpr auto films = "Continue watching";
constexpr auto closed = "Attic has no secure connection";
constexpr auto refused = "Attic refused access";
constexpr auto nothingYet = "No server found yet";

const Home homes[] = {
    {"SecureServer", Https, AtHome, Both, Jane, Never, films},
    {"SecureServerWhereInsecureOnesAreAllowed", Https, AtHome, Both, Jane, OnSameNetwork, films},
    {"SecureServerElsewhereWhereAllIsAllowed", Https, Elsewhere, Account, Jane, Always, films},
    {"SecureServerThatAnswersLate", Https, AtHome, Both, Jane, OnSameNetwork, films, {}, Late},
    {"SecureServerOfASlowAccountService", Https, AtHome, Both, Jane, Never, films, {}, SlowAccountService},
    {"SecureServerOfLastTime", Https, AtHome, Both, JaneOfLastTime, Always, films},
    {"SecureServerOfAFriend", Https, AtAFriends, Account, Jane, Never, films},

    {"NobodySignedIn", Http, AtHome, Announcement, Nobody, Never, closed, {"Connect", "Always"}},
    {"NobodySignedInAndAllowed", Http, AtHome, Announcement, Nobody, OnSameNetwork, films},
    {"NobodySignedInAtAServerOfAnAccount",
     Http,
     AtHome,
     Announcement,
     Nobody,
     Never,
     closed,
     {"Connect", "On the same network as the server"},
     LetsOnlyItsOwnerIn},
    {"NobodySignedInAndRefused", Http, AtHome, Announcement, Nobody, Always, refused, {}, LetsOnlyItsOwnerIn},
    {"SignedInAndRefused", Http, AtHome, Account, Jane, Always, refused, {}, LetsOnlyItsOwnerIn},
    {"ClosedToEverybody", Http, AtHome, Account, Jane, Always, refused, {}, LetsNobodyIn},
    {"SignedInAndRefusedAfterConsent",
     Http,
     AtHome,
     Both,
     Jane,
     Never,
     closed,
     {"Connect", "Always"},
     LetsOnlyItsOwnerIn},
    {"TypedIn", Http, OtherSubnet, Address, Nobody, Never, films},
    {"SignedIn", Http, AtHome, Both, Jane, Never, closed, {"Connect", "On the same network as the server"}},
    {"SignedInAndAllowed", Http, AtHome, Both, Jane, OnSameNetwork, films},
    {"SignedInLastTime", Http, AtHome, Both, JaneOfLastTime, Never, closed, {"Connect", "Always"}},
    {"SignsInLater", Http, AtHome, Both, JaneLater, Never, closed, {"Connect", "Always"}},
    {"TypedInAndSignsInLater", Http, AtHome, AddressAndAccount, JaneLater, Never, closed, {"Connect", "Always"}},
    {"SignedInBehindAFirewall", Http, AtHome, Account, Jane, Never, closed, {"Connect", "Always"}},
    {"AnotherUser", Http, AtHome, Both, Mia, Never, closed, {"Connect", "Always"}},
    {"InAnotherSubnet", Http, OtherSubnet, Account, Jane, Never, closed, {"Connect", "Always"}},
    {"InAnotherSubnetThoughNearbyIsAllowed",
     Http,
     OtherSubnet,
     Account,
     Jane,
     OnSameNetwork,
     closed,
     {"Connect", "Always"}},
    {"Elsewhere", Http, Elsewhere, Account, Jane, Never, closed, {"Connect", "Always"}},
    {"OfAFriend", Http, AtAFriends, Account, Jane, Never, closed, {"Connect", "Always"}},
    {"NotTheUsersYet", Http, AtHome, Announcement, Jane, Never, closed, {"Connect", "Always"}, Unclaimed},
    {"NotTheUsersYetWhileTheListIsMissing",
     Http,
     AtHome,
     Announcement,
     Jane,
     Never,
     closed,
     {"Connect", "Always"},
     NoList},

    {"BadCertificate", Http, AtHome, Both, Jane, Never, closed, {"Connect", "Always"}, BadCertificate},
    {"BadCertificateElsewhere", Http, Elsewhere, Account, Jane, Never, closed, {"Connect", "Always"}, BadCertificate},
    {"BadCertificateAndNoPlainHttp",
     Http,
     AtHome,
     Account,
     Jane,
     Never,
     "Its certificate isn’t valid.",
     {},
     BadCertificateOnly},
    {"HangsOverHttp", Http, AtHome, Account, Jane, Never, "Can’t reach Attic", {}, HangsOverHttp},
    {"NoCertificate", Http, AtHome, Both, Jane, Never, closed, {"Connect", "Always"}, NoCertificate},
    {"InAContainer", Http, AtHome, Account, Jane, Never, closed, {"Connect", "Always"}, InAContainer},
    {"NoCertificateWhereInsecureOnesAreAllowed", Http, AtHome, Both, Jane, OnSameNetwork, films, {}, NoCertificate},
    {"BadCertificateSinceLastTime",
     Http,
     AtHome,
     Both,
     JaneOfLastTime,
     Never,
     closed,
     {"Connect", "Always"},
     BadCertificate},
    {"BadCertificateAndSignsInLater",
     Http,
     AtHome,
     Both,
     JaneLater,
     Never,
     closed,
     {"Connect", "On the same network as the server"},
     BadCertificate},
    {"AsleepSinceItsLastAnnouncement", Https, AtHome, Both, Jane, Never, "Can’t reach Attic", {}, Asleep},
    {"Asleep", Https, AtHome, Account, Jane, Never, "Can’t reach Attic", {}, Asleep},
    {"AsleepSinceLastTime", Https, AtHome, Account, JaneOfLastTime, Never, "Can’t reach Attic", {"Refresh"}, Asleep},
    {"BehindARelay", Https, Elsewhere, Account, Jane, Never, films, {}, OnlyItsRelayWorks},
    {"BehindARelayForAnotherUser", Https, Elsewhere, Account, Mia, Never, films, {}, OnlyItsRelayWorks},
    {"BehindARouterThatSwallowsPackets", Https, Elsewhere, Account, Jane, Never, films, {}, PacketsVanish},
    {"BehindARouterThatSwallowsPacketsSinceLastTime",
     Https,
     Elsewhere,
     Account,
     JaneOfLastTime,
     Never,
     films,
     {},
     PacketsVanish},
    {"AsleepAtAFriends", Https, AtAFriends, Account, Jane, Never, "Can’t reach Attic", {}, PacketsVanish},
    {"AnotherServerHasItsAddress", Http, AtHome, Both, JaneOfLastTime, OnSameNetwork, "Can’t reach Attic", {}, InACafe},
    {"AnotherServerGetsItsAddress", Http, AtHome, Account, Jane, OnSameNetwork, films, {}, MovesToACafe},
    {"WakesUp", Http, AtHome, Announcement, Nobody, OnSameNetwork, nothingYet, {}, WakesUp},
    {"WakesUpForAUser", Http, AtHome, Announcement, Jane, OnSameNetwork, nothingYet, {}, WakesUp},
    {"NoServer", Http, AtHome, Announcement, Nobody, Never, nothingYet, {}, NoServer},
    {"NoServerOfAUser", Http, AtHome, Announcement, Jane, Never, nothingYet, {}, NoServer},
    {"AnnouncesItselfAtANewAddress", Http, AtHome, Both, Jane, OnSameNetwork, films, {}, GetsANewAddress},
    {"IsListedAtANewAddress", Http, AtHome, Account, Jane, OnSameNetwork, films, {}, GetsANewAddress},
    {"IsTypedInAtANewAddress", Http, AtHome, Both, Jane, OnSameNetwork, films, {}, GetsANewAddressInAnOutage},
    {"TooOld", Http, AtHome, Announcement, Nobody, Never, "Version 0.9.8.14 is required.", {}, TooOld},

    {"SlowBesideAFriends", Https, Elsewhere, Account, Jane, Never, films, {}, Slow, WithoutCertificate},
    {"SlowBesideAFriendsWithACertificate", Https, Elsewhere, Account, Jane, Never, films, {}, Slow, Open},
    {"BehindARelayBesideAFriends",
     Https,
     Elsewhere,
     Account,
     Jane,
     Never,
     films,
     {},
     OnlyItsRelayWorks,
     WithoutCertificate},
    {"AsleepBesideAFriends", Https, AtHome, Account, Jane, Never, "Can’t reach Attic", {}, Asleep, WithoutCertificate},
    {"ClosedBesideAFriends", Http, AtHome, Both, Jane, Never, closed, {"Connect", "Always"}, Fine, Open},
};

/// Requests reach the test servers under addresses that are outside of this machine, by scheme and host.
struct Internet : QNetworkAccessManager {
    static inline std::map<QString, QUrl> places;

    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override {
        QNetworkRequest request = original;
        QUrl url = original.url();
        const auto place = places.find(url.scheme().remove("preconnect-") + "://" + url.host());
        if (place != places.end()) url.setAuthority(place->second.authority());
        request.setUrl(url);
        return QNetworkAccessManager::createRequest(operation, request, body);
    }
};

using Announced = std::map<QByteArray, const StandIn::MediaServer*>;  // by their hosts

/// The home network, in which these servers answer each search.
class HomeNetwork : public LanDiscovery, public Async::Object {
public:
    explicit HomeNetwork(const Announced& servers) : servers_(servers) {}

    Async::Task<> DiscoverAsync(std::stop_token token) override {
        for (;;) {
            for (const auto& [host, server] : servers_) Answer(host, *server);
            co_await Async::Clock::Current().DelayAsync(2s, token);
        }
    }

private:
    void Answer(const QByteArray& host, const StandIn::MediaServer& server) {
        const auto device = std::make_shared<TavuServer>(server.Identifier());
        device->name = server.Name();
        device->version = QVersionNumber::fromString(QString::fromLatin1(server.Version()));
        device->isOnOurNetwork = true;
        device->heardAt = Async::Clock::Current().Uptime();
        const auto connection = std::make_shared<TavuConnection>(QUrl("http://" + host + ":32400"));
        connection->origin = ConnectionOrigin::Discovered;
        emit deviceAppeared({device, connection});
    }

    const Announced& servers_;
};

/// Finds servers as in the real program, in a home network of the test. The program's own finder tests only those that
/// are known already.
class Finder : public KnownServers {
public:
    Finder(TavuServerManager& manager, const Announced& servers)
        : servers_(Async::Make<HomeNetwork>(servers)),
          players_(Async::Make<HomeNetwork>(none_)),
          discovery_(Async::Make<DeviceDiscovery>(
              manager, DeviceDiscovery::Places{*servers_, *players_, QUrl("http://127.0.0.99:9")})) {
        Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, &context_, [this](AccountChange change) {
            if (IsAnotherUser(change)) LogExceptionIfFaulted(RefreshAsync());
        });
        discovery_->SetAppLifetimeCancellationToken(lifetime_.get_token());
        LogExceptionIfFaulted(RefreshAsync());
    }
    ~Finder() { lifetime_.request_stop(); }

    Async::Task<> RefreshAsync() override {
        using enum RefreshDeviceInfoFlag;
        return discovery_->RefreshDeviceInfoAsync(DiscoverEverything | AllowChangePrimaryServer);
    }
    AccountListState AccountList() const override { return discovery_->AccountList(); }

private:
    const Announced none_;
    const std::shared_ptr<HomeNetwork> servers_, players_;
    const std::shared_ptr<DeviceDiscovery> discovery_;
    std::stop_source lifetime_;
    QObject context_;
};

}  // namespace

/// Every household comes to its films, at once or by the button that the home page offers.
class Homes : public WindowTest, public testing::WithParamInterface<Home> {
protected:
    void SetUp() override {
        QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
        trust.addCaCertificates(HttpServer::Authority());
        QSslConfiguration::setDefaultConfiguration(trust);
        UseAccountService(account);
        const Home& home = GetParam();
        const bool isMistrusted = home.trouble == BadCertificate || home.trouble == BadCertificateOnly;
        const QUrl https = HasRelay() || home.trouble == PacketsVanish ? dead.Url()
                           : isMistrusted                              ? mistrusted.Url()
                           : home.trouble == NoCertificate             ? plain.Url()
                                                                       : secure.Url();
        Internet::places = {{"http://" + Host(), home.trouble == BadCertificateOnly ? mistrusted.Url() : plain.Url()},
                            {"https://" + Host(), https},
                            {"https://relay.example", secure.Url()},
                            {"http://172.17.0.2", QUrl("http://127.0.0.99:9")},
                            {FriendsAddress(), boathouse.Url()}};
        newAccessManager = [] { return new Internet; };
        pictures.Add("Beach.jpg", "photo");  // as nearly everybody has one
        if (home.known == Account || home.known == Both || home.known == AddressAndAccount) account.List(Listed());
        if (home.friends != Nobodys) account.List(FriendsListed());
        if (home.trouble == OnlyItsRelayWorks) dead.Disturb("/**", HangUp);
        if (home.trouble == LetsOnlyItsOwnerIn)
            plain.Disturb("/", [&home](HttpAnswer& answer) { answer = {.status = home.who == Nobody ? 401 : 403}; });
        if (home.trouble == HangsOverHttp)
            plain.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        if (home.trouble == LetsNobodyIn) plain.Disturb("/**", [](HttpAnswer& answer) { answer = {.status = 403}; });
        if (home.trouble == NoList)
            account.Disturb("/tms/resources.xml", [](HttpAnswer& answer) { answer.status = 503; });
        if (home.trouble == SlowAccountService)
            account.Disturb("/tms/resources.xml", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        if (home.trouble == Late) secure.Disturb("/", [](HttpAnswer& answer) { answer.late = 2s; });
        if (home.trouble == PacketsVanish)
            dead.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    }

    bool IsHeard() const {
        const Home& home = GetParam();
        return (home.known == Announcement || home.known == Both) && home.trouble != NoServer &&
               home.trouble != WakesUp;
    }
    QByteArray Host() const {
        const Place place = GetParam().place;
        if (hasMoved) return "10.0.0.6";
        return place == AtHome ? "10.0.0.5" : place == OtherSubnet ? "10.0.7.5" : "203.0.113.5";
    }
    StandIn::AccountService::Device Listed() const {
        using Device = StandIn::AccountService::Device;
        const Home& home = GetParam();
        const bool isAtHome = home.place == AtHome || home.place == OtherSubnet;
        const bool isSaidToBeSecure = home.speaks == Https || home.trouble == BadCertificate ||
                                      home.trouble == BadCertificateOnly || home.trouble == NoCertificate;
        const QByteArray host = home.trouble == InAContainer ? "172.17.0.2" : Host();
        const QUrl address((isSaidToBeSecure ? "https://" : "http://") + host + ":32400");
        Device device{.identifier = plain.Identifier(),
                      .name = plain.Name(),
                      .ways = {{address, isAtHome ? Device::Way::Local : Device::Way::Remote}},
                      .isBehindOurAddress = isAtHome,
                      .owner = home.place == AtAFriends ? Device::Friend : Device::Jane};
        if (HasRelay()) device.ways.push_back({QUrl("https://relay.example:443"), Device::Way::Relay});
        return device;
    }
    static bool HasRelay() {
        const Home& home = GetParam();
        return home.trouble == OnlyItsRelayWorks || (home.trouble == PacketsVanish && home.place != AtAFriends);
    }
    static QByteArray FriendsAddress() {
        return GetParam().friends == Open ? "https://203.0.113.9" : "http://203.0.113.9";
    }
    StandIn::AccountService::Device FriendsListed() const {
        using Device = StandIn::AccountService::Device;
        return {.identifier = boathouse.Identifier(),
                .name = boathouse.Name(),
                .ways = {{QUrl(FriendsAddress() + ":32400"), Device::Way::Remote}},
                .owner = Device::Friend};
    }
    static void HangUp(HttpAnswer& answer) { answer.hangsUp = true; }

    void Begin() {
        const Home& home = GetParam();
        Start();
        network.emplace(Platform::NetworkState{
            .internetConnection =
                Platform::ConnectionProfile{.connectivity = Platform::ConnectivityLevel::InternetAccess},
            .subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
        program->process.preferences->AllowInsecureConnections.Set(home.insecureConnections);
        Await(program->process.RestoreAsync());
        announced.clear();
        if (IsHeard() && isAtHome) announced = {{"10.0.0.5", &plain}};
        finder = Async::Make<Finder>(Manager(), announced);
    }
    void End() {
        finder.reset();
        program.reset();
        network.reset();
    }
    void TearDown() override { End(); }

    void SignIn() {
        Launch();
        // The server may have been found by now. A request that is on its way at the sign-in could still get the token.
        if (IsHeard() && GetParam().insecureConnections > AutoDowngradeToInsecureConnection::Never)
            ASSERT_TRUE(Eventually([&] { return !plain.Log("/library/sections").empty(); }));
        Press("Sign in");
        ASSERT_TRUE(Shows("Cancel"));
        for (const char* text : {"jane", "harbour"}) {
            Type(text);
            QTest::keyClick(&Window(), Qt::Key_Return);
        }
        ASSERT_TRUE(Shows("Home"));
    }
    /// Another network with the same addresses, where the account service cannot be reached.
    void MoveToTheCafe() {
        Internet::places["http://" + Host()] = stranger.Url();
        account.Disturb("/**", HangUp);
        isAtHome = false;
    }
    /// Another server gets the address that this one had.
    void Move() {
        Internet::places["http://" + Host()] = stranger.Url();
        hasMoved = true;
        Internet::places["http://" + Host()] = plain.Url();
        if (IsHeard()) announced = {{"10.0.0.5", &stranger}, {"10.0.0.6", &plain}};
        account.List(Listed());
    }
    /// The stranger's server has the address that the user's had.
    void ExpectNoTokenAtTheStrangers() {
        LetTwoMinutesPass();
        EXPECT_FALSE(stranger.Log().empty());
        for (const HttpRequest& request : stranger.Log()) {
            // A picture may have been on its way when the address changed its owner.
            const bool isEarlier = GetParam().trouble != InACafe && request.Line().contains("/photo/");
            EXPECT_FALSE(!isEarlier && request.head.contains("jane-")) << request.Line().toStdString();
        }
    }
    void Enter() {
        const auto& session = [&]() -> MyTavuSession& { return Manager().Session(); };
        switch (GetParam().who) {
            case Nobody: LaunchShell(); break;
            case Jane: SignIn(); break;
            case JaneOfLastTime:
                SignIn();
                EXPECT_TRUE(ShowsInTime(GetParam().speaks == Https || GetParam().trouble == InACafe ? films : closed));
                if (GetParam().trouble == Asleep) secure.Disturb("/**", HangUp);
                End();
                if (GetParam().trouble == InACafe) MoveToTheCafe();
                Begin();
                Launch();
                start = program->clock.Uptime();
                return Press("Jane");
            case JaneLater:
                LaunchShell();
                ASSERT_TRUE(ShowsInTime(GetParam().known == AddressAndAccount ? films : closed));
                Await(session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
                break;
            case Mia:
                SignIn();
                ASSERT_TRUE(ShowsInTime(GetParam().says));
                Await(session().SwitchHomeUserAsync(1003, {}, 15s));
        }
        start = program->clock.Uptime();
    }

    bool IsAnyServerAsked() {
        const auto servers = Manager().AllServers(ObsoleteServers::Included);
        return std::ranges::any_of(servers, [](const auto& server) {
            return std::ranges::any_of(server->Connections(),
                                       [](const auto& way) { return way->IsTesting() || way->IsBeingIdentified(); });
        });
    }
    /// As `Shows`, with a clock that goes faster while no server is being asked.
    bool ShowsInTime(const QString& text) {
        return Eventually([&] {
            if (!IsShown(text) && !IsAnyServerAsked()) program->clock.Advance(100ms);
            return IsShown(text);
        });
    }
    /// Long enough for all tests that are repeated.
    void LetTwoMinutesPass() {
        for (int i = 0; i < 30; ++i) {
            ASSERT_TRUE(Eventually([&] { return !IsAnyServerAsked(); }));
            program->clock.Advance(4s);  // less than the time limit of a test
        }
    }

    StandIn::AccountService account;
    StandIn::Traits Kind() const {
        StandIn::Traits traits;
        if (GetParam().trouble == TooOld) traits.version = "0.9.8.1";
        if (GetParam().trouble == Unclaimed) traits.registration = [](const auto&, const auto&) { return true; };
        return traits;
    }
    // One server, which answers at the same port with and without a certificate.
    StandIn::MediaServer plain{{.address = "127.0.0.2"}, Kind()};
    StandIn::MediaServer secure{{.address = "127.0.0.4", .isSecure = true}, Kind()};
    StandIn::MediaServer boathouse{{.address = "127.0.0.6", .isSecure = GetParam().friends == Open},
                                   {.name = "Boathouse"}};
    HttpServer dead{{.address = "127.0.0.5", .isSecure = true}};
    HttpServer mistrusted{{.address = "127.0.0.10", .isSecure = true}};  // the certificate is for other addresses
    StandIn::MediaServer stranger{{.address = "127.0.0.7"}, {.name = "Cafe"}};
    const CameraFolder pictures;
    Announced announced;
    bool isAtHome = true, hasMoved = false;
    std::chrono::milliseconds start{};  ///< when the user came to the home page
    std::optional<FakeNetwork> network;
    std::shared_ptr<Finder> finder;
};

TEST_P(Homes, ComeToTheirFilms) {
    const Home& home = GetParam();
    if (home.trouble == Asleep && home.who == Jane) secure.Disturb("/**", HangUp);
    Begin();
    if (home.known == Address || home.known == AddressAndAccount) Await(AddServerAddressAsync(Host(), "32400", {}, {}));
    if (home.trouble == Slow)
        secure.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Enter();
    if (home.trouble == InAContainer) {
        ASSERT_TRUE(ShowsInTime("Can’t reach Attic"));
        EXPECT_THROW(Await(AddServerAddressAsync(Host(), "32400", {}, {})), UnprovedServerException);
        Await(AddServerAddressAsync(Host(), "32400", plain.Identifier(), {}));
    }
    if (home.trouble == Slow) {
        const auto friends = [&] { return Manager().FindServer(boathouse.Identifier()); };
        ASSERT_TRUE(Eventually([&] { return friends() != nullptr; }));
        EXPECT_EQ(Manager().ServerThatNeedsConsent(), nullptr) << "the user's own server may answer yet";
        if (home.friends == Open) ASSERT_TRUE(Eventually([&] { return Manager().PrimaryServer() == friends(); }));
        secure.Release();
    }
    if (home.trouble == SlowAccountService) {
        ASSERT_TRUE(Eventually([&] {
            program->clock.Advance(100ms);
            return program->clock.Uptime() - start > 5s;
        }));
        EXPECT_NE(Manager().ServerThatNeedsConsent(), nullptr);
        EXPECT_FALSE(IsShown(closed)) << "there may be a secure connection";
        account.EndDisturbances();
        account.Release();
    }
    ASSERT_TRUE(ShowsInTime(home.says));
    if (home.says != films || home.trouble == PacketsVanish) EXPECT_LT(program->clock.Uptime() - start, 8s);
    if (home.trouble == PacketsVanish) EXPECT_TRUE(IsAnyServerAsked()) << "it still may answer directly";
    if (home.says != films) TakePicture(Window(), QStringLiteral("home-of-%1").arg(home.name));
    if (home.says == closed) EXPECT_EQ(plain.Tokens(), std::set<QByteArray>()) << "nobody has allowed that";
    if (home.trouble == MovesToACafe) {
        EXPECT_FALSE(plain.Tokens().empty()) << "the user has allowed that at home";
        const auto attic = TavuClient::FromServer(plain.Identifier());
        MoveToTheCafe();
        ++network->lostAddresses;
        EXPECT_THROW(Await(attic->GetContainerAsync("/library/sections")), TavuException);
        EXPECT_TRUE(stranger.Log("/library/sections").empty()) << "its films are not those of the server";
        emit network->networkStatusChanged();
    }
    if (home.trouble == GetsANewAddress) {
        const auto attic = Manager().FindServer(plain.Identifier());
        ASSERT_TRUE(Eventually([&] {  // on a busy machine it seems slow, and is believed for longer
            if (!IsAnyServerAsked()) program->clock.Advance(1s);
            return !IsAnyServerAsked() && !attic->ActiveConnection()->IsJustIdentified();
        })) << "the server has to prove again who it is";
        Move();
        start = program->clock.Uptime();
        const auto first = TavuClient::FromDevice(attic)->GetContainerAsync("/library/sections");
        EXPECT_TRUE(Eventually([&] {
            const auto active = attic->ActiveConnection();
            if (active->address.host() == Host() && active->State() == ConnectionState::Available) return true;
            if (!IsAnyServerAsked()) program->clock.Advance(100ms);
            return false;
        }));
        EXPECT_LT(program->clock.Uptime() - start, 20s);
        return ExpectNoTokenAtTheStrangers();
    }
    if (home.trouble == GetsANewAddressInAnOutage) {
        account.Disturb("/**", HangUp);
        Move();
        LetTwoMinutesPass();
        plain.ClearLog();
        const auto attic = Manager().FindServer(plain.Identifier());
        const QUrl address("http://" + Host() + ":32400");
        ASSERT_NE(attic->GetConnectionForAddress(address), nullptr) << "it has announced itself there";
        const auto ask = [&] { Await(TavuClient::FromDevice(attic)->GetContainerAsync("/library/sections")); };
        EXPECT_THROW(ask(), TavuException);
        EXPECT_EQ(plain.Tokens(), std::set<QByteArray>()) << "anybody can announce an address";
        Await(AddServerAddressAsync(Host(), "32400", plain.Identifier(), {}));
        EXPECT_EQ(attic->ActiveConnection()->address, address);
        EXPECT_NO_THROW(ask());
        return ExpectNoTokenAtTheStrangers();
    }
    if (home.trouble == InACafe || home.trouble == MovesToACafe) return ExpectNoTokenAtTheStrangers();
    if (home.trouble == NoServer) {
        EXPECT_TRUE(ShowsInTime("No server found"));
        return;
    }
    if (home.trouble == WakesUp) announced = {{"10.0.0.5", &plain}};
    if (home.trouble == PacketsVanish) Internet::places["https://" + Host()] = secure.Url();
    secure.EndDisturbances();
    const QObject context;
    bool hasStoodIn = false;
    if (!home.buttons.empty())
        Platform::Listen(&Manager(), &TavuServerManager::primaryServerChanged, &context, [&] {
            const auto primary = Manager().PrimaryServer();
            hasStoodIn = hasStoodIn || (primary && primary->name == boathouse.Name());
        });
    for (const char* button : home.buttons) Press(button);
    if (home.trouble == Unclaimed) Press("Remind me later");
    if (home.trouble == BadCertificateOnly || home.trouble == HangsOverHttp) return;
    if (home.trouble == LetsOnlyItsOwnerIn || home.trouble == LetsNobodyIn) {
        if (home.says == closed)
            EXPECT_TRUE(ShowsInTime("Attic refused access. Sign in with the account that owns this server."));
        EXPECT_EQ(program->process.preferences->AllowInsecureConnections(), home.insecureConnections);
        EXPECT_EQ(allowInsecureConnections, home.insecureConnections) << "security was given up for nothing";
        EXPECT_TRUE(ShowsInTime(refused));
        const auto refresh = finder->RefreshAsync();
        EXPECT_TRUE(Eventually([&] {
            if (!IsAnyServerAsked()) program->clock.Advance(100ms);
            return refresh.IsDone();
        }));
        EXPECT_TRUE(ShowsInTime(refused)) << "the server has not changed its mind";
        EXPECT_FALSE(IsShown("Connect")) << "that would not help";
        plain.EndDisturbances();
        if (home.who == Nobody) {
            Press("Sign in");
            EXPECT_TRUE(ShowsInTime("Cancel"));
        } else if (home.says == refused) {
            Press("Refresh");
            EXPECT_TRUE(ShowsInTime(films));
        }
        return;
    }
    if (home.trouble != TooOld) EXPECT_TRUE(ShowsInTime(films));
    EXPECT_FALSE(hasStoodIn) << "the user has chosen another server";
    if (home.friends != Nobodys)
        EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer()->name == plain.Name(); }));
    if (home.speaks != Https || home.trouble == PacketsVanish) return;  // each test of such an address takes 20 s
    LetTwoMinutesPass();
    for (const HttpRequest& request : plain.Log())
        EXPECT_FALSE(request.head.contains("jane-")) << "others could read the token: " << request.Line().toStdString();
}

/// The consent of a restricted user ends with the program, which then opens again on the page of a film.
class HomesWithoutConsent : public Homes {};

TEST_P(HomesWithoutConsent, AskForItWhenSomethingIsToPlay) {
    NavigationHelper::RegisterPage({"PlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"),
                                    NavigationPage::VideoPlayerPage, [] { return Async::Make<BlankPage>(); }});
    Begin();
    Enter();
    for (const char* button : GetParam().buttons) Press(button);
    ASSERT_TRUE(ShowsInTime(films));
    Press("Movies");
    Press("Eleven Lanterns");
    ASSERT_TRUE(ShowsInTime("Cast"));  // the page is loaded
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    Press("Play");
    ASSERT_TRUE(ShowsInTime(closed));
    EXPECT_TRUE(plain.Log("POST /playQueues").empty());
    for (const char* button : GetParam().buttons) Press(button);
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::VideoPlayerPage; }));
}

INSTANTIATE_TEST_SUITE_P(Of, HomesWithoutConsent,
                         testing::Values(*std::ranges::find(homes, std::string_view("AnotherUser"), &Home::name)),
                         [](const auto& info) { return info.param.name; });

INSTANTIATE_TEST_SUITE_P(Of, Homes, testing::ValuesIn(homes), [](const auto& info) { return info.param.name; });
