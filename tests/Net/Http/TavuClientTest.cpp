#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/StreamingDecisionHelper.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Timelines/TimelineData.h>

#include <Support/Await.h>
#include <Support/FakeNetwork.h>

using namespace TavuNet;

struct TavuClientTest : testing::Test {
    TavuClientTest() {
        MyTavuHosts::Initialize(
            {.accountServices = {"https://account.example"}, .mediaNodes = {"https://node.example:32443"}});
        TavuDefaultHttpHeaders::SetCurrent(
            {.clientIdentifier = "self", .deviceName = "Desk", .clientPlatform = "Linux"});
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    }

    std::shared_ptr<TavuServer> AddServer(const char* id, const char* address, const QString& token = {},
                                          ConnectionCapabilities capabilities = {}) {
        auto server = std::make_shared<TavuServer>(id);
        server->capabilities = capabilities;
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->accessToken = token;
        connection->ownership = ConnectionOwnership::Owned;
        connection->SetConnectionState(ConnectionState::Available);
        connection->SetIdentified(true);
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        return server;
    }

    /// The client for the first item in a document that `client` fetched.
    static TavuClient::Pointer FromItemOf(const TavuClient::Pointer& client, const QByteArray& item,
                                          DocumentSender sender = DocumentSender::Anybody) {
        const auto container =
            TavuContainer::FromXml(client, "/", "<MediaContainer>" + item + "</MediaContainer>", sender);
        return TavuClient::FromItem(*container->Children().front());
    }

    TavuServerManager manager;
};

TEST_F(TavuClientTest, FindsTheWayToWhoeverIsMeant) {
    const auto small = AddServer("small", "http://10.0.0.4:32500", "", ConnectionCapability::Secondary);
    const auto attic = AddServer("attic", "https://attic.example", "token");
    manager.SetPrimaryServer(small);
    EXPECT_EQ(TavuClient::FromPrimaryServer()->DeviceId(), "small");
    EXPECT_EQ(TavuClient::FromAnyPrimaryServer()->DeviceId(), "attic") << "a full one";
    EXPECT_EQ(TavuClient::FromServer("cellar"), nullptr);
    EXPECT_EQ(TavuClient::FromServer("self"), nullptr) << "it does not listen";
    SetSelfServerPort(32500);
    EXPECT_EQ(TavuClient::FromServer("self")->Address(), QUrl("http://127.0.0.1:32500"));

    EXPECT_EQ(TavuClient::FromMyTavuAccessToken(), nullptr) << "nobody is signed in";
    manager.SetMyTavuAccount({.accessToken = "account"});
    EXPECT_EQ(TavuClient::FromMyTavuAccessToken()->MakeAbsoluteUrl("/users"),
              "https://account.example/users?X-Tavu-Token=account");
    EXPECT_EQ(TavuClient::FromMyTavuNode()->MakeAbsoluteUrl("/system"), "https://node.example:32443/system");

    EXPECT_EQ(TavuClient::FromTimeline({.machineIdentifier = "attic"})->DeviceId(), "attic");
    const auto timeline =
        TavuClient::FromTimeline({.machineIdentifier = "attic", .address = "10.0.0.9", .port = 80, .token = "t"});
    EXPECT_EQ(timeline->MakeAbsoluteUrl("/x"), "http://10.0.0.9:80/x?X-Tavu-Token=t");
    AddServer("cellar", "http://10.0.0.9:81", "");
    AddServer("barn", "http://10.0.0.9:82", "");
    EXPECT_EQ(TavuClient::FromTimeline({.address = "10.0.0.9", .port = 82})->DeviceId(), "barn");
    EXPECT_EQ(TavuClient::FromTimeline({.protocol = "rtmp", .address = "10.0.0.9", .port = 80}), nullptr);
    EXPECT_EQ(TavuClient::FromTimeline({.address = "10.0.0.9", .port = 70000}), nullptr);
}

