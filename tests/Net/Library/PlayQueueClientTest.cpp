#include <Net/Http/TavuHttpException.h>
#include <Net/Library/PlayQueueClient.h>
#include <Net/Library/TavuHubClient.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;

struct PlayQueueClientTest : testing::Test {
    PlayQueueClientTest() {
        server.On("/**", HttpAnswer::Xml(R"(<MediaContainer playQueueID="5"><Track key="a"/></MediaContainer>)"));
    }

    /// Method and target of the request that was sent: "GET /playQueues/5".
    QByteArray Sent(const Async::Task<PlayQueueClient::Container>& request) {
        answer = Await(request);
        return server.Log().back().Line().chopped(9);
    }

    HttpServer server;
    const TavuClient::Pointer client = Attic{.address = server.Url().toString()}.Client();
    const PlayQueueClient queues{client};
    PlayQueueClient::Container answer;
};

TEST_F(PlayQueueClientTest, AsksForANewQueue) {
    const PlayQueueClient::LibraryContent season{"u-1", "/library/metadata/10/children?type=1&x=%2F",
                                                 MetadataType::Episode, true};
    EXPECT_EQ(PlayQueueClient::GetLibraryUri(season),
              "library://u-1/directory/%2Flibrary%2Fmetadata%2F10%2Fchildren%3Ftype%3D4%26x%3D%252F%26episode."
              "unwatched%3D1");

    const PlayQueueClient::LibraryContent album{"u-2", "/library/metadata/7", MetadataType::Track};
    EXPECT_EQ(Sent(queues.CreatePlayQueueAsync({.mediaType = MediaType::Music,
                                                .order = {.isShuffled = true},
                                                .content = album,
                                                .firstItemKey = "/library/metadata/8"})),
              "POST /playQueues?type=audio&shuffle=1&continuous=0&uri=library%3A%2F%2Fu-2%2Fdirectory%2F%252Flibrary"
              "%252Fmetadata%252F7&includeRelated=1&key=%2Flibrary%2Fmetadata%2F8");
    EXPECT_EQ(answer->address, "/playQueues/5");
    EXPECT_EQ(answer->Children()[0]->Address(), "/playQueues/5/a") << "not below the address that was asked";

    EXPECT_EQ(Sent(queues.CreatePlayQueueAsync({.mediaType = MediaType::Video,
                                                .order = {.isContinuous = true},
                                                .playlistId = "42",
                                                .extrasPrefixCount = 2,
                                                .firstItemKey = "/library/metadata/8"})),
              "POST /playQueues?type=video&shuffle=0&continuous=1&playlistID=42&extrasPrefixCount=2");
    EXPECT_EQ(Sent(queues.CreatePlayQueueAsync({.mediaType = MediaType::Photo})),
              "POST /playQueues?type=&shuffle=0&continuous=0");
}

TEST_F(PlayQueueClientTest, AsksAgainWhenItsConnectionWasClosedMeanwhile) {
    bool isClosed = true;
    server.Disturb("POST /playQueues", [&](HttpAnswer& answer) { answer.hangsUp = std::exchange(isClosed, false); });
    EXPECT_EQ(Sent(queues.CreatePlayQueueAsync({.mediaType = MediaType::Video, .playlistId = "42"})),
              "POST /playQueues?type=video&shuffle=0&continuous=0&playlistID=42");
    EXPECT_EQ(server.Log("/playQueues").size(), 2u);

    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_THROW(Await(queues.CreatePlayQueueAsync({.mediaType = MediaType::Video})), TavuException);
    EXPECT_EQ(server.Log("/playQueues").size(), 3u) << "a server that is away is not asked again and again";
}

TEST_F(PlayQueueClientTest, AsksForSomeItemsOfASection) {
    PlayQueueClient::LibrarySubset subset{"u",     3, MetadataType::Episode, MetadataType::Show, MetadataType::Movie,
                                          {11, 12}};
    EXPECT_EQ(Sent(queues.CreatePlayQueueFromLibrarySubsetAsync(MediaType::Video, {}, subset)),
              "POST /playQueues?uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252Fsections%252F3%252Fall%253F"
              "sourceType%253D1%2526show.id%253D11%25252C12%2526sort%253DtitleSort&type=video&shuffle=0&continuous=0");

    server.On("POST /playQueues", HttpAnswer{.status = 414});
    try {
        Sent(queues.CreatePlayQueueFromLibrarySubsetAsync(MediaType::Video, {}, subset));
        ADD_FAILURE();
    } catch (const TavuException& failure) {
        EXPECT_STREQ(failure.what(), "There are too many items for one Play Queue");
    }
}

