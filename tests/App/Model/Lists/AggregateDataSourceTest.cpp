#include <App/Model/Lists/AggregateDataSource.h>
#include <Net/Devices/TavuServerManager.h>
#include <Support/Await.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

class NewestChannels : public AggregateDataSource {
public:
    NewestChannels() : AggregateDataSource(TavuContainerSource::MediaServer, "/channels") {}

    QString Titles() const {
        QStringList titles;
        for (const auto& row : *Items()) titles.append(row->Item()->GetTitle());
        return titles.join(' ');
    }

protected:
    Row CreateItem(Item item) const override { return Async::Make<TavuItemDataSource>(std::move(item)); }
    Order SortOrder() const override { return {SortContract::Descending, "addedAt", true}; }
    std::optional<int> ItemLimit() const override { return 3; }
};

}  // namespace

class AggregateDataSourceTest : public testing::Test {
protected:
    AggregateDataSourceTest() {
        http.On("/channels", HttpAnswer::Xml("<MediaContainer><Directory key='a' title='a' addedAt='9'/>"
                                             "<Directory key='b' title='b' addedAt='10'/><Directory key='c' title='c'/>"
                                             "<Directory key='d' title='d' addedAt='99'/></MediaContainer>"));
        server->name = "Attic";
        server->product = "Tavu Media Server";
        server->version = {1, 0, 0, 0};
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        connection->SetConnectionState(ConnectionState::Available);
        manager.SetPrimaryServer(server);
    }

    HttpServer http;
    TavuServerManager manager;
    const std::shared_ptr<TavuServer> server = std::make_shared<TavuServer>("attic");
    const std::shared_ptr<TavuConnection> connection = std::make_shared<TavuConnection>(http.Url("/"));
    const std::shared_ptr<NewestChannels> channels = Async::Make<NewestChannels>();
};

TEST_F(AggregateDataSourceTest, FollowsThePrimaryServer) {
    Async::Scope visit{std::stop_token()};
    channels->Follow(visit);
    Await(channels->LoadStateAsync({}, {}));
    EXPECT_EQ(channels->Titles(), "b a c");

    connection->SetConnectionState(ConnectionState::Unavailable);
    EXPECT_TRUE(Eventually([&] { return channels->Titles() == ""; }));
    connection->SetConnectionState(ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return channels->Titles() == "b a c"; }));
}

TEST_F(AggregateDataSourceTest, KeepsWhatItHasWhenTheServerFails) {
    Await(channels->LoadStateAsync({}, {}));
    const auto first = (*channels->Items())[0];
    Await(channels->RefreshStateAsync({}));
    EXPECT_EQ((*channels->Items())[0], first);

    http.On("/channels", HttpAnswer{.status = 500});
    EXPECT_ANY_THROW(Await(channels->RefreshStateAsync({})));
    EXPECT_EQ(channels->Titles(), "b a c");
}
