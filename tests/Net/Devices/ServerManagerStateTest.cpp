#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>

#include <gtest/gtest.h>

#include <QBuffer>

using namespace TavuNet;

namespace {

std::shared_ptr<TavuConnection> Way(const char* address, TavuConnectionType type = TavuConnectionType::Local) {
    auto connection = std::make_shared<TavuConnection>(QUrl(address));
    connection->type = type;
    connection->SetConnectionState(ConnectionState::Available);
    return connection;
}

QByteArray Write(TavuServerManagerState state) {
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    Saved::Write(file, state);
    return file.data();
}

TavuServerManagerState Read(QByteArray text) {
    QBuffer file(&text);
    file.open(QIODevice::ReadOnly);
    TavuServerManagerState state;
    Saved::Read(file, state);
    return state;
}

}  // namespace

TEST(ServerManagerState, BringsBackWhatCanStillBeThere) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    QByteArray file;
    {
        TavuServerManager manager;
        const auto attic = std::make_shared<TavuServer>("attic");
        attic->name = "Attic";
        attic->version = {0, 9, 17, 0};
        attic->ownerId = "7";
        attic->isOnOurNetwork = true;
        attic->librarySectionInfo = {{true, "5f"}};
        attic->SetCustomProperty("LibrarySection:5f:ActivePivotName", "folders");
        attic->AddOrReplaceConnection(Way("http://10.0.0.5:32400"));
        attic->AddOrReplaceConnection(Way("https://relay.example", TavuConnectionType::Relay));
        attic->AddOrReplaceConnection(Way("https://attic.example:32400", TavuConnectionType::Remote));
        manager.AddServer(attic);
        const auto distant = std::make_shared<TavuServer>("distant");
        distant->AddOrReplaceConnection(Way("https://relay.example", TavuConnectionType::Relay));
        manager.AddServer(distant);
        const auto den = std::make_shared<TavuPlayer>("den");
        den->protocolVersion = QVersionNumber(2);
        den->playerCapabilities = PlayerProtocolCapability::Timeline | PlayerProtocolCapability::Playback;
        den->AddOrReplaceConnection(Way("http://10.0.0.7:32433"));
        manager.AddPlayer(den);
        manager.SetPrimaryServer(attic);
        manager.EndServerSearch();
        file = Write(manager.GetPersistenceState());
    }
    EXPECT_TRUE(file.contains("<PlayerCapabilities>Timeline Playback</PlayerCapabilities>"));
    EXPECT_TRUE(file.contains("<ProtocolVersion><s:_Build>0</s:_Build><s:_Major>2</s:_Major>"));

    TavuServerManager manager;
    manager.Restore(Read(file));
    EXPECT_EQ(manager.FindServer("distant"), nullptr) << "relays are made anew";
    const auto attic = manager.FindServer("attic");
    ASSERT_TRUE(attic);
    EXPECT_EQ(manager.PrimaryServer(), attic);
    EXPECT_EQ(attic->ToString(), "Attic (0.9.17.0, unknown)");
    EXPECT_EQ(attic->ownerId, "7");
    EXPECT_EQ(attic->librarySectionInfo, QList({LibrarySectionInfo{true, "5f"}}));
    EXPECT_EQ(attic->CustomProperties().Get("LibrarySection:5f:ActivePivotName"), "folders");
    ASSERT_EQ(attic->Connections().size(), 2);
    EXPECT_EQ(attic->Connections()[0]->address, QUrl("https://attic.example:32400")) << "nobody listens there";
    EXPECT_EQ(attic->Connections()[0]->State(), ConnectionState::Untested);
    EXPECT_EQ(attic->ActiveConnection(), attic->Connections()[0]) << "plain http is nearer, but not allowed yet";
    const auto den = manager.FindPlayer("den");
    ASSERT_TRUE(den);
    EXPECT_EQ(den->protocolVersion, QVersionNumber({2, 0, 0, 0}));
    EXPECT_EQ(manager.ServerDiscoverySequenceNumber(), 1);
}

/// Only who gave an address takes it away. But another one of the home may not be allowed to see it.
TEST(ServerManagerState, KeepsWhatAUserTypedInWhileAnotherOneIsThere) {
    using enum AccountChange;
    const MyTavuAccount jane{.accessToken = "jane-1", .id = 1001}, mia{.accessToken = "mia-1", .id = 1003};
    const struct {
        MyTavuAccount next;
        AccountChange change;
        bool isThere;
    } cases[] = {
        {jane, Switched, true}, {{.accessToken = "tom-1", .id = 1002}, Switched, false}, {{}, SignedOut, true}};
    for (const auto& [next, change, isThere] : cases) {
        QByteArray file;
        {
            TavuServerManager manager;
            manager.SetMyTavuAccount(jane, SignedIn);
            const auto listed = Way("https://attic.example");
            listed->origin = ConnectionOrigin::MyTavu;
            for (const auto& way : {Way("http://10.0.0.5:32400"), listed}) {
                way->accessToken = "jane-1@attic";
                manager.MergeConnection(std::make_shared<TavuServer>("attic"), way);
            }
            manager.SetMyTavuAccount(mia, Switched);
            EXPECT_TRUE(manager.AllServers().isEmpty());
            file = Write(manager.GetPersistenceState());
        }
        TavuServerManager manager;
        manager.Restore(Read(file));
        EXPECT_TRUE(manager.AllServers().isEmpty());
        manager.SetMyTavuAccount(next, change);
        const auto attic = manager.FindServer("attic");
        ASSERT_EQ(attic != nullptr, isThere);
        if (!attic) continue;
        ASSERT_EQ(attic->Connections().size(), 1);
        EXPECT_EQ(attic->Connections().front()->address, QUrl("http://10.0.0.5:32400"));
        EXPECT_EQ(attic->GetAnyAccessToken(), "");
        manager.SetMyTavuAccount({}, SignedOut);
        EXPECT_EQ(manager.AllServers(), QList({attic})) << "from then on as before";
    }
}

TEST(ServerManagerState, SkipsOnlyWhatItCannotRead) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const QByteArray connection = "<TavuConnectionState><Address>http://10.0.0.5:32400</Address></TavuConnectionState>";
    const QByteArray broken =
        "<TavuConnectionState><Address></Address></TavuConnectionState>"
        "<TavuConnectionState><Address>nowhere</Address></TavuConnectionState>"
        "<TavuConnectionState><Address>http://169.254.1.1:32400</Address></TavuConnectionState>";
    const auto server = [&](const QByteArray& id, const QByteArray& connections, const QByteArray& version = {}) {
        return "<TavuServerState><Connections>" + connections + "</Connections><Id>" + id + "</Id><Version>" + version +
               "</Version></TavuServerState>";
    };
    TavuServerManager manager;
    manager.Restore(Read("<TavuServerManagerState><Servers>" + server("attic", broken + connection, "new") +
                         server("attic", connection) + server("lost", broken) + server("cellar", connection, "1.2.3") +
                         "</Servers><StoredPrimaryServerId>cellar</StoredPrimaryServerId></TavuServerManagerState>"));
    EXPECT_EQ(manager.AllServers().size(), 2);
    EXPECT_EQ(manager.FindServer("attic")->Connections().size(), 1);
    EXPECT_TRUE(manager.FindServer("attic")->version.isNull());
    EXPECT_EQ(manager.PrimaryServer()->version, QVersionNumber(1, 2, 3));
}
