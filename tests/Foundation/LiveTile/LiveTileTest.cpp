#include <Foundation/Events/EventManager.h>
#include <Foundation/LiveTile/LiveTile.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Platform/Desktop/Tile.h>
#include <StandIn/AccountService.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/FullDisk.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

struct LiveTileTest : testing::Test {
    LiveTileTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
        const auto attic = std::make_shared<TavuServer>(server.Identifier());
        const auto connection = std::make_shared<TavuConnection>(server.Url());
        connection->ownership = ConnectionOwnership::Owned;
        attic->AddOrReplaceConnection(connection);
        manager.AddServer(attic);
        Platform::TileUpdater::Clear();
    }

    static QStringList RefreshedTitles() {
        Await(RefreshLiveTileAsync({}));
        QStringList titles;
        for (const auto& notification : Platform::ReadTile()) titles << notification.title;
        titles.sort();
        return titles;
    }
    void Answer(const char* route, const QByteArray& items) {
        server.On(route, HttpAnswer::Xml("<MediaContainer>" + items + "</MediaContainer>"));
    }

    StandIn::MediaServer server;
    TavuServerManager manager;
};

QByteArray Video(const QByteArray& attributes) { return "<Video type=\"movie\" key=\"/a\" " + attributes + "/>"; }

}  // namespace

TEST_F(LiveTileTest, ShowsFiveThingsWithPicturesOfItsOwn) {
    EXPECT_EQ(RefreshedTitles().size(), 5);
    for (const auto& [title, picture] : Platform::ReadTile()) {
        QFile image(picture), document(QFileInfo(picture).path() + "/tile.xml");
        ASSERT_TRUE(image.open(QIODevice::ReadOnly) && document.open(QIODevice::ReadOnly));
        EXPECT_TRUE(image.readAll().startsWith("\xff\xd8")) << title.toStdString();
        const QByteArray text = document.readAll();
        EXPECT_TRUE(text.startsWith("<tile>\n  <visual version=\"2\" addImageQuery=\"true\">\n    <binding template="))
            << text.toStdString();
        EXPECT_FALSE(text.contains("http")) << "an address has a token";
    }
}

TEST_F(LiveTileTest, ShowsWhatThereIs) {
    Answer("/library/recentlyAdded",
           Video(R"(title="Without")") + Video(R"(title="Ferry" art="/art")") + Video(R"(title="Ferry" art="/art")") +
               Video(R"(title="Lost" art="/lost")") + Video(R"(title="Drawing" art="/drawing")") +
               R"(<Video type="episode" title="Pilot" grandparentTitle="Tides" thumb="/t"/>)" +
               R"(<Directory type="album" title="Bus" parentTitle="" banner="/b"/>)");
    server.On("/library/onDeck", HttpAnswer{.status = 500});
    server.On("/photo/:/transcode", [](const HttpRequest& request) {
        if (request.target.contains("lost")) return HttpAnswer{.status = 404};
        return HttpAnswer{.body = request.target.contains("drawing") ? "<svg/>" : "\xff\xd8\xff"};
    });
    EXPECT_EQ(RefreshedTitles(), QStringList({"Bus", "Ferry", "Tides"}));

    server.On("/library/recentlyAdded", HttpAnswer{.status = 500});
    EXPECT_EQ(RefreshedTitles(), QStringList({"Bus", "Ferry", "Tides"})) << "stays when nobody has anything";

    Answer("/library/recentlyAdded", Video(R"(title="New" art="/art")"));
    const FullDisk disk;
    EXPECT_EQ(RefreshedTitles(), QStringList({"Bus", "Ferry", "Tides"})) << "stays when there is no room";
}

TEST_F(LiveTileTest, AsksTheAccountServiceOnlyForWhatWasPutAside) {
    const StandIn::AccountService service;
    MyTavuHosts::Initialize({.cloudServerHostSuffix = ".0.2", .accountServices = {service.Url().toString()}});
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001});
    RefreshedTitles();
    EXPECT_EQ(service.Log("/tms/playlists/queue/unwatched").size(), 1u);
    EXPECT_TRUE(server.Log("/library/**").empty()) << "a server that the service runs";
}

TEST(LiveTileWishTest, CountsMobileDataOnlyWhenItIsAllowed) {
    const EventManager events;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    FakeNetwork network;
    EXPECT_TRUE(IsLiveTileWanted(*preferences));
    using namespace Platform;
    for (const ConnectionProfile& costly :
         {ConnectionProfile{.interfaceType = InterfaceType::Cellular},
          ConnectionProfile{.interfaceType = InterfaceType::WiFi, .isMetered = true}}) {  // the hotspot of a phone
        network.state.internetConnection = costly;
        EXPECT_FALSE(IsLiveTileWanted(*preferences));
    }
    preferences->LiveTileDisabledOnCellular.Set(false);
    EXPECT_TRUE(IsLiveTileWanted(*preferences));
    preferences->LiveTileEnabled.Set(false);
    EXPECT_FALSE(IsLiveTileWanted(*preferences));
}
