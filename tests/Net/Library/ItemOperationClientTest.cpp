#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemOperationClient.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;
using namespace std::chrono_literals;

struct ItemOperationClientTest : testing::Test {
    ItemOperationClientTest() {
        MyTavuHosts::Initialize({.accountServices = {server.Url().toString()}});
        server.On("/**", HttpAnswer());
    }

    std::shared_ptr<TavuItem> OnServer(const QByteArray& attributes) const {
        const auto attic = Attic{.ownership = ConnectionOwnership::Owned, .address = server.Url().toString()};
        return ReadItem("<Video type='movie' " + attributes + "/>", "identifier='com.tavuapp.plugins.library'",
                        attic.Client());
    }
    std::shared_ptr<TavuItem> OnAccountsList(const QByteArray& attributes) const {
        return ReadItem("<Video type='clip' " + attributes + "/>", "identifier='com.tavuapp.plugins.mytavu'",
                        TavuClient::FromMyTavuAccessToken("old"));
    }

    /// The error message, if any, and each request since the last call.
    QStringList Outcome(const Async::Task<>& operation) {
        QStringList outcome;
        try {
            Await(operation);
        } catch (const std::exception& failure) {
            outcome << failure.what();
        }
        for (const HttpRequest& request : server.Log()) outcome << request.Line().chopped(9) + request.body;
        server.ClearLog();
        return outcome;
    }

    HttpServer server;
    TavuServerManager manager;
};

TEST_F(ItemOperationClientTest, TellsTheServer) {
    const auto film = OnServer("ratingKey='12/3'");
    const ItemOperationClient client(film);
    EXPECT_EQ(Outcome(client.MarkWatchedAsync(true)),
              QStringList("GET /:/scrobble?key=12%2F3&identifier=com.tavuapp.plugins.library"));
    EXPECT_EQ(Outcome(client.MarkWatchedAsync(false)),
              QStringList("GET /:/unscrobble?key=12%2F3&identifier=com.tavuapp.plugins.library"));
    EXPECT_EQ(Outcome(client.RateAsync(7.5)),
              QStringList("GET /:/rate?key=12%2F3&rating=7.5&identifier=com.tavuapp.plugins.library"));
    EXPECT_EQ(film->Get("userRating"), "7.5");
    EXPECT_EQ(Outcome(client.RateAsync({})),
              QStringList("GET /:/rate?key=12%2F3&rating=0&identifier=com.tavuapp.plugins.library"));
    EXPECT_FALSE(film->Has("userRating"));
    EXPECT_EQ(Outcome(client.DeleteAsync()), QStringList("DELETE /library/metadata/12%2F3")) << "not another address";
}

TEST_F(ItemOperationClientTest, TellsTheAccountServiceOfItsLists) {
    const auto queued = OnAccountsList("ratingKey='k' id='9'");
    EXPECT_EQ(Outcome(ItemOperationClient(queued).MarkWatchedAsync(true)),
              QStringList("Not signed into a Tavu account"));

    manager.SetMyTavuAccount({.accessToken = "new"});
    EXPECT_EQ(Outcome(ItemOperationClient(queued).MarkWatchedAsync(true)),
              QStringList("GET /tms/:/scrobble?key=k&identifier=com.tavuapp.plugins.mytavu&X-Tavu-Token=new"));
    EXPECT_EQ(Outcome(ItemOperationClient(queued).DeleteAsync()),
              QStringList("DELETE /tms/playlists/queue/items/9?X-Tavu-Token=new"));
    EXPECT_EQ(Outcome(ItemOperationClient(OnAccountsList("id='9' recommender='ann'")).DeleteAsync()),
              QStringList("DELETE /tms/playlists/recommendations/items/9?X-Tavu-Token=new"));
    EXPECT_EQ(Outcome(ItemOperationClient(OnServer("ratingKey='12'")).RecommendAsync("friend", "So good & long")),
              QStringList("POST /tms/playlists/friend/items?X-Tavu-Token=newurl=12&message=So%20good%20%26%20long"));
}

TEST_F(ItemOperationClientTest, FailsWhenNothingWasDone) {
    const ItemOperationClient unknown(OnServer(""));
    EXPECT_EQ(Outcome(unknown.MarkWatchedAsync(true)), QStringList("This item can’t be marked as watched"));
    EXPECT_EQ(Outcome(unknown.RateAsync(1)), QStringList("This item can’t be rated"));
    EXPECT_EQ(Outcome(ItemOperationClient(OnServer("ratingKey='..'")).DeleteAsync()),
              QStringList("This item can’t be deleted"));

    server.On("/**", HttpAnswer{.status = 500});
    const auto film = OnServer("ratingKey='12' userRating='3'");
    EXPECT_EQ(Outcome(ItemOperationClient(film).RateAsync(8)).first(), "HTTP error code 500");
    EXPECT_EQ(film->Get("userRating"), "3");
    EXPECT_EQ(Outcome(ItemOperationClient(film).DeleteAsync()).first(), "HTTP error code 500");

    HttpServer other({.address = "127.0.0.3"});
    other.On("/**", HttpAnswer());
    server.On("/**", HttpAnswer::Redirect(other.Url("/login").toEncoded()));
    EXPECT_EQ(Outcome(ItemOperationClient(film).RateAsync(8)).first(), "Another server has answered: 127.0.0.3");
}

TEST_F(ItemOperationClientTest, AsksABusyServerAgain) {
    Async::ManualClock clock;
    clock.Run();
    const auto begin = clock.Now();
    std::atomic<int> refusals = 1;
    server.On("/:/scrobble", [&](const HttpRequest&) { return HttpAnswer{.status = refusals-- > 0 ? 503 : 200}; });
    const ItemOperationClient client(OnServer("ratingKey='12'"));
    EXPECT_EQ(Outcome(client.MarkWatchedAsync(true)).size(), 2);
    EXPECT_GE(clock.Now() - begin, 300ms);

    refusals = 100;
    const QStringList outcome = Outcome(client.MarkWatchedAsync(true));
    EXPECT_EQ(outcome.first(), "HTTP error code 503") << "nobody takes it for watched";
    EXPECT_EQ(outcome.size(), 5);
}
