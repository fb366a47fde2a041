#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/TavuContainer.h>

#include <Support/FakeNetwork.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using namespace std::chrono_literals;
using enum ConnectionState;

namespace {

std::shared_ptr<TavuContainer> Answer(const QByteArray& text) {
    return TavuContainer::FromXml({}, "/", "<MediaContainer " + text + "</MediaContainer>");
}

}  // namespace

struct TavuDeviceTest : testing::Test {
    using Connection = std::shared_ptr<TavuConnection>;
    using Type = TavuConnectionType;

    TavuDeviceTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
        attic->name = "Attic";
        manager.AddServer(attic);
        QObject::connect(
            attic.get(), &TavuDevice::activeConnectionChanged,
            [this](const Connection& now, const Connection& before) { told << Name(before) + " -> " + Name(now); });
        QObject::connect(attic.get(), &TavuDevice::activeConnectionStateChanged,
                         [this](const Connection& connection, ConnectionState before, ConnectionState now) {
                             told << QStringLiteral("%1: %2 -> %3").arg(Name(connection), Name(before), Name(now));
                         });
        QObject::connect(attic.get(), &TavuDevice::connectionChangeApprovalRequested,
                         [this](const Connection& connection) { told << Name(connection) + "?"; });
    }

    static QString Name(const Connection& connection) { return connection ? connection->address.host() : "none"; }
    static QString Name(ConnectionState state) { return QString::fromLatin1(EnumName(state)); }

    Connection Add(const char* address, Type type = Type::Local, ConnectionState state = Untested) {
        auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->type = type;
        connection->origin = ConnectionOrigin::MyTavu;
        connection->SetConnectionState(state);
        attic->AddOrReplaceConnection(connection);
        return connection;
    }

    QStringList Told() { return std::exchange(told, {}); }

    FakeNetwork network;
    Async::ManualClock clock;
    TavuServerManager manager;
    std::shared_ptr<TavuServer> attic = std::make_shared<TavuServer>("attic");
    QStringList told;
};

TEST_F(TavuDeviceTest, RanksItsConnections) {
    struct Candidate {
        const char* address;
        Type type;
        ConnectionState state;
    };
    enum { Near = 1, Far = 2, Both = 3 };  // where we are: local connections are preferred or not
    const struct {
        Candidate better, worse;
        int where;
    } cases[] = {
        {{"http://far", Type::Remote, Untested}, {"https://near", Type::Local, Unavailable}, Both},
        {{"http://far", Type::Remote, Available}, {"https://near", Type::Local, Unauthorized}, Both},
        // One that was not tested yet can be worth more than one that works.
        {{"https://near", Type::Local, Untested}, {"https://far", Type::Remote, Available}, Both},
        {{"https://far", Type::Remote, Available}, {"http://near", Type::Local, Untested}, Both},
        {{"https://far", Type::Remote, Untested}, {"http://near", Type::Local, Available}, Both},
        {{"https://near", Type::Local, Available}, {"https://far", Type::Remote, Untested}, Both},
        {{"https://near", Type::Local, Available}, {"https://far", Type::Remote, Available}, Near},
        {{"https://far", Type::Remote, Available}, {"https://near", Type::Local, Available}, Far},
        {{"http://near", Type::Local, Available}, {"https://far", Type::Remote, Available}, Near},
        {{"https://far", Type::Remote, Available}, {"http://near", Type::Local, Available}, Far},
        {{"https://near", Type::Local, Available}, {"http://near", Type::Local, Available}, Both},
        {{"http://near", Type::Local, Untested}, {"https://relay", Type::Relay, Available}, Both},
        {{"https://127.0.0.1", Type::Local, Available}, {"https://near", Type::Local, Available}, Both},
    };
    for (const auto& [better, worse, where] : cases) {
        const auto server = std::make_shared<TavuServer>("cellar");
        const auto add = [&](const Candidate& candidate) {
            auto connection = std::make_shared<TavuConnection>(QUrl(candidate.address));
            connection->type = candidate.type;
            connection->SetConnectionState(candidate.state);
            server->AddOrReplaceConnection(connection);
            return connection;
        };
        const auto second = add(worse), first = add(better);
        for (const bool preferLocal : {true, false}) {
            if (!(where & (preferLocal ? Near : Far))) continue;
            SCOPED_TRACE(testing::Message()
                         << better.address << " before " << worse.address << ", preferLocal " << preferLocal);
            EXPECT_TRUE(server->CompareConnections("test", first, second, preferLocal) < 0);
            EXPECT_TRUE(server->CompareConnections("test", second, first, preferLocal) > 0);
        }
    }

    const auto loopback = Add("https://127.0.0.1", Type::Local, Available),
               near = Add("https://near", Type::Local, Available);
    EXPECT_TRUE(attic->CompareConnections("test", near, loopback, true, TavuDevice::Loopback::Last) < 0);
    EXPECT_TRUE(attic->CompareConnections("test", loopback, loopback, true) == 0);
    EXPECT_TRUE(attic->CompareConnections("test", nullptr, loopback, true) > 0);
}