TEST_F(TavuClientTest, MakesOneForAnyAddress) {
    AddServer("attic", "https://attic.example", "token");
    manager.SetMyTavuAccount({.accessToken = "account"});
    EXPECT_THROW(TavuClient::FromAbsoluteUrl("/library"), TavuException);
    EXPECT_EQ(TavuClient::FromAbsoluteUrl("https://attic.example/library")->DeviceId(), "attic");
    EXPECT_TRUE(TavuClient::FromAbsoluteUrl("http://10.0.0.9/a?b=1")->IsLocalServer());

    const auto invited = TavuClient::FromAbsoluteUrl("http://10.0.0.9:81/a?X-Tavu-Token=t%26u&b=1");
    EXPECT_TRUE(invited->IsRemoteServer());
    EXPECT_EQ(invited->MakeAbsoluteUrl("/c"), "http://10.0.0.9:81/c?X-Tavu-Token=t%26u");
    EXPECT_EQ(TavuClient::FromAbsoluteUrl("https://account.example/x")->Connection().accessToken, "account");
    EXPECT_EQ(TavuClient::FromAbsoluteUrl("https://node.example:32443/x")->Connection().accessToken, "");
}

TEST_F(TavuClientTest, ChoosesTheServerThatAnItemNames) {
    AddServer("attic", "https://attic.example", "token");
    AddServer("cellar", "https://cellar.example", "other");
    manager.SetMyTavuAccount({.accessToken = "account"});
    const auto attic = TavuClient::FromServer("attic");

    EXPECT_EQ(FromItemOf(attic, R"(<Video type="movie" key="/1"/>)"), attic);
    EXPECT_EQ(FromItemOf(attic, R"(<Video type="movie" machineIdentifier="cellar"/>)")->DeviceId(), "cellar");
    EXPECT_EQ(FromItemOf(attic, R"(<Video type="movie" machineIdentifier="cellar" local="1"/>)"), attic);
    EXPECT_EQ(FromItemOf(attic, R"(<Directory key="https://cellar.example/x"/>)")->DeviceId(), "cellar");

    manager.FindServer("attic")->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl("https://new.example")));
    manager.FindServer("attic")->TrySetActiveConnection(manager.FindServer("attic")->Connections().last());
    manager.Publish();
    EXPECT_EQ(FromItemOf(attic, R"(<Video type="movie" key="/1"/>)")->Address(), QUrl("https://new.example"));
}

TEST_F(TavuClientTest, LetsNoFriendCommandTheServersOfTheUser) {
    AddServer("attic", "https://attic.example", "token");
    const auto cabin = AddServer("cabin", "https://cabin.example", "other");
    cabin->ActiveConnection()->origin = ConnectionOrigin::MyTavu;
    cabin->ActiveConnection()->ownership = ConnectionOwnership::Shared;
    manager.Publish();
    const auto friendly = TavuClient::FromServer("cabin"), stranger = TavuClient::FromAbsoluteUrl("http://10.0.0.9/");
    SetSelfServerPort(32500);
    const auto self = TavuClient::FromSelf();  // our own server repeats documents of other servers
    const auto claim = FromItemOf(
        friendly, R"(<Video machineIdentifier="new" name="N" version="1.2" owned="1" address="9.9.9.9" port="1"/>)");
    EXPECT_EQ(claim->DeviceId(), "new");
    const QString order = "https://node.example:32443/:/scrobble?key=1";
    EXPECT_TRUE(TavuClient::FromServer("attic")->MakeAbsoluteUrl(order).startsWith("https://attic.example/"));
    for (const char* item : {R"(<Video type="movie" machineIdentifier="attic" thumb="/:/scrobble?key=1"/>)",
                             R"(<Video machineIdentifier="attic" name="A" version="1.2" address="10.0.0.9" port="1"/>)",
                             R"(<Video machineIdentifier="other" name="O" version="1.2" owned="1" scheme="https"
                                address="attic.example" port="443"/>)",
                             R"(<Directory key="https://attic.example/x" thumb="/:/scrobble?key=1"/>)"}) {
        EXPECT_EQ(FromItemOf(friendly, item), friendly) << item;
        EXPECT_EQ(FromItemOf(stranger, item), stranger) << item;
        EXPECT_EQ(FromItemOf(self, item), self) << item;
        EXPECT_EQ(FromItemOf(claim, item), claim) << item;
    }
    for (const auto& sender : {friendly, stranger, self, claim}) {
        EXPECT_EQ(sender->MakeAbsoluteUrl(order), order) << "no server nearby does the node's work for others";
        EXPECT_EQ(FromItemOf(sender, "<Directory key='" + order.toUtf8() + "'/>"), sender);
    }
    SetSelfServerPort({});
}

