#include <App/Views/Servers/ServerClaiming.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Net/Account/MyTavuSession.h>
#include <StandIn/AccountService.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane has a server, and another one in her cellar that nobody has claimed.
class ServerClaiming : public WindowTest {
protected:
    void SetUp() override {
        account.List(attic);
        UseAccountService(account);
        Start();
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
        Await(OpenServerAsync(attic.Url().toString(), {}));
        Await(AddServerAddressAsync("127.0.0.6", QString::number(cellar.Url().port()), {}, {}));
    }
    std::shared_ptr<TavuServer> Cellar() { return Manager().FindServer(cellar.Identifier()); }
    bool CanClaim() { return Await(CanClaimServerAsync(Cellar(), {})); }
    void ChooseCellar() {
        dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).ShowPrimaryServerList();
        Press("Cellar");
        ASSERT_TRUE(Shows("Cellar has no owner yet"));
    }

    StandIn::AccountService account;
    const StandIn::MediaServer attic;
    StandIn::MediaServer cellar{{.address = "127.0.0.6"},
                                {.name = "Cellar", .registration = [this](const auto& server, const QByteArray& token) {
                                     return account.Register(server, token);
                                 }}};
};

TEST_F(ServerClaiming, MakesAServerOnesOwn) {
    LaunchShell();
    ChooseCellar();
    TakeFinishedPicture("server-claiming");
    cellar.Disturb("/mytavu/claim", [](HttpAnswer& answer) { answer.status = 500; });
    Press("Claim now");
    ASSERT_TRUE(Shows("Couldn’t claim the server"));
    EXPECT_EQ(cellar.Log("/mytavu/claim").size(), 1);
    cellar.EndDisturbances();
    Press("Try again");
    ASSERT_TRUE(Shows("The server is yours"));
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer() == Cellar(); }));
    EXPECT_FALSE(CanClaim());
}

TEST_F(ServerClaiming, CanWait) {
    LaunchShell();
    ChooseCellar();
    Press("Remind me later");
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer() == Cellar(); }));
    EXPECT_TRUE(cellar.Log("/mytavu/claim").empty());
    EXPECT_FALSE(CanClaim());
}

/// A server that Jane could claim, without a window.
struct ClaimableServer : testing::Test {
    ClaimableServer() {
        manager.SetMyTavuAccount({.accessToken = "jane", .id = 1}, AccountChange::SignedIn);
        server->product = "Tavu Media Server";
        server->version = ServerKnowledge::ClaimingVersion;
        server->capabilities = ConnectionCapability::MyTavu;
        const auto connection = std::make_shared<TavuConnection>(QUrl("http://127.0.0.6:32400"));
        server->AddOrReplaceConnection(connection);
        connection->SetConnectionState(ConnectionState::Available);
    }
    bool CanClaim() { return Await(CanClaimServerAsync(server, {})); }

    Async::ManualClock clock;
    TavuServerManager manager;
    const std::shared_ptr<TavuServer> server = std::make_shared<TavuServer>("cellar");
};

TEST_F(ClaimableServer, IsOfferedAgainLaterAndLater) {
    for (const int days : {7, 30, 60, 90, 180, 180}) {
        EXPECT_TRUE(CanClaim());
        PutOffClaiming(*server);
        EXPECT_EQ(server->CustomProperties().Get<int>("ClaimReminder:DaysToNextClaim"), days);
        clock.Advance(std::chrono::days(days) - 1h);
        EXPECT_FALSE(CanClaim()) << days;
        clock.Advance(2h);
    }
    server->SetCustomProperty("ClaimReminder:PreviousClaim", "06/30/2027 23:59:59");
    EXPECT_FALSE(CanClaim()) << "in the format in which it is saved";
}

TEST_F(ClaimableServer, IsNoOffer) {
    using enum ConnectionCapability;
    const std::pair<const char*, std::function<void()>> reasons[] = {
        {"it is too old", [&] { server->version = QVersionNumber{0, 9, 14, 1}; }},
        {"it knows no accounts", [&] { server->capabilities = PhotoTranscoder; }},
        {"it is a secondary server", [&] { server->capabilities = MyTavu | Secondary; }},
        {"it belongs to somebody", [&] { server->capabilities = MyTavu | IsSignedIntoMyTavu; }},
        {"it is outside the local network", [&] { server->ActiveConnection()->type = TavuConnectionType::Remote; }},
        {"nobody is signed in", [&] { manager.SetMyTavuAccount({}, AccountChange::SignedOut); }},
        {"a restricted user is signed in",
         [&] {
             manager.SetMyTavuAccount({.accessToken = "mia", .id = 3, .isRestricted = true}, AccountChange::SignedIn);
         }},
    };
    const auto capabilities = server->capabilities;
    for (const auto& [reason, apply] : reasons) {
        EXPECT_TRUE(CanClaim());
        apply();
        EXPECT_FALSE(CanClaim()) << reason;
        server->version = ServerKnowledge::ClaimingVersion;
        server->capabilities = capabilities;
        server->ActiveConnection()->type = TavuConnectionType::Local;
        manager.SetMyTavuAccount({.accessToken = "jane", .id = 1}, AccountChange::SignedIn);
    }
}