TEST_F(TavuDeviceTest, FollowsTheStatesOfItsConnections) {
    const auto first = Add("https://first"), second = Add("https://second");
    EXPECT_EQ(Told(), QStringList({"none -> first", "first: Unavailable -> Untested"}));
    EXPECT_TRUE(attic->IsLocal());

    second->SetConnectionState(Available);
    EXPECT_EQ(attic->ActiveConnection(), second);
    EXPECT_TRUE(attic->IsAvailable());
    second->SetConnectionState(Available);
    Told();

    clock.Advance(3s);
    EXPECT_EQ(second->StateAge(), 3s);
    first->SetConnectionState(Unavailable);
    EXPECT_EQ(Told(), QStringList()) << "nobody uses it";
    second->SetConnectionState(Unauthorized);
    EXPECT_EQ(Told(), QStringList({"second: Available -> Unauthorized"})) << "none is better";
    EXPECT_TRUE(attic->IsUnavailable());
    first->SetConnectionState(Available);
    EXPECT_EQ(attic->ActiveConnection(), first);

    attic->RemoveConnection(first);
    EXPECT_EQ(attic->ActiveConnection(), second);
    attic->RemoveConnection(second);
    EXPECT_EQ(attic->ActiveConnection(), nullptr);
    EXPECT_FALSE(attic->TrySetActiveConnection(second)) << "no longer listed";
}

TEST_F(TavuDeviceTest, TellsOfAChangeWhenItIsOver) {
    const auto first = Add("https://first", Type::Local, Available), second = Add("https://second");
    QList<int> counts;
    const auto count = [&] { counts << int(attic->Connections().size()); };
    QObject::connect(attic.get(), &TavuDevice::changed, count);
    QObject::connect(attic.get(), &TavuDevice::activeConnectionChanged, count);
    {
        const Async::Changes::Change all(deviceChanges);
        attic->RemoveConnection(first);
        attic->RemoveConnection(second);
        EXPECT_TRUE(counts.isEmpty());
    }
    EXPECT_EQ(counts, QList({0, 0, 0})) << "once that it changed, and twice of another active connection";
}

TEST_F(TavuDeviceTest, ListsAnAddressOnceAndOneRelay) {
    const auto first = Add("https://first"), second = Add("https://second");
    const auto again = Add("https://first");
    EXPECT_EQ(attic->Connections(), QList({again, second}));
    EXPECT_EQ(attic->ActiveConnection(), again);
    second->accessToken = "token";
    EXPECT_EQ(attic->GetAnyAccessToken(), "token");
    EXPECT_EQ(attic->GetConnectionForAddress(QUrl("http://second:443/x")), second);
    EXPECT_EQ(attic->GetConnectionForAddress(QUrl("https://second:32400")), nullptr);

    Add("https://relay-1", Type::Relay);
    const auto relay = Add("https://relay-2", Type::Relay);
    EXPECT_EQ(attic->Connections(), QList({again, second, relay}));
    again->SetConnectionState(Available);
    manager.SetPrimaryServer(attic);
    attic->TrySetActiveConnection(relay);
    const auto next = Add("https://relay-3", Type::Relay);
    EXPECT_EQ(attic->Connections(), QList({again, second, relay, next})) << "somebody watches a film over it";
}

TEST_F(TavuDeviceTest, AsksBeforeThePrimaryServerIsReachedOverPlainHttp) {
    const auto search = manager.BeginServerDiscovery();  // until it is over, no server becomes primary unasked
    const auto secure = Add("https://secure", Type::Local, Available), plain = Add("http://plain");
    secure->SetConnectionState(Unavailable);
    EXPECT_EQ(attic->ActiveConnection(), plain) << "it is not the primary server";
    secure->SetConnectionState(Available);
    plain->SetConnectionState(Untested);

    manager.SetPrimaryServer(attic);
    Told();
    secure->SetConnectionState(Unavailable);
    EXPECT_EQ(Told(), QStringList("secure: Available -> Unavailable")) << "nobody knows whether plain http works";
    plain->SetConnectionState(Available);
    EXPECT_EQ(Told(), QStringList("plain?"));
    EXPECT_EQ(attic->ActiveConnection(), secure);
    EXPECT_EQ(attic->ConnectionQueuedForApproval(), plain);
    attic->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
    EXPECT_EQ(Told(), QStringList()) << "asked already";

    EXPECT_FALSE(attic->SetConnectionChangeApproved(secure, true));
    EXPECT_TRUE(attic->SetConnectionChangeApproved(plain, false));
    EXPECT_EQ(attic->ActiveConnection(), secure);
    attic->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
    EXPECT_TRUE(attic->SetConnectionChangeApproved(plain, true));
    EXPECT_EQ(attic->ActiveConnection(), plain);
    EXPECT_FALSE(attic->SetConnectionChangeApproved(plain, true));
}

