#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Discovery/BcnPlayer.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/TavuException.h>

#include <Support/Await.h>
#include <Support/Beacon.h>
#include <Support/FakeNetwork.h>

using namespace TavuNet;
using namespace std::chrono_literals;

/// An endpoint that knows no network but loopback, and another machine there.
struct BcnDeviceTest : testing::Test {
    BcnDeviceTest() {
        TavuDefaultHttpHeaders self;
        self.clientIdentifier = "our-own-id";
        self.deviceName = "Desk";
        self.product = "Tavu";
        self.version = "1.2.3";
        TavuDefaultHttpHeaders::SetCurrent(self);
        SetSelfServerPort(32500);
    }

    BcnPlace Place() const {
        const LanAddress own{QHostAddress("127.0.0.1"), 8, QNetworkInterface::interfaceFromName("lo")};
        return {other.SearchPort(), other.AnnouncementPort(), [own] { return QList{own}; }};
    }

    template <class Endpoint>
    std::shared_ptr<Endpoint> Open() {
        const auto endpoint = Async::Make<Endpoint>(clock, Place());
        const auto keep = [this](const char* what) {
            return [this, what](const ObservedDevice& observed) {
                last = observed;
                events << QStringList{what, observed.device->name, observed.connection->address.toString()}.join(' ');
            };
        };
        QObject::connect(endpoint.get(), &LanDiscovery::deviceAppeared, keep("appeared"));
        QObject::connect(endpoint.get(), &LanDiscovery::deviceUpdated, keep("updated"));
        QObject::connect(endpoint.get(), &LanDiscovery::deviceDeparted, keep("departed"));
        Await(endpoint->OpenAsync());
        return endpoint;
    }

    /// What the endpoint makes of messages of the other machine; it is done with them and all before.
    QStringList Hear(const std::vector<QByteArray>& messages) {
        events.clear();
        for (const QByteArray& message : messages) other.Send(message, other.SearchPort());
        other.Send("BYE * HTTP/1.0\r\n" + full, other.SearchPort());
        EXPECT_TRUE(Eventually([&] { return !events.empty() && events.last().startsWith("departed"); }));
        Async::Home::Settle();
        events.removeLast();
        return events;
    }

    /// Each message to everybody comes in three ways.
    bool Heard(std::size_t count) {
        return Eventually([&] { return other.heard.size() >= count; }) && other.heard.size() == count;
    }

    const QByteArray full =
        "Content-Type: tavu/media-player\r\nName: Den\r\nPort: 32400\r\nResource-Identifier: abc\r\n"
        "Version: 3.2.0.14-1a2b\r\nProtocol-Capabilities: timeline,playback,teleport\r\nProtocol-Version: 2\r\n";
    Async::ManualClock clock;
    Beacon other{{{"Name", "Attic"}, {"Port", "32400"}, {"Resource-Identifier", "a1b2"}}};
    QStringList events;
    ObservedDevice last;
};

TEST_F(BcnDeviceTest, SearchesUntilItsTokenStops) {
    const auto servers = Open<BcnServer>();
    std::stop_source end;
    const auto search = servers->DiscoverAsync(end.get_token());
    EXPECT_TRUE(Heard(3));
    EXPECT_EQ(other.heard.front(), "M-SEARCH * HTTP/1.0\r\n");
    EXPECT_TRUE(Eventually([&] { return events.size() == 3; }));
    EXPECT_EQ(events.first(), "appeared Attic http://127.0.0.2:32400");
    EXPECT_EQ(last.connection->origin, ConnectionOrigin::Discovered);
    EXPECT_TRUE(last.device->isOnOurNetwork);

    clock.Advance(2s);
    EXPECT_TRUE(Heard(6));
    end.request_stop();
    EXPECT_THROW(Await(search), Async::OperationCanceled);
    EXPECT_THROW(Await(servers->DiscoverAsync(end.get_token())), Async::OperationCanceled);
    clock.Advance(10s);
    Hear({});
    EXPECT_TRUE(Heard(6));
}

TEST_F(BcnDeviceTest, TellsWhatOthersAnnounceByBroadcastAndMulticast) {
    const auto servers = Open<BcnServer>();
    Beacon group(
        other.headers,
        {.searchPort = other.SearchPort(), .announcementPort = other.AnnouncementPort(), .target = "239.0.0.250"});
    for (Beacon* beacon : {&other, &group}) {
        events.clear();
        for (const char* verb : {"HELLO", "UPDATE", "NOTIFY", "BYE"}) beacon->Announce(verb);
        EXPECT_TRUE(Eventually([&] { return events.size() == 3; }));
        const QString device = " Attic http://127.0.0.2:32400";
        EXPECT_EQ(events, QStringList({"appeared" + device, "updated" + device, "departed" + device}));
    }
}