TEST_F(PlayQueueClientTest, ReadsAndChangesQueues) {
    using enum PlayQueueClient::Related;
    EXPECT_EQ(Sent(queues.GetPlayQueueAsync(5, {}, Include)), "GET /playQueues/5");
    EXPECT_EQ(Sent(queues.GetPlayQueueAsync(5, 12, Exclude)), "GET /playQueues/5?center=12&includeRelated=0");
    const PlayQueueClient::LibraryContent track{"u", "/x", MetadataType::Track};
    EXPECT_EQ(Sent(queues.AddToPlayQueueAsync(5, MediaType::Music, track, PlayQueueClient::Place::Next)),
              "PUT /playQueues/5?uri=library%3A%2F%2Fu%2Fdirectory%2F%252Fx&type=audio&next=1&includeRelated=1");
    EXPECT_EQ(Sent(queues.AddToPlayQueueAsync(5, {}, track, PlayQueueClient::Place::AtTheEnd)),
              "PUT /playQueues/5?uri=library%3A%2F%2Fu%2Fdirectory%2F%252Fx&type=&next=0");
    EXPECT_EQ(Sent(queues.ShufflePlayQueueAsync(5, true, MediaType::Music)),
              "PUT /playQueues/5/shuffle?includeRelated=1");
    EXPECT_EQ(Sent(queues.ShufflePlayQueueAsync(5, false, MediaType::Video)), "PUT /playQueues/5/unshuffle");
    EXPECT_EQ(Sent(queues.MovePlayQueueItemAsync(5, 7, 3)), "PUT /playQueues/5/items/7/move?after=3");
    EXPECT_EQ(answer->address, "/playQueues/5");
    EXPECT_EQ(Sent(queues.MovePlayQueueItemAsync(5, 7, {})), "PUT /playQueues/5/items/7/move");
    EXPECT_EQ(Sent(queues.DeletePlayQueueItemAsync(5, 7)), "DELETE /playQueues/5/items/7?includeRelated=1");
    Await(queues.SetPlayQueueOwnerAsync(5, "a b"));
    EXPECT_EQ(server.Log().back().target, "/playQueues/5?own=1&owner=a%20b&window=1");
}

TEST_F(PlayQueueClientTest, ChangesPlaylists) {
    const PlayQueueClient::LibraryContent song{"u-2", "/library/metadata/7"};
    const QByteArray uri = "&uri=library%3A%2F%2Fu-2%2Fdirectory%2F%252Flibrary%252Fmetadata%252F7";
    EXPECT_EQ(Sent(queues.CreatePlaylistAsync({.type = PlaylistType::Audio, .title = "Rock & Roll", .content = song})),
              "POST /playlists?type=audio&title=Rock+%26+Roll&smart=0" + uri);
    const auto mix = ReadItem("<Playlist key='/playlists/42/items' playlistType='audio'/>");
    EXPECT_EQ(Sent(queues.AddToPlaylistAsync(*mix, song)), "PUT /playlists/42/items?type=audio" + uri);
    EXPECT_EQ(Sent(queues.MovePlaylistItemAsync(42, 7, 3)), "PUT /playlists/42/items/7/move?after=3");
    EXPECT_EQ(Sent(queues.DeletePlaylistItemAsync(42, 7)), "DELETE /playlists/42/items/7");
    Await(queues.DeletePlaylistAsync(42));
    EXPECT_EQ(server.Log().back().Line(), "DELETE /playlists/42 HTTP/1.1");
    server.On("DELETE /playlists/*", HttpAnswer{.status = 403});
    EXPECT_THROW(Await(queues.DeletePlaylistAsync(42)), TavuHttpException);
}

TEST_F(PlayQueueClientTest, ItemsOfAHubBeginAtTheHub) {
    server.On("/hubs/**", HttpAnswer::Xml(R"(<MediaContainer><Hub hubKey="/hubs/home/onDeck"><Video key="a"/></Hub>)"
                                          R"(<Hub><Video key="b"/></Hub></MediaContainer>)"));
    const auto hubs = Await(TavuHubClient::DownloadSectionAsync(client, "12", {}));
    EXPECT_EQ(server.Log().back().target,
              "/hubs/sections/12?count=40&includeEmpty=0&includeTrailers=1&onlyTransient=0");
    EXPECT_EQ(hubs->Children()[0]->HubItems()[0].item->Address(), "/hubs/home/onDeck/a");
    EXPECT_TRUE(hubs->Children()[1]->HubItems()[0].item->Address().startsWith("/hubs/sections/12"));
    EXPECT_EQ(TavuHubClient::GetHomeRequestUrl(true),
              "/hubs?count=40&includeEmpty=0&includeTrailers=0&onlyTransient=1");
}
