#include <App/Model/Library/OpenServer.h>
#include <App/UserInterface.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QAbstractItemModelTester>

using Tavu::SectionItems;

class SectionItemsTest : public testing::Test {
protected:
    std::shared_ptr<SectionItems> Open() {
        const auto items = Await(Tavu::OpenServerAsync(server.Url("/library/sections/5/all").toString(), {}));
        EXPECT_TRUE(Eventually([&] { return items->rowCount() > 0; }));
        return items;
    }
    QString Title(const SectionItems& items, int row) const {
        return items.data(items.index(row), SectionItems::Title).toString();
    }

    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server{{}, 50'000};
};

TEST_F(SectionItemsTest, LoadsWhatSomebodyLooksAt) {
    const auto items = Open();
    const QAbstractItemModelTester rules(items.get());
    EXPECT_EQ(items->rowCount(), 50'000);
    EXPECT_TRUE(Eventually([&] { return !Title(*items, 0).isEmpty() && !Title(*items, 49'999).isEmpty(); }));
    EXPECT_LT(server.Log("/library/sections/5/all").size(), 10);
}

TEST_F(SectionItemsTest, SaysWhatWentWrongAndTriesAgain) {
    const auto items = Open();
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.cutAfter = 1000; });
    Title(*items, 30'000);
    EXPECT_TRUE(Eventually([&] { return !items->Error().isEmpty(); }));
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.cutAfter.reset(); });
    items->Load();
    EXPECT_TRUE(Eventually([&] { return items->Error().isEmpty(); }));
    EXPECT_NE(Title(*items, 30'000), "") << "what was looked at is there, though nobody looked again";
}

TEST_F(SectionItemsTest, BelieveNoServerThatClaimsToHaveEverything) {
    server.On("/library/sections/6/all",
              HttpAnswer::Xml(
                  R"(<MediaContainer totalSize="2147483647"><Video type="movie" title="Big"/></MediaContainer>)"));
    const auto items = Await(Tavu::OpenServerAsync(server.Url("/library/sections/6/all").toString(), {}));
    EXPECT_TRUE(Eventually([&] { return items->rowCount() > 0; }));
    EXPECT_LE(items->rowCount(), 1'000'000);
    EXPECT_EQ(Title(*items, 0), "Big");
}

TEST_F(SectionItemsTest, AreShownWithTheirPosters) {
    const auto items = Open();
    Tavu::UserInterface userInterface;
    userInterface.Show(items);
    QQuickWindow& window = userInterface.Window();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    const QPoint sun(117, 90);  // on the first poster, which fades in
    EXPECT_TRUE(Eventually([&] { return TakePicture(window, "section").pixelColor(sun).lightness() > 200; }));
}