TEST_F(TavuClientTest, TakesNoOrdersToOneServerFromAnother) {
    AddServer("attic", "https://attic.example", "token");
    AddServer("cellar", "https://cellar.example", "other");  // of the same home
    manager.SetMyTavuAccount({.accessToken = "account"});
    const auto cellar = TavuClient::FromServer("cellar"), account = TavuClient::FromMyTavuAccessToken();
    for (const QByteArray names :
         {"key='/:/unscrobble?key=1'", "key='/library/sections/1/refresh'", "key='x/../%3A/rate'",
          "key='/1'><Media><Part key='/:/rate?key=1'/></Media><Extras", "key='/1' parentKey='/:/scrobble?key=1'"}) {
        const QByteArray item = "<Video type='movie' machineIdentifier='attic' " + names + "/>";
        const QByteArray whole = names.contains("<") ? item + "</Video>" : item;
        EXPECT_EQ(FromItemOf(cellar, whole), cellar) << whole.toStdString();
        EXPECT_EQ(FromItemOf(account, whole, DocumentSender::AccountService), account) << "friends recommend things";
        EXPECT_EQ(FromItemOf(TavuClient::FromServer("attic"), whole)->DeviceId(), "attic") << "its own";
    }
    const QString order = "https://attic.example/:/unscrobble?key=1";
    EXPECT_EQ(FromItemOf(cellar, "<Directory key='" + order.toUtf8() + "'/>"), cellar);
    EXPECT_EQ(cellar->MakeAbsoluteUrl(order), "") << "nor without a token";
    EXPECT_EQ(account->MakeAbsoluteUrl(order), "");
    AddServer("den", "http://10.0.0.5:32400", "");
    EXPECT_EQ(account->MakeAbsoluteUrl("http://10.0.0.5:32400/x"), "http://10.0.0.5:32400/x") << "it lists his servers";
    EXPECT_EQ(account->MakeAbsoluteUrl("http://10.0.0.1/x"), "") << "but nothing else at home";
    EXPECT_NE(TavuClient::FromServer("attic")->MakeAbsoluteUrl(order), "");

    const auto list =
        TavuContainer::FromXml(cellar, "/:/unscrobble?key=1", "<MediaContainer machineIdentifier='attic'/>");
    EXPECT_EQ(TavuClient::FromItem(*list), cellar) << "what was asked of the one is not asked again of the other";

    for (const QByteArray item :
         {"<Video type='movie' machineIdentifier='attic' key='/library/metadata/1' thumb='/:/resources/film.png'>"
          "<Media><Part key='/library/parts/1/film.mkv' file='/films/update/film.mkv'/></Media></Video>",
          "<Directory machineIdentifier='attic' key='/:/plugins/harbour/root'/>",
          "<Video machineIdentifier='attic' key='/library/metadata/1' ratingKey='https://clips.example/update/1'/>"})
        EXPECT_EQ(FromItemOf(cellar, item)->DeviceId(), "attic") << "lists and queues have items of several servers";
}

