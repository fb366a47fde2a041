#include <Net/Library/LeafItemResolver.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;

struct LeafItemResolverTest : testing::Test {
    std::shared_ptr<TavuContainer> Resolve(const QByteArray& content) {
        const auto container =
            ReadContainer("<MediaContainer identifier='com.tavuapp.plugins.library'>" + content + "</MediaContainer>",
                          "/shows", client);
        return Await(LeafItemResolver::ResolveAsync(container));
    }
    static QStringList Titles(const TavuContainer& container) {
        QStringList titles;
        for (const auto& item : container.Children()) titles << item->GetTitle();
        return titles;
    }

    HttpServer server;
    const std::shared_ptr<const TavuClient> client = Attic{.address = server.Url().toString()}.Client();
};

TEST_F(LeafItemResolverTest, FindsWhatIsPlayedInItsOrder) {
    server.On("/season/1", HttpAnswer::Xml("<MediaContainer><Video type='episode' title='B'/>"
                                           "<Directory type='show' key='/shows'/>"       // back to the beginning
                                           "<Directory type='season' key='/season/1'/>"  // itself
                                           "<Video type='episode' title='C'/></MediaContainer>"));
    const auto leaves = Resolve(
        "<Video type='episode' title='A'/><Directory type='season' key='/season/1'/>"
        "<Video type='movie' title='D'/><Directory type='season' key='/season/1'/>");
    EXPECT_EQ(Titles(*leaves), QStringList({"A", "B", "C", "D", "B", "C"}));
    EXPECT_EQ(leaves->type, TavuItemType::SeasonDirectory);
    EXPECT_EQ(leaves->Get("size"), "6");
    EXPECT_TRUE(leaves->isArtificial);
    EXPECT_TRUE(leaves->IsLibraryContainer());

    server.On("/show/allLeaves", HttpAnswer::Xml("<MediaContainer><Video type='episode' title='B'/></MediaContainer>"));
    EXPECT_EQ(Titles(*Resolve("<Directory key='/show/allLeaves'/><Directory type='season' key='/season/1'/>")),
              QStringList("B"))
        << "which is all that is in the seasons";

    EXPECT_EQ(Resolve("")->type, TavuItemType::Directory);
    EXPECT_THROW(Resolve("<Directory type='season' key='/season/1'/><Directory type='season' key='/gone'/>"),
                 TavuException);
}
