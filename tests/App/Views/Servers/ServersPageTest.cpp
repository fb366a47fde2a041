#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Servers/ServersPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/OtherHost.h>

using namespace Tavu;
using namespace TavuNet;

/// The page of all servers, and that of one server.
class Servers : public WindowTest {
protected:
    void SetUp() override { Start(); }

    void OpenServers() {
        auto& shell = dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage());
        Await(NavigationHelper::NavigateSafelyAsync(*shell.InnerFrame(), NavigationHelper::ToPageType<ServersPage>()));
    }
    bool IsOnServersPage() { return dynamic_cast<ServersPage*>(PageNavigation::Current()); }
    void EnterAddress(const QByteArray& host) {
        ASSERT_TRUE(Shows("Cancel"));
        Type(host);
        QTest::keyClick(&Window(), Qt::Key_Return);  // to the port, which is already right
        QTest::keyClick(&Window(), Qt::Key_Return);
    }
    void TakePictureAt(QSize size, const QString& name) {
        Window().resize(size);
        TakeFinishedPicture(name);
    }

    StandIn::MediaServer server;
};

/// No account, nothing found in the network, no certificate: the address alone has to do.
TEST_F(Servers, AddsOneByItsAddressForGood) {
    const OtherHost attic("10.0.0.5", server);
    LaunchShell();
    ASSERT_TRUE(Shows("No server found"));
    Press("More");
    Press("Servers");
    ASSERT_TRUE(Shows("No other servers yet"));
    TakePicture(Window(), "servers-none");
    QTest::keyClick(&Window(), Qt::Key_Return);  // the button has the focus

    EnterAddress("the attic");
    EXPECT_TRUE(Shows("Please provide a valid hostname"));
    TakePicture(Window(), "connection-popup");
    Type("10.0.0.5");
    QTest::keyClick(&Window(), Qt::Key_Tab);
    for (const char* port : {"70000", "32400"}) {  // typing replaces the wrong one
        Type(port);
        QTest::keyClick(&Window(), Qt::Key_Return);
        EXPECT_TRUE(Shows(port == QByteArray("70000") ? "Please enter a valid port" : "Continue watching"));
    }

    Start();
    Await(program->process.RestoreAsync());
    LaunchShell();
    EXPECT_TRUE(Shows("Continue watching"));
    OpenServers();
    EXPECT_TRUE(Shows("Attic (Active)"));
    EXPECT_TRUE(IsShown("10.0.0.5"));
}

/// The account service lists only an address that leads nowhere from here, and the server has no certificate.
TEST_F(Servers, OpensThatOfTheUserOnceHeHasSaidWhereItIs) {
    const auto listed = std::make_shared<TavuConnection>(QUrl("https://127.0.0.9:1"));
    listed->origin = ConnectionOrigin::MyTavu;
    listed->accessToken = "jane-1@attic";
    const auto attic = std::make_shared<TavuServer>(server.Identifier());
    attic->name = "Attic";
    Manager().MergeConnection(attic, listed);
    LaunchShell();
    OpenServers();
    Press("Add a server");
    EnterAddress("127.0.0.2:" + QByteArray::number(server.Url().port()));
    EXPECT_TRUE(Shows("127.0.0.2 says it’s Attic, but can’t prove it. If you know it is, connect again."));
    TakePicture(Window(), "connection-popup-unproved");
    EXPECT_EQ(server.Tokens(), std::set<QByteArray>());
    Press("Connect");
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer() == attic; }));
    EXPECT_EQ(server.Tokens(), std::set<QByteArray>{"jane-1@attic"});
}

TEST_F(Servers, HasCommandsForTheChosenOne) {
    const StandIn::MediaServer old({.address = "127.0.0.4"}, {.name = "Old laptop", .version = "0.9.6.0"});
    Await(AddServerAddressAsync("127.0.0.4", QString::number(old.Url().port()), {}, {}));
    Await(OpenServerAsync(server.Url().toString(), {}));
    LaunchShell();
    OpenServers();
    ASSERT_TRUE(Shows("Available, secure, owned, 3.2.0.14, 1 connection, LAN"));
    EXPECT_TRUE(IsShown("Server must be version 0.9.8.14 or higher to be used"));
    EXPECT_TRUE(IsShown("No media server is running on this computer."));
    EXPECT_FALSE(IsShown("Delete"));
    Press(Manager().SelfServer()->name + " (Secondary)");
    ASSERT_TRUE(Shows("Test"));
    EXPECT_FALSE(IsShown("Edit") || IsShown("Delete")) << "this device knows its own address";
    Press("Attic (Active)");
    ASSERT_TRUE(Shows("Delete"));
    TakePictureAt({1440, 900}, "servers");
    TakePictureAt({420, 800}, "servers-narrow");
    Window().resize(1440, 900);

    Press("Edit");
    ASSERT_TRUE(Shows("Connections for server Attic"));
    Press("Available, secure, owned, local");
    TakePictureAt({1440, 900}, "server");
    Press("Edit");
    EXPECT_TRUE(Shows("Add a new connection"));
    EXPECT_FALSE(Find("Connect")->isEnabled()) << "the address has not changed";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    Press("Delete");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Delete"); })) << "no connection is left to delete";
    QTest::keyClick(&Window(), Qt::Key_Escape);

    Press("Old laptop");
    Press("Delete");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Old laptop"); }));
    EXPECT_FALSE(IsShown("Delete"));
    EXPECT_FALSE(Manager().FindServer(old.Identifier()));
}

TEST_F(Servers, ShowsTheNextOneWhenThePrimaryOneIsDeleted) {
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    Await(AddServerAddressAsync("127.0.0.4", QString::number(cabin.Url().port()), {}, {}));
    Await(OpenServerAsync(server.Url().toString(), {}));
    LaunchShell();
    OpenServers();
    Press("Attic (Active)");
    Press("Delete");
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServerId() == cabin.Identifier(); }));
    EXPECT_FALSE(Manager().IsPrimaryServerStandIn()) << "the deleted one does not come back in its place";
}

/// The user is on this page to find out why the server cannot be reached.
TEST_F(Servers, StaysWhenThePrimaryOneIsLost) {
    auto attic = std::make_optional<StandIn::MediaServer>(HttpServer::Place{.address = "127.0.0.4"});
    Await(OpenServerAsync(attic->Url().toString(), {}));
    LaunchShell();
    OpenServers();
    Press("Attic (Active)");
    ASSERT_TRUE(Shows("Test"));
    attic.reset();
    EXPECT_TRUE(Eventually([&] {
        if (IsShown("Offline, secure, owned, 3.2.0.14, 1 connection, LAN")) return true;
        if (IsShown("Testing, secure, owned, 3.2.0.14, 1 connection, LAN")) return false;
        program->clock.Advance(std::chrono::seconds(11));  // a server that has just answered is not tested
        Click(*Find("Test"));
        return false;
    }));
    const auto lost = Manager().PrimaryServer();
    Manager().RemoveConnection(lost->ActiveConnection());
    EXPECT_TRUE(Shows("No connection"));
    EXPECT_TRUE(IsOnServersPage());
    EXPECT_FALSE(IsShown("Connection lost"));
}