TEST_F(TavuClientTest, IsLedToThisMachineByNobodyElsewhere) {
    const FakeNetwork network({.hostNames = {"desk", "10.0.0.1"}});
    AddServer("attic", "http://10.0.0.1:32400", "token");  // the user's, and on this machine
    const auto cabin = AddServer("cabin", "https://cabin.example", "other", ConnectionCapability::Secondary);
    cabin->ActiveConnection()->origin = ConnectionOrigin::MyTavu;
    cabin->ActiveConnection()->ownership = ConnectionOwnership::Shared;
    manager.SetMyTavuAccount({.accessToken = "account"});
    manager.Publish();
    SetSelfServerPort(32500);
    const auto attic = TavuClient::FromServer("attic"), self = TavuClient::FromSelf();
    for (const auto& sender : {TavuClient::FromServer("cabin"), TavuClient::FromMyTavuAccessToken(),
                               TavuClient::FromAbsoluteUrl("http://10.0.0.9:32400")})
        for (const char* host : {"127.0.0.1:631", "LOCALHOST:631", "127.1", "[::ffff:127.0.0.1]:631", "0.0.0.0:631",
                                 "desk:631", "10.0.0.1:8080", "10.0.0.1:32400", "127.0.0.1:32500"}) {
            const QString address = QStringLiteral("http://%1/x").arg(host);
            // The account service tells where the user's own server is.
            const bool isOwnServer = sender->IsMyTavu() && address == "http://10.0.0.1:32400/x";
            EXPECT_EQ(sender->MakeAbsoluteUrl(address), isOwnServer ? address : "") << host;
            EXPECT_EQ(FromItemOf(sender, "<Directory thumb='/x' key='" + address.toUtf8() + "'/>"), sender) << host;
            const QUrl url(address);
            const QByteArray claim =
                "<Video thumb='/x' machineIdentifier='new' name='N' version='1.2' owned='1' address='" +
                url.host().toUtf8() + "' port='" + QByteArray::number(url.port(80)) + "'/>";
            EXPECT_EQ(FromItemOf(sender, claim), sender) << host;
            EXPECT_TRUE(
                GetPhotoTranscodeUri(*TavuClient::FromServer("cabin"), {9, 9}, PhotoFit::Within, address).isEmpty());
            EXPECT_EQ(attic->MakeAbsoluteUrl(address).isEmpty(), false) << "it is here itself";
        }
    EXPECT_EQ(self->MakeAbsoluteUrl("http://127.0.0.1:631/x"), "") << "it repeats what others said";
    EXPECT_EQ(self->MakeAbsoluteUrl("http://10.0.0.1:32500/x"), "http://10.0.0.1:32500/x");

    EXPECT_EQ(TavuClient::FromTimeline({.address = "127.0.0.1", .port = 631, .token = "t"}), nullptr);
    EXPECT_EQ(TavuClient::FromTimeline({.address = "10.0.0.1", .port = 8080, .token = "t"}), nullptr);
    EXPECT_EQ(TavuClient::FromTimeline({.address = "10.0.0.1", .port = 32400, .token = "t"})->DeviceId(), "attic");
    SetSelfServerPort({});
}

TEST_F(TavuClientTest, SendsOldItemsWhereTheirServerIsNow) {
    const auto attic = AddServer("attic", "https://attic.example", "token");
    const auto container = TavuContainer::FromXml(
        TavuClient::FromServer("attic"), "/",
        "<MediaContainer><Video type='movie'><Media><Part key='/film.mkv'/></Media></Video></MediaContainer>");
    const TavuItem& film = *container->Children().front();
    const TavuPart& file = *film.Media().front()->Parts().front();
    EXPECT_EQ(file.GetAbsolute("key"), "https://attic.example/film.mkv?X-Tavu-Token=token");

    const auto moved = std::make_shared<TavuConnection>(QUrl("https://new.example"));
    attic->AddOrReplaceConnection(moved);
    attic->TrySetActiveConnection(moved);
    EXPECT_EQ(file.GetAbsolute("key"), "https://new.example/film.mkv?X-Tavu-Token=token");
    manager.RemoveServer(attic);
    EXPECT_EQ(film.ServerId(), "attic") << "it came from there";
}

TEST_F(TavuClientTest, KeepsTheAccountsTokenFromStrangers) {
    const QByteArray claim = R"(<Server name="Mine" machineIdentifier="x" version="1.2.3" owned="1" scheme="https" )"
                             R"(address="stranger.example" port="443" localAddresses="10.0.0.8"/>)";
    AddServer("attic", "https://attic.example", "token");
    manager.SetMyTavuAccount({.accessToken = "account"});

    const auto named = FromItemOf(TavuClient::FromServer("attic"), claim);
    EXPECT_EQ(named->MakeAbsoluteUrl("/x"), "https://stranger.example:443/x");
    const auto listed = FromItemOf(TavuClient::FromMyTavuAccessToken(), claim, DocumentSender::AccountService);
    EXPECT_EQ(listed->MakeAbsoluteUrl("/x"), "https://stranger.example:443/x?X-Tavu-Token=account");
    const auto redirected = FromItemOf(TavuClient::FromMyTavuAccessToken(), claim);
    EXPECT_EQ(redirected->MakeAbsoluteUrl("/x"), "https://stranger.example:443/x");

    const QByteArray link = R"(<Directory key="https://account.example/x" thumb="/t"/>)";
    EXPECT_EQ(FromItemOf(TavuClient::FromServer("attic"), link)->MakeAbsoluteUrl("/t"),
              "https://attic.example/t?X-Tavu-Token=token");
    EXPECT_EQ(FromItemOf(TavuClient::FromServer("attic"), link, DocumentSender::AccountService)->MakeAbsoluteUrl("/t"),
              "https://account.example/t?X-Tavu-Token=account");
    const auto shared =
        FromItemOf(TavuClient::FromServer("attic"), QByteArray(claim).replace("owned", "accessToken=\"own\" owned"));
    EXPECT_EQ(shared->MakeAbsoluteUrl("/x"), "https://stranger.example:443/x?X-Tavu-Token=own");
}

