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

TEST(ServerManagerState, LeavesWhatTheNetworkHasToUnrestrictedUsers) {
    for (const bool isRestricted : {false, true}) {
        TavuServerManager manager;
        const auto found = Way("http://attic.example:32400");
        found->origin = ConnectionOrigin::Discovered;
        manager.MergeConnection(std::make_shared<TavuServer>("attic"), found);
        manager.SetMyTavuAccount({.accessToken = "token", .id = 1003, .isRestricted = isRestricted},
                                 AccountChange::SignedIn);
        EXPECT_EQ(manager.AllServers().empty(), isRestricted);
    }
}

/// Only who gave an address takes it away. But another one of the home may not be allowed to see it.
TEST(ServerManagerState, KeepsWhatEachUserTypedIn) {
    using enum AccountChange;
    const MyTavuAccount nobody, jane{.accessToken = "jane-1", .id = 1001}, mia{.accessToken = "mia-1", .id = 1003},
        child{.accessToken = "child-1", .id = 1004, .isRestricted = true};
    const struct {
        MyTavuAccount user;
        AccountChange change;
        QStringList seen;
        QString typedIn, found, deleted;  ///< what he does then
    } steps[] = {
        {.user = nobody, .change = Updated, .seen = {}, .typedIn = "hall"},
        {.user = jane, .change = SignedIn, .seen = {"hall"}, .typedIn = "attic"},
        {.user = nobody, .change = SignedOut, .seen = {"attic", "hall"}},
        {.user = mia, .change = SignedIn, .seen = {"hall"}, .typedIn = "den", .found = "attic"},
        {.user = nobody, .change = SignedOut, .seen = {"attic", "den", "hall"}, .deleted = "attic"},
        {.user = jane, .change = SignedIn, .seen = {"attic", "hall"}},
        {.user = child, .change = Switched, .seen = {}, .found = "hall"},
        {.user = mia, .change = Switched, .seen = {"den", "hall"}, .found = "attic"},
        {.user = nobody, .change = SignedOut, .seen = {"attic", "den", "hall"}},
        {.user = jane, .change = SignedIn, .seen = {"attic", "hall"}, .deleted = "hall"},
        {.user = mia, .change = SignedIn, .seen = {"den"}, .deleted = "den"},
        {.user = jane, .change = Switched, .seen = {"attic"}, .deleted = "attic"},
        {.user = jane, .change = Updated, .seen = {}},
        {.user = nobody, .change = SignedOut, .seen = {}},
    };
    for (const bool isRestarted : {false, true}) {
        auto manager = std::make_unique<TavuServerManager>();
        int number = 0;
        for (const auto& [user, change, seen, typedIn, found, deleted] : steps) {
            SCOPED_TRACE(testing::Message() << "step " << ++number << (isRestarted ? ", with restarts" : ""));
            manager->SetMyTavuAccount(user, change);
            QStringList known;
            for (const auto& server : manager->AllServers()) {
                known << server->id;
                ASSERT_EQ(server->Connections().size(), 1);
                EXPECT_EQ(server->Connections().front()->origin, ConnectionOrigin::Manual) << "no search removes it";
            }
            known.sort();
            EXPECT_EQ(known, seen);

            const auto add = [&](const QString& id, const QString& address, ConnectionOrigin origin) {
                const auto way = Way(qPrintable(address.arg(id)));
                way->origin = origin;
                way->accessToken = user.accessToken;
                manager->MergeConnection(std::make_shared<TavuServer>(id), way);
            };
            if (!typedIn.isEmpty()) add(typedIn, "http://%1.example:32400", ConnectionOrigin::Manual);
            if (!found.isEmpty()) add(found, "http://%1.example:32400", ConnectionOrigin::Discovered);
            if (!deleted.isEmpty()) manager->RemoveServer(manager->FindServer(deleted));
            if (user.IsSignedIn())
                for (const auto& server : manager->AllServers())
                    add(server->id, "https://%1.example", ConnectionOrigin::MyTavu);

            const QByteArray file = Write(manager->GetPersistenceState());
            for (const auto& other : {jane, mia})
                EXPECT_EQ(file.contains(other.accessToken.toUtf8()), other.id == user.id);
            if (!isRestarted) continue;
            manager.reset();
            manager = std::make_unique<TavuServerManager>();
            manager->Restore(Read(file));
        }
    }
}

TEST(ServerManagerState, KeepsWhatEachUserChoseInALibrary) {
    const MyTavuAccount jane{.accessToken = "jane-1", .id = 1001}, mia{.accessToken = "mia-1", .id = 1003};
    constexpr auto sorting = "LibrarySection:5f:SortField";
    auto manager = std::make_unique<TavuServerManager>();
    const auto come = [&](const MyTavuAccount& user) {
        manager->SetMyTavuAccount(user, AccountChange::Switched);
        EXPECT_FALSE(manager->FindServer("attic")) << "the account service has yet to say who may use it";
        const auto way = Way("https://attic.example");
        way->origin = ConnectionOrigin::MyTavu;
        manager->MergeConnection(std::make_shared<TavuServer>("attic"), way);
        return manager->FindServer("attic");
    };
    come(jane)->SetCustomProperty(sorting, "addedAt");
    const auto mias = come(mia);
    EXPECT_EQ(mias->CustomProperties().Get(sorting), "");
    mias->SetCustomProperty(sorting, "year");
    const QByteArray file = Write(manager->GetPersistenceState());
    manager.reset();
    manager = std::make_unique<TavuServerManager>();
    manager->Restore(Read(file));
    EXPECT_EQ(come(jane)->CustomProperties().Get(sorting), "addedAt");
    EXPECT_EQ(come(mia)->CustomProperties().Get(sorting), "year");

    // A server in the network stays when they sign out.
    const auto way = Way("http://10.0.0.5:32400");
    way->origin = ConnectionOrigin::Discovered;
    manager->MergeConnection(std::make_shared<TavuServer>("attic"), way);
    for (const auto& [user, choice] : {std::pair(&mia, "year"), {&jane, "addedAt"}, {&mia, "year"}}) {
        manager->SetMyTavuAccount({}, AccountChange::SignedOut);
        ASSERT_TRUE(manager->FindServer("attic"));
        EXPECT_EQ(manager->FindServer("attic")->CustomProperties().Get(sorting), "");
        manager->SetMyTavuAccount(*user, AccountChange::SignedIn);
        EXPECT_EQ(manager->FindServer("attic")->CustomProperties().Get(sorting), choice);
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
