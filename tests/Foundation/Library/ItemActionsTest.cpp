#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Library/ItemKeys.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;

struct ItemActionsTest : testing::Test {
    std::shared_ptr<TavuItem> Episode(const QByteArray& attributes, ConnectionCapabilities capabilities = {}) const {
        const Attic attic{.capabilities = capabilities, .address = server.Url().toString()};
        return ReadItem("<Video type='episode' " + attributes + "/>", "identifier='com.tavuapp.plugins.library'",
                        attic.Client());
    }

    HttpServer server;
    TavuServerManager manager;
    EventManager events;
};

TEST_F(ItemActionsTest, TellWhatWasWatchedOnceItIsKept) {
    std::vector<int> announced;
    QObject page;
    page.connect(&events, &EventManager::itemWatched, &page,
                 [&](const auto&, int viewCount) { announced.push_back(viewCount); });
    server.On("/:/*", HttpAnswer());
    Await(SetItemWatchedAsync(Episode("ratingKey='5' viewCount='3'"), true));
    Await(SetItemWatchedAsync(Episode("ratingKey='5' viewCount='3'"), false));
    EXPECT_EQ(announced, std::vector({4, 0}));
    EXPECT_EQ(server.Log().size(), 2U);

    Await(SetItemWatchedAsync(Episode("ratingKey='5'", ConnectionCapability::Secondary), true));
    EXPECT_EQ(announced.size(), 3U);
    EXPECT_EQ(server.Log().size(), 2U) << "a secondary server keeps no such thing";

    EXPECT_THROW(Await(SetItemWatchedAsync(Episode(""), true)), TavuException);
    EXPECT_EQ(announced.size(), 3U);
}

TEST_F(ItemActionsTest, FindTheNeighbours) {
    server.On("/library/metadata/12/children",
              HttpAnswer::Xml("<MediaContainer><Directory key='/library/metadata/12/allLeaves'/><Video ratingKey='1'/>"
                              "<Video ratingKey='2'/><Video ratingKey='3'/></MediaContainer>"));
    const auto sibling = [&](const char* ratingKey, int offset) {
        const auto item = Episode(QByteArray("parentKey='/library/metadata/12' ratingKey='") + ratingKey + "'");
        return Await(GetSiblingAsync(item, offset))->MetadataId();
    };
    EXPECT_EQ(sibling("1", 1), 2);
    EXPECT_EQ(sibling("3", 1), 1);
    EXPECT_EQ(sibling("1", -1), 3);
    EXPECT_EQ(sibling("9", 1), 1);
}

TEST_F(ItemActionsTest, KnowAnItemWhoeverToldOfIt) {
    const auto clip = [](const char* host) {
        const auto client = std::make_shared<TavuClient>(std::make_shared<TavuConnection>(QUrl(host)));
        return ReadItem("<Video type='clip' key='https://node.example/items/7'/>", {}, client);
    };
    EXPECT_EQ(KeyOf(clip("https://account.example")), KeyOf(clip("https://node.example")));
    EXPECT_NE(KeyOf(ReadItem("<Video key='/items/7'/>", {}, Attic().Client())),
              KeyOf(ReadItem("<Video key='/items/7'/>")));
}