TEST_F(TavuClientTest, ForgetsWhatWasSaidOfTheUserBefore) {
    manager.SetMyTavuAccount({.accessToken = "jane", .id = 1}, AccountChange::SignedIn);
    const auto item = [](const QByteArray& token) {
        return TavuContainer::FromXml(TavuClient::FromMyTavuAccessToken(), "/",
                                      "<MediaContainer><Video type='movie' name='Den' machineIdentifier='x' "
                                      "version='1.2.3' owned='1' scheme='https' address='den.example' port='443' " +
                                          token + "/></MediaContainer>",
                                      DocumentSender::AccountService)
            ->Children()
            .front();
    };
    const auto withToken = item("accessToken='janes'"), without = item("");
    EXPECT_EQ(withToken->MakeAbsoluteUrl("/x"), "https://den.example:443/x?X-Tavu-Token=janes");
    EXPECT_EQ(without->MakeAbsoluteUrl("/x"), "https://den.example:443/x?X-Tavu-Token=jane");
    manager.SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    for (const auto& old : {withToken, without}) EXPECT_FALSE(old->MakeAbsoluteUrl("/x").contains("X-Tavu-Token"));
}

TEST_F(TavuClientTest, PrefersAServerNearbyToTheMediaNode) {
    const auto node = TavuClient::FromMyTavuNode();
    const QString address = "https://node.example:32443/library/a%252Fb?x=%2F";
    EXPECT_EQ(node->MakeAbsoluteUrl(address), address);

    AddServer("small", "http://10.0.0.4:32500", "", ConnectionCapability::Secondary);
    AddServer("attic", "http://10.0.0.5:32400", "token");
    EXPECT_EQ(node->MakeAbsoluteUrl(address), "http://10.0.0.5:32400/library/a%252Fb?x=%2F&X-Tavu-Token=token");
    EXPECT_EQ(node->MakeAbsoluteUrl("http://10.0.0.5/x"), "http://10.0.0.5/x?X-Tavu-Token=token");
}

TEST_F(TavuClientTest, ComesBackFromASavedObject) {
    const auto attic = AddServer("attic", "https://attic.example", "token");
    manager.AddPlayer(std::make_shared<TavuPlayer>("kitchen"));
    manager.SetMyTavuAccount({.accessToken = "account"});
    const QString saved = TavuClient::FromServer("attic")->ConnectionDeviceId();
    const QString account = TavuClient::FromMyTavuAccessToken()->ConnectionDeviceId();

    attic->ActiveConnection()->accessToken = "new";
    manager.SetMyTavuAccount({.accessToken = "anew"});
    EXPECT_EQ(TavuClient::Restore(saved, std::chrono::seconds(7))->MakeAbsoluteUrl("/"),
              "https://attic.example/?X-Tavu-Token=new");
    EXPECT_EQ(TavuClient::Restore(saved, std::chrono::seconds(7))->Timeout(), std::chrono::seconds(7));
    EXPECT_EQ(TavuClient::Restore(account, {})->Connection().accessToken, "anew");
    EXPECT_EQ(TavuClient::Restore("kitchen", {})->DeviceId(), "kitchen") << "no way there at the moment";

    SetSelfServerPort(32500);
    const QString self = TavuClient::FromSelf()->ConnectionDeviceId();
    SetSelfServerPort(32501);
    EXPECT_EQ(TavuClient::Restore(self, {})->MakeAbsoluteUrl("/sync/1"), "http://127.0.0.1:32501/sync/1");
    SetSelfServerPort({});
    try {
        TavuClient::Restore("cellar", {});
        ADD_FAILURE();
    } catch (const TavuException& failure) {
        EXPECT_STREQ(failure.what(), "Device with id=cellar was not found");
    }
}

