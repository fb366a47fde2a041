#include "PictureTest.h"

#include <QBuffer>

class BetterImageTest : public PictureTest {
protected:
    static bool IsOpened(const PictureWindow& window) { return window->property("isOpened").toBool(); }
    static void Show(const PictureWindow& window, const QString& source) { window->setProperty("source", source); }

    /// Waits for all frames and answers that may follow from the last change.
    static void LetItRest(PictureWindow& window) {
        window.window.grabWindow();
        Async::Home::Settle();
    }

    std::shared_ptr<Tavu::PictureStore> store = MakeStore();
};

TEST_F(BetterImageTest, AsksForItsExactSizeAndForMoreWhenItGrewByHalf) {
    PictureWindow image("BetterImage { width: 200; height: 299 }");
    Show(image, Key(1));
    EXPECT_TRUE(Eventually([&] { return IsOpened(image); }));
    EXPECT_EQ(Asked(), QStringList{"1 at 200x300"});

    for (const int width : {300, 100, 200, 299}) {
        image->setWidth(width);
        LetItRest(image);
    }
    EXPECT_EQ(Asked().size(), 1);
    image->setWidth(301);
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 2; }));
    EXPECT_TRUE(IsOpened(image)) << "the present picture stays until the larger one is there";
    EXPECT_EQ(Asked().back(), "1 at 302x300");
}

TEST_F(BetterImageTest, NeverShowsWhatBelongedToAnother) {
    PictureWindow image("BetterImage { width: 40; height: 60 }");
    server.On("/photo/:/transcode", [&](const HttpRequest& request) {
        const bool isRed = request.target.contains("%3F1");
        QImage picture(40, 60, QImage::Format_RGB32);
        picture.fill(isRed ? Qt::red : Qt::green);
        QByteArray file;
        QBuffer buffer(&file);
        picture.save(&buffer, "png");
        return HttpAnswer{.body = file, .late = isRed ? HttpAnswer::untilReleased : std::chrono::milliseconds()};
    });
    const auto color = [&] { return image.window.grabWindow().pixelColor(20, 30); };
    Show(image, Key(1));
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 1; }));
    Show(image, Key(2));
    EXPECT_TRUE(Eventually([&] { return color() == Qt::green; }));
    server.Release();
    EXPECT_TRUE(Eventually([&] { return !store->Find({.source = Key(1), .size = {40, 60}}).isNull(); }));
    EXPECT_EQ(color(), Qt::green) << "a late answer changes nothing";

    Show(image, "");
    EXPECT_EQ(color(), Qt::white) << "no source, no picture";
    Show(image, Key(1));
    EXPECT_EQ(color(), Qt::red) << "a picture in memory is there with the next frame";
}

TEST_F(BetterImageTest, TriesAgainWhenItIsTold) {
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer = {.status = 404}; });
    PictureWindow image("Picture { width: 40; height: 60 }");
    Show(image, Key(1));
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 1; }));
    LetItRest(image);
    image->setWidth(50);
    LetItRest(image);
    EXPECT_EQ(Asked().size(), 1);
    EXPECT_FALSE(IsOpened(image));
    EXPECT_NE(image.window.grabWindow().pixelColor(20, 10), Qt::white)
        << "a plain surface takes the place of the picture";

    server.EndDisturbances();
    EXPECT_TRUE(Eventually([&] {
        store->TryAgain();
        return IsOpened(image);
    }));
    const auto asked = Asked().size();
    store->TryAgain();
    LetItRest(image);
    EXPECT_EQ(Asked().size(), asked);
}

TEST_F(BetterImageTest, LeavesTheSymbolOfATileToMissingPictures) {
    server.On("/photo/:/transcode", HttpAnswer{.status = 404});
    PictureWindow tile("MediaTile {}");
    const auto isMissing = [&] { return tile->property("isPictureMissing").toBool(); };
    const auto* image = tile->property("imageItem").value<QQuickItem*>();
    tile->setProperty("picture", Key(1));
    EXPECT_FALSE(isMissing()) << "the picture may still arrive";
    EXPECT_TRUE(Eventually(isMissing));

    tile->setProperty("picture", "qrc:/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-1.png");
    EXPECT_FALSE(isMissing());
    EXPECT_TRUE(Eventually([&] { return image->opacity() == 1; }));

    tile->setProperty("picture", "");
    EXPECT_TRUE(isMissing());
    EXPECT_TRUE(Eventually([&] { return image->opacity() == 0; }));
}

TEST_F(BetterImageTest, FillAWallOfFiveHundred) {
    PictureWindow grid(R"(GridView {
        width: 600; height: 600; cellWidth: 50; cellHeight: 75
        delegate: Picture { required property string modelData; width: 40; height: 60; source: modelData }
    })");
    QStringList keys;
    for (int i = 0; i < 500; ++i) keys << Key(i);
    grid->setProperty("model", keys);

    const auto showsAll = [&] {
        const auto tiles = grid->property("contentItem").value<QQuickItem*>()->childItems();
        return std::ranges::all_of(tiles, [&](const QQuickItem* tile) {
            return tile->property("source").isNull() || !tile->isVisible() || tile->property("isOpened").toBool();
        });
    };
    const auto scroll = [&](int from, int to, int step) {
        for (int y = from; y != to; y += step) {
            grid->setProperty("contentY", y);
            grid.window.grabWindow();
            ASSERT_TRUE(Eventually(showsAll)) << y;
        }
    };
    EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty(); }));
    EXPECT_LT(Asked().front().section(' ', 0, 0).toInt(), 12) << "the first row comes first";
    scroll(0, 3000, 300);
    TakePicture(grid.window, "grid");
    QStringList asked = Asked();
    asked.removeDuplicates();
    EXPECT_EQ(asked.size(), 500);
    EXPECT_EQ(Asked().size(), 500) << "one request for each";
    EXPECT_TRUE(std::ranges::all_of(asked, [](const QString& line) { return line.endsWith(" at 40x60"); }));

    scroll(2700, 0, -300);
    EXPECT_EQ(Asked().size(), 500) << "none after scrolling back";
}

TEST_F(BetterImageTest, MayWaitWhenTheApplicationEnds) {
    server.On("/photo/:/transcode", {.status = 503});
    std::optional<PictureWindow> image("BetterImage { width: 40; height: 60 }");
    Show(*image, Key(1));
    EXPECT_TRUE(Eventually([&] { return (*image)->property("hasFailed").toBool(); }));
    store.reset();
    image.reset();
}
