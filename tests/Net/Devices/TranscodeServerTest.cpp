#include <Net/Devices/TranscodeServer.h>
#include <Net/Http/TavuClient.h>

#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

struct TranscodeServerTest : testing::Test {
    using enum ConnectionCapability;

    std::shared_ptr<TavuServer> Add(const char* id, const QString& address, ConnectionCapabilities capabilities,
                                    ConnectionOwnership ownership = ConnectionOwnership::Owned) {
        const auto server = std::make_shared<TavuServer>(id);
        server->capabilities = capabilities;
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->origin = ConnectionOrigin::MyTavu;
        connection->ownership = ownership;
        connection->SetConnectionState(ConnectionState::Available);
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        return server;
    }

    /// Who converts a film that `id` has.
    static QString Chosen(const char* id, AskedTranscoder transcoder = AskedTranscoder::Any) {
        const auto client = TavuClient::FromServer(id);
        const auto server = ChooseServerForTranscode(*ReadItem("<Video type='movie'/>"), client.get(), transcoder);
        return server ? server->id : QString();
    }

    TavuServerManager manager;
};

}  // namespace

TEST_F(TranscodeServerTest, IsTheItemsOwnWhenThatCanDoIt) {
    Add("attic", "https://attic.example", VideoTranscoder);
    Add("friend", "https://friend.example", VideoTranscoder, ConnectionOwnership::Shared);
    EXPECT_EQ(Chosen("friend"), "friend");
    const auto film = ReadItem("<Video type='movie'/>", "identifier='com.tavuapp.plugins.library'");
    Add("weak", "https://weak.example", AllowMediaDeletion);
    EXPECT_EQ(ChooseServerForTranscode(*film, TavuClient::FromServer("weak").get())->id, "weak") << "of its library";
}

TEST_F(TranscodeServerTest, IsAFullOneForWhatAnotherApplicationHas) {
    const auto phone = Add("phone", "http://10.0.0.9:32500", Secondary);
    phone->product = "Tavu for Windows";
    manager.Publish();
    EXPECT_EQ(Chosen("phone"), "");
    Add("friend", "https://friend.example", VideoTranscoder, ConnectionOwnership::Shared);
    Add("beside", "http://10.0.0.9:32400", VideoTranscoder);
    EXPECT_EQ(Chosen("phone"), "") << "one is shared, the other on the same machine";

    Add("remux", "https://remux.example", VideoTranscoder | RemuxOnlyVideoTranscoder);
    EXPECT_EQ(Chosen("phone"), "remux");
    EXPECT_EQ(Chosen("phone", AskedTranscoder::FullVideo), "");
    Add("far", "https://far.example", VideoTranscoder)->ActiveConnection()->type = TavuConnectionType::Remote;
    const auto cellar = Add("cellar", "https://cellar.example", VideoTranscoder);
    EXPECT_EQ(Chosen("phone", AskedTranscoder::FullVideo), "cellar") << "the nearer one";
    Add("attic", "https://attic.example", VideoTranscoder);
    manager.SetPrimaryServer(manager.FindServer("attic"));
    EXPECT_EQ(Chosen("phone"), "attic");
}