TEST_F(TavuClientTest, GivesARequestAnotherToken) {
    AddServer("attic", "https://attic.example", "token");
    const auto client = TavuClient::FromServer("attic");
    EXPECT_EQ(client->WithAccessToken("upload")->MakeAbsoluteUrl("/x"), "https://attic.example/x?X-Tavu-Token=upload");
    EXPECT_EQ(client->MakeAbsoluteUrl("/x"), "https://attic.example/x?X-Tavu-Token=token");
}

TEST_F(TavuClientTest, AsksForPicturesInTheRightSize) {
    AddServer("attic", "http://10.0.0.5:32400", "token");
    const auto attic = TavuClient::FromServer("attic");
    const auto scaled = [](const TavuClient::Pointer& client, const char* image,
                           const TranscodeFilterOptions& filters = {}) {
        return SafeToString(GetPhotoTranscodeUri(*client, {300, 450}, PhotoFit::Within, image, filters));
    };
    EXPECT_EQ(
        scaled(attic, "/library/metadata/1/thumb/2"),
        "http://10.0.0.5:32400/photo/:/transcode?width=300&height=450&url=http%3A%2F%2F127.0.0.1%3A32400%2Flibrary%2F"
        "metadata%2F1%2Fthumb%2F2%3FX-Tavu-Token%3Dtoken&minSize=0&X-Tavu-Token=token");
    EXPECT_EQ(scaled(attic, "https://art.example/a%2Fb.jpg?c=1", {.blur = 20}),
              "http://10.0.0.5:32400/photo/:/"
              "transcode?width=300&height=450&url=https%3A%2F%2Fart.example%2Fa%252Fb.jpg%3Fc%3D1"
              "&minSize=0&blur=20&X-Tavu-Token=token");

    SetSelfServerPort(32500);
    for (const char* ours : {"http://127.0.0.1:32500/thumb", "/thumb"})
        EXPECT_EQ(scaled(TavuClient::FromSelf(), ours), "http://127.0.0.1:32500/thumb");
    EXPECT_TRUE(scaled(attic, "http://127.0.0.1:32500/thumb").startsWith("http://10.0.0.5:32400/photo/:/transcode"))
        << "it means its own machine";

    // The address of an account picture contains the account's token, which no server may get over plain http.
    manager.SetMyTavuAccount({.accessToken = "account"});
    const auto account = TavuClient::FromMyTavuAccessToken();
    EXPECT_EQ(scaled(account, "/a.jpg"),
              "https://account.example/tms/photo/:/transcode?width=300&height=450&url=https%3A%2F%2F"
              "account.example%2Fa.jpg%3FX-Tavu-Token%3Daccount&minSize=0&X-Tavu-Token=account");
    AddServer("cellar", "http://10.0.0.6:32400", "token", ConnectionCapability::PhotoTranscoder);
    EXPECT_EQ(scaled(account, "/a.jpg"), "https://account.example/a.jpg?X-Tavu-Token=account");

    // A server that was merely announced in the network can scale pictures, but must not get the token of another
    // server.
    const auto neighbour = AddServer("neighbour", "https://10.0.0.8:32400", "", ConnectionCapability::PhotoTranscoder);
    neighbour->ActiveConnection()->origin = ConnectionOrigin::Discovered;
    neighbour->ActiveConnection()->ownership = ConnectionOwnership::Unknown;
    manager.SetPrimaryServer(neighbour);
    manager.Publish();
    EXPECT_EQ(scaled(account, "/a.jpg"), "https://account.example/a.jpg?X-Tavu-Token=account");
    manager.RemoveServer(neighbour);

    AddServer("small", "http://10.0.0.7:32500", "", ConnectionCapability::Secondary);
    EXPECT_TRUE(
        scaled(TavuClient::FromServer("small"), "/a.jpg").startsWith("http://10.0.0.6:32400/photo/:/transcode"));
}