TEST_F(TavuDeviceTest, HasCopiesThatSayNothing) {
    const auto secure = Add("https://secure", Type::Local, Available), plain = Add("http://plain");
    Add("https://other", Type::Local, Unavailable);
    manager.SetPrimaryServer(attic);
    attic->RemoveConnection(secure);
    EXPECT_EQ(attic->ActiveConnection(), secure) << "until the user has answered";
    EXPECT_EQ(attic->ConnectionQueuedForApproval(), plain);
    Told();

    const auto copy = attic->Copy();
    for (const auto& connection : copy->Connections()) EXPECT_EQ(connection->Device(), copy);
    EXPECT_EQ(copy->ActiveConnection()->Device(), copy);
    EXPECT_EQ(copy->ConnectionQueuedForApproval(), copy->Connections().first());
    copy->TrySetActiveConnection(copy->Connections().first());
    EXPECT_EQ(Told(), QStringList());
}

TEST_F(TavuDeviceTest, LearnsFromTheServersAnswer) {
    using enum ConnectionCapability;
    const struct {
        QByteArray answer;
        ConnectionCapabilities capabilities;
    } cases[] = {
        {">", PhotoTranscoder | Channels},  // an old server
        {"version='0.9.12.9'>", PhotoTranscoder | Channels},
        {"version='0.9.13.0-abc'>", Channels},
        {"version='0.9.12.9' transcoderPhoto='0' allowChannelAccess='0'>", {}},
        {"serverClass='secondary'>", Secondary},
        {"transcoderVideo='1' transcoderPhoto='1' myTavuSigninState='ok' streamingBrainVersion='2'>"
         "<Directory key='hubs'/>",
         VideoTranscoder | PhotoTranscoder | IsSignedIntoMyTavu | StreamingDecision | Channels | Hubs},
    };
    for (const auto& [answer, capabilities] : cases)
        EXPECT_EQ(TavuDevice::GetCapabilities(*Answer(answer)), capabilities) << answer.constData();

    const auto connection = Add("https://first");
    const auto answer = Answer("friendlyName='Loft' version='1.2.3.4-x' maxUploadBitrate='2000'>");
    connection->SetConnectionState(Available, answer.get());
    EXPECT_EQ(attic->name, "Loft");
    EXPECT_EQ(attic->version, QVersionNumber({1, 2, 3, 4}));
    EXPECT_EQ(attic->product, "Tavu Media Server");
    EXPECT_EQ(connection->maxUploadBitrate, 2000);

    // It was updated, and set up anew, between two tests.
    connection->SetConnectionState(Available, Answer("version='1.3' streamingBrainVersion='2' product='Loft'>").get());
    EXPECT_EQ(attic->version, QVersionNumber({1, 3}));
    EXPECT_EQ(attic->capabilities, StreamingDecision | Channels);
    EXPECT_EQ(attic->product, "Loft");
    EXPECT_EQ(connection->maxUploadBitrate, std::nullopt);

    const auto player = std::make_shared<TavuPlayer>("kitchen");
    const auto way = std::make_shared<TavuConnection>(QUrl("http://10.0.0.7"));
    player->AddOrReplaceConnection(way);
    EXPECT_FALSE(player->IsObsolete());
    way->SetConnectionState(Available, Answer("><Player machineIdentifier='other' title='Other'/>"
                                              "<Player machineIdentifier='kitchen' title='Kitchen' protocolVersion='0' "
                                              "protocolCapabilities='playback,odd,Timeline'/>")
                                           .get());
    EXPECT_EQ(player->name, "Kitchen");
    EXPECT_EQ(player->product, "") << "it is no media server";
    EXPECT_EQ(player->playerCapabilities, PlayerProtocolCapability::Playback | PlayerProtocolCapability::Timeline);
    EXPECT_TRUE(player->IsObsolete());
}

TEST_F(TavuDeviceTest, TestsAConnectionWhenThatMayTellSomethingNew) {
    attic->capabilities = {};
    const auto connection = Add("https://first");
    const auto isDue = [&](std::optional<bool> recentlySuccessful = {}) {
        return connection->ShouldTestConnection(recentlySuccessful);
    };
    EXPECT_TRUE(isDue());
    connection->SetConnectionState(Available);
    clock.Advance(30s);
    EXPECT_FALSE(isDue());
    clock.Advance(1s);
    EXPECT_TRUE(isDue());
    connection->InformCommunicationSuccessful();
    EXPECT_FALSE(isDue()) << "it has just worked";
    connection->SetConnectionState(Unavailable);
    EXPECT_TRUE(isDue());
    EXPECT_FALSE(isDue(false));
    clock.Advance(121s);
    EXPECT_TRUE(isDue(false));
    connection->SetConnectionState(Unauthorized);
    clock.Advance(10min);
    EXPECT_FALSE(isDue());
    clock.Advance(1s);
    EXPECT_TRUE(isDue());

    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const auto plain = Add("http://plain");
    EXPECT_TRUE(plain->ShouldTestConnection()) << "somebody may be there, so that the user can be asked";
    plain->SetConnectionState(Available);
    EXPECT_TRUE(plain->ShouldTestConnection()) << "which closes it";
    EXPECT_TRUE(Add("http://127.0.0.1:32400")->ShouldTestConnection());
}