TEST_F(BcnDeviceTest, FindsServersInMessages) {
    const auto servers = Open<BcnServer>();
    const QByteArray den = "Name: Den\r\nResource-Identifier: abc\r\n";
    const QStringList found = Hear({
        "HELLO * HTTP/1.0\r\n" + den + "Port: 32400\r\n",
        "HTTP/1.1 404 Whatever\r\nPort: 1\r\n" + den + "Port:32,400\r\n",  // the later one, without its first character
        "HELLO * HTTP/1.0\r\n" + den + "Port: 70000\r\n",
        "HELLO * HTTP/1.0\r\n" + den + "Port: x\r\n",
        "HELLO * HTTP/1.0\r\n" + den,
        "HELLO * HTTP/1.0\r\n" + den + "Port: 32400\r\nVersion: new\r\n",
        "HELLO * HTTP/1.0\r\nResource-Identifier: abc\r\nPort: 32400\r\nName: Den: upstairs\r\n",
        "HELLO * HTTP/1.0\r\nName: Den\r\nPort: 32400\r\n",
        "HELLO * HTTP/1.0\r\nName: Desk\r\nResource-Identifier: our-own-id\r\nPort: 32400\r\n",
        "HELLO * HTTP/1.0\nName: Den\nResource-Identifier: abc\nPort: 32400\n",
        "",
        "\xff\xfe\0\r\n: : :\r\n",
    });
    EXPECT_EQ(found, QStringList({"appeared Den http://127.0.0.2:32400", "appeared Den http://127.0.0.2:2400"}));

    EXPECT_EQ(last.device->capabilities, ConnectionCapability::Unknown);
    other.headers.emplace_back("Server-Class", "secondary");
    other.Announce("HELLO");
    EXPECT_TRUE(Eventually([&] { return last.device->capabilities == ConnectionCapability::Secondary; }));
}

TEST_F(BcnDeviceTest, FindsPlayersInMessages) {
    const auto players = Open<BcnPlayer>();
    const auto without = [&](const char* header) {
        QByteArray rest = full;
        return "HELLO * HTTP/1.0\r\n" + rest.replace(header, "X-");
    };
    const QStringList found = Hear({
        without("Name"),
        without("Content-Type"),
        without("Protocol-Capabilities"),
        without("Resource-Identifier"),
        without("Port"),
        "HELLO * HTTP/1.0\r\n" + full + "Content-Type: tavu/media-server\r\n",
        "HELLO * HTTP/1.0\r\n" + full + "Protocol-Version: two\r\n",
    });
    EXPECT_EQ(found, QStringList{"appeared  http://127.0.0.2:32400"});

    const auto player = std::dynamic_pointer_cast<TavuPlayer>(last.device);
    ASSERT_TRUE(player);
    EXPECT_EQ(player->version, QVersionNumber({3, 2, 0, 14}));
    EXPECT_EQ(player->protocolVersion.majorVersion(), 2);
    EXPECT_EQ(player->playerCapabilities, PlayerProtocolCapability::Timeline | PlayerProtocolCapability::Playback);
}

TEST_F(BcnDeviceTest, BelievesInACertificateOnlyWhereTheAccountDoes) {
    SetSecureDirectHostSuffix(".direct.example");
    TavuServerManager manager;
    const auto servers = Open<BcnServer>();
    const auto addressWith = [&](const char* host) {
        other.headers[3] = {"Host", host};
        events.clear();
        other.Announce("HELLO");
        EXPECT_TRUE(Eventually([&] { return !events.empty(); }));
        return last.connection->address.toString();
    };
    const QString plain = "http://127.0.0.2:32400", secure = "https://127-0-0-2.f00.direct.example:32400";
    other.headers.emplace_back();
    EXPECT_EQ(addressWith("f00.direct.example"), plain) << "nobody is signed in";
    manager.SetMyTavuAccount({.userName = "jane", .accessToken = "secret"});
    EXPECT_EQ(addressWith("f00.direct.example"), secure);
    EXPECT_EQ(addressWith("collector.example"), plain);
    EXPECT_EQ(addressWith("collector.example/.direct.example"), plain);

    const auto known = std::make_shared<TavuServer>("a1b2");
    known->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl("http://10.0.0.5:32400")));
    known->secureDomains = {"f00.direct.example"};
    manager.AddServer(known);
    EXPECT_EQ(addressWith("f00.direct.example"), secure);
    EXPECT_EQ(addressWith("bad.direct.example"), plain) << "a name for another server";
}

