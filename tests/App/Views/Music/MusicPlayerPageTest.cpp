#include <App/Views/Music/MusicPlayerPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <StandIn/MediaServer.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// The user looks at the song that plays.
class MusicPlayerPageTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    /// Creates a queue of all songs, with this one playing.
    MusicPlayerPageDataSource& Show(const QString& song) {
        const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=10"));
        const auto queue = Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync(
            {.container = songs,
             .selectedItem = *std::ranges::find(songs->Children(), song, &TavuItem::GetTitle),
             .origin = "test"}));
        EXPECT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {})));
        auto& data = dynamic_cast<MusicPlayerPage&>(*PageNavigation::Current()).DataSource();
        data.ShowQueue(queue);
        return data;
    }
    /// The list of their lines.
    QQuickItem* FindLyrics() {
        EXPECT_TRUE(Shows("The morning boat had gone by six"));
        QQuickItem* lines = Find("The morning boat had gone by six");
        while (!lines->inherits("QQuickListView")) lines = lines->parentItem();
        return lines;
    }
    QQuickItem* PressKey(Qt::Key key) {
        QTest::keyClick(&Window(), key);
        return Window().activeFocusItem();
    }

    StandIn::MediaServer server;
};

TEST_F(MusicPlayerPageTest, LetsArrowsScrollLyricsThatDoNotFit) {
    auto& data = Show("Harbour Bells");
    data.SetLyricShown(true);
    QQuickItem* lines = FindLyrics();
    const QQuickItem* card = lines->parentItem()->childItems().front();
    const auto place = [&] { return lines->property("contentY").toDouble(); };

    Window().resize(1600, 1000);
    ASSERT_TRUE(Eventually([&] { return lines->height() > 500; }));
    Find("Share")->forceActiveFocus();
    for (int i = 0; i < 3; ++i) EXPECT_NE(PressKey(Qt::Key_Up), card) << "there is nothing to scroll";

    Window().resize(1280, 720);
    ASSERT_TRUE(Eventually([&] { return lines->height() < 350; }));
    Find("Share")->forceActiveFocus();
    for (int i = 0; i < 3 && PressKey(Qt::Key_Up) != card; ++i) {
    }
    ASSERT_EQ(Window().activeFocusItem(), card);
    TakePicture(Window(), "music-lyrics-focused");
    EXPECT_EQ(PressKey(Qt::Key_Down), card);
    EXPECT_FALSE(data.IsTimedLyricInSync());
    EXPECT_TRUE(Eventually([&] { return place() > 50; }));
    EXPECT_EQ(PressKey(Qt::Key_Up), card);
    EXPECT_TRUE(Eventually([&] { return place() == 0; }));

    for (int i = 0; i < 9 && PressKey(Qt::Key_Down) == card; ++i) {
    }
    EXPECT_EQ(Window().activeFocusItem(), Find("Follow along")) << "from the last line";
    PressKey(Qt::Key_Up);
    data.SetLyricShown(false);
    EXPECT_TRUE(Window().activeFocusItem()->isVisible()) << "the next song has no lyrics";
}

TEST_F(MusicPlayerPageTest, ScrollsLyricsWithTheSongUnlessTheUserReadsElsewhere) {
    auto& data = Show("Harbour Bells");
    data.SetLyricShown(true);
    Window().resize(1280, 720);
    QQuickItem* lines = FindLyrics();
    ASSERT_TRUE(Eventually([&] { return lines->height() < 350; }));
    const auto place = [&] { return lines->property("contentY").toDouble(); };
    const auto restsAt = [&](std::chrono::milliseconds position) {
        const double before = place();
        data.SetProgress(position, 228s);
        QTest::qWait(400);  // no event shows that the list stays where it is
        return place() == before;
    };
    data.SetProgress(72s, 228s);
    ASSERT_TRUE(Eventually([&] { return place() > 200; }));
    QTest::qWait(400);
    EXPECT_TRUE(restsAt(79600ms)) << "between two lines";
    data.SetProgress(1s, 228s);
    EXPECT_TRUE(Eventually([&] { return place() == 0; })) << "before the first one";

    data.SetTimedLyricInSync(false);
    EXPECT_TRUE(restsAt(81s));
    data.SetTimedLyricInSync(true);
    EXPECT_TRUE(Eventually([&] { return place() > 200; }));
}