TEST_F(TavuClientTest, GivesNoOrdersAsPictures) {
    AddServer("attic", "http://10.0.0.5:32400", "token", ConnectionCapability::PhotoTranscoder);
    AddServer("small", "http://10.0.0.5:32500", "", ConnectionCapability::Secondary);
    manager.SetMyTavuAccount({.accessToken = "account"});
    const auto attic = TavuClient::FromServer("attic"), account = TavuClient::FromMyTavuAccessToken();
    const auto source = [](const TavuClient::Pointer& client, const QString& image) {
        const QUrl address = GetPhotoTranscodeUri(*client, {9, 9}, PhotoFit::Within, image);
        return address.isEmpty() ? "none" : ParseQueryString(SafeToString(address)).Get("url");
    };
    const QString itself = "http://127.0.0.1:32400", scaled = "/photo/:/transcode?width=9&url=";
    for (const QString& order :
         {QString("/:/scrobble?key=1"), QString("/library/sections/1/refresh"), QString("/x/y/%2E%2E/%2E%2E/%3A/rate"),
          QString("/:/resources/../rate"), QString("/system/appstore/harbour/install"),
          QString("/video/:/transcode/universal/start"), scaled + itself + "/:/rate?key=1&url=" + itself + "/a.jpg",
          scaled + EscapeDataString(scaled + "/:/rate")}) {
        EXPECT_EQ(source(attic, order), "none") << "another server can say that this is a picture of the attic";
        EXPECT_EQ(source(attic, itself + order), "none");
        EXPECT_EQ(source(account, "http://10.0.0.5:32400" + order), "none");
    }
    for (const QString& picture :
         {QString("/library/metadata/1/thumb/2"), QString("/playlists/1/composite/2"), QString("/:/resources/film.png"),
          QString("/:/plugins/harbour/resources/icon.png"), QString("/sync/desk/attic/:/resources/film.png"),
          QString("/library/metadata/localPhoto/%2Fhome%2Fjane%2Fupdate%2F1.jpg/thumb"),
          scaled + EscapeDataString(itself + "/:/resources/film.png"), scaled + "https%3A%2F%2Fart.example%2Fa.jpg"})
        EXPECT_TRUE(source(attic, picture).startsWith(itself + picture));
    EXPECT_EQ(source(attic, "https://art.example/update/a.jpg"), "https://art.example/update/a.jpg");

    // Only for its own pictures does a server get an address on its loopback interface, not for those that others name.
    EXPECT_EQ(source(account, "http://10.0.0.5:32400/a.jpg"), "http://10.0.0.5:32400/a.jpg");
    EXPECT_EQ(source(TavuClient::FromServer("small"), "/a.jpg"), "http://10.0.0.5:32500/a.jpg");
}

TEST_F(TavuClientTest, TellsServersWhatTheyNeedForTheirDecision) {
    FakeNetwork network(
        {.internetConnection = Platform::ConnectionProfile{.interfaceType = 71, .inboundBitsPerSecond = 2'048'000}});
    const auto server = AddServer("attic", "https://attic.example", "token");
    const auto parameters = [&] {
        manager.Publish();
        const auto container =
            TavuContainer::FromXml(TavuClient::FromServer("attic"), "/",
                                   "<MediaContainer><Track><Media><Part/></Media></Track></MediaContainer>");
        QueryStringBuilder query;
        StreamingDecisionHelper::SetStreamingDecisionQueryParameters(query,
                                                                     *container->Children()[0]->Media()[0]->Parts()[0]);
        return query.ToString();
    };
    EXPECT_EQ(parameters(), "");
    server->product = "Tavu Media Server";
    server->version = ServerKnowledge::StreamingDecisionVersion;
    EXPECT_EQ(parameters(), "?location=wan&bandwidth=2000&hasMDE=1&X-Tavu-Supported-Commands=abort");
    server->isOnOurNetwork = true;
    network.state.internetConnection.reset();
    EXPECT_EQ(parameters(), "?location=lan&hasMDE=1&X-Tavu-Supported-Commands=abort");
}