TEST_F(BcnDeviceTest, ShowsThisApplicationWhileItMay) {
    const auto players = Open<BcnPlayer>();
    const QByteArray advertisement =
        "Content-Type: tavu/media-player\r\nName: Desk\r\nDevice-Class: pc\r\nPort: 32500\r\nProduct: Tavu\r\n"
        "Protocol: tavu\r\nProtocol-Version: 1\r\nResource-Identifier: our-own-id\r\nVersion: 1.2.3\r\n"
        "Protocol-Capabilities: timeline,playback,mirror,playqueues\r\n";
    const auto search = [&] { other.Send("M-SEARCH * HTTP/1.1\r\n", other.SearchPort()); };

    search();  // gets no answer
    Hear({});
    players->SetAdvertise(true);
    players->SetAdvertise(true);
    EXPECT_TRUE(Heard(3));
    EXPECT_EQ(other.heard.back(), "HELLO * HTTP/1.0\r\n" + advertisement);
    search();
    EXPECT_TRUE(Heard(4));
    EXPECT_EQ(other.heard.back(), "HTTP/1.0 200 OK\r\n" + advertisement);
    clock.Advance(30s);
    EXPECT_TRUE(Heard(7));

    players->SetAdvertise(false);
    EXPECT_TRUE(Heard(10));
    EXPECT_EQ(other.heard.back(), "BYE * HTTP/1.0\r\n" + advertisement);
    clock.Advance(60s);
    search();
    Hear({});
    EXPECT_TRUE(Heard(10));
}

TEST_F(BcnDeviceTest, ShowsAServer) {
    const auto servers = Open<BcnServer>();
    servers->SetAdvertise(true);
    EXPECT_TRUE(Heard(3));
    EXPECT_EQ(other.heard.back(),
              "HELLO * HTTP/1.0\r\nContent-Type: tavu/media-server\r\nName: Desk\r\nServer-Class: secondary\r\n"
              "Port: 32500\r\nResource-Identifier: our-own-id\r\nVersion: 1.2.3\r\n");
}

TEST_F(BcnDeviceTest, DoesNotHearThisMachine) {
    const auto servers = Open<BcnServer>();
    const FakeNetwork network({.hostNames = {"127.0.0.2"}});
    Beacon stranger(
        other.headers,
        {.address = "127.0.0.3", .searchPort = other.SearchPort(), .announcementPort = other.AnnouncementPort()});
    other.Announce("HELLO");
    stranger.Announce("HELLO");
    EXPECT_TRUE(Eventually([&] { return !events.empty(); }));
    EXPECT_EQ(events, QStringList{"appeared Attic http://127.0.0.3:32400"});
}

TEST_F(BcnDeviceTest, SearchesAlsoWhenAnotherProgramKeepsThePort) {
    QUdpSocket greedy;
    ASSERT_TRUE(greedy.bind(QHostAddress::AnyIPv4, 0, QUdpSocket::DontShareAddress));
    BcnPlace place = Place();
    place.announcementPort = greedy.localPort();
    const auto servers = Async::Make<BcnServer>(clock, place);
    EXPECT_THROW(Await(servers->OpenAsync()), TavuException);
    EXPECT_FALSE(servers->IsOpen());

    QObject::connect(servers.get(), &LanDiscovery::deviceAppeared, [&] { events << "appeared"; });
    std::stop_source end;
    const auto search = servers->DiscoverAsync(end.get_token());
    EXPECT_TRUE(Eventually([&] { return !events.empty(); }));
    end.request_stop();
    EXPECT_THROW(Await(search), Async::OperationCanceled);
}

TEST_F(BcnDeviceTest, SendsFromItsSearchPortUnlessThatIsShared) {
    constexpr auto shared = QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint;
    QUdpSocket hearer, program;
    ASSERT_TRUE(hearer.bind(QHostAddress::AnyIPv4, 0, shared));
    ASSERT_TRUE(program.bind(QHostAddress::AnyIPv4, 0, shared));
    std::set<int> ports;
    QObject::connect(&hearer, &QUdpSocket::readyRead, [&] {
        while (hearer.hasPendingDatagrams()) ports.insert(hearer.receiveDatagram().senderPort());
    });
    BcnPlace place = Place();
    place.searchPort = program.localPort();
    place.announcementPort = hearer.localPort();
    const auto servers = Async::Make<BcnServer>(clock, place);
    Await(servers->OpenAsync());
    servers->SetAdvertise(true);
    EXPECT_TRUE(Eventually([&] { return !ports.empty(); }));
    EXPECT_FALSE(ports.contains(place.searchPort)) << "answers to the other program must reach it";

    program.close();
    EXPECT_TRUE(Eventually([&] {
        clock.Advance(30s);
        return ports.contains(place.searchPort);
    })) << "where a firewall can let the answers in";
}

TEST(BroadcastAddresses, AreThoseOfTheNetworksThatAreWidelyUsed) {
    const auto directed = [](const char* address, int prefixLength) {
        QStringList texts;
        for (const QHostAddress& target : GetAllBroadcastAddresses({QHostAddress(address), prefixLength, {}}))
            texts << target.toString();
        EXPECT_EQ(texts.takeFirst(), "255.255.255.255");
        return texts.join(' ');
    };
    EXPECT_EQ(directed("192.168.1.20", 24), "192.168.1.255");
    EXPECT_EQ(directed("172.16.5.4", 16), "172.16.255.255");
    EXPECT_EQ(directed("10.1.2.3", 8), "10.255.255.255");
    EXPECT_EQ(directed("10.1.2.3", 23), "");
}
