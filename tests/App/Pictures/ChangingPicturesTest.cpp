#include "PictureTest.h"

#include <App/Pictures/BetterImage.h>

#include <QSignalSpy>

/// Pictures that are replaced by others, with a fade or in the music player's row of covers.
class ChangingPictures : public PictureTest {
protected:
    const std::shared_ptr<Tavu::PictureStore> store = MakeStore();
    const QString first = "qrc:/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-1.png";
    const QString second = "qrc:/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-2.png";
};

TEST_F(ChangingPictures, FadeIntoTheNextWhenItIsThere) {
    PictureWindow fading("FadingImage { width: 60; height: 60; imageOpacity: 0.8 }");
    QQuickItem* image = fading->childItems().front();
    const auto shows = [&](const QString& source) {
        return Eventually([&] { return image->property("source") == source && image->opacity() == 0.8; });
    };
    fading->setProperty("source", first);
    EXPECT_TRUE(shows(first));

    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    fading->setProperty("source", Key(1));
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 1; }));
    EXPECT_EQ(image->opacity(), 0) << "the next picture fades in only once it is loaded";
    server.Release();
    EXPECT_TRUE(shows(Key(1)));

    fading->setProperty("source", second);
    fading->setProperty("source", Key(1));  // back before the fade has ended
    EXPECT_TRUE(shows(Key(1)));

    fading->setProperty("source", "");
    EXPECT_TRUE(Eventually([&] { return image->property("source") == "" && image->opacity() == 0; }));
    fading->setProperty("source", Key(1));
    EXPECT_TRUE(shows(Key(1))) << "the same again after none";

    server.EndDisturbances();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer = {.status = 404}; });
    fading->setProperty("fallback", first);
    fading->setProperty("source", Key(2));
    const QQuickItem* standIn = image->childItems().front();
    const auto isReplaced = [&] { return standIn->property("isOpened").toBool() && image->opacity() == 0.8; };
    EXPECT_TRUE(Eventually(isReplaced)) << "the fallback, since the picture is missing";
    server.EndDisturbances();
    store->TryAgain();
    EXPECT_TRUE(shows(Key(2)) && Eventually([&] { return !isReplaced(); })) << "the picture is available now";
}

TEST_F(ChangingPictures, FadeOverTheArtBehindThePageBefore) {
    PictureWindow backdrop("Backdrop { width: 60; height: 60 }");
    const auto images = FindItems<Tavu::BetterImage>(*backdrop);
    const auto show = [&](const QString& source) { backdrop->setProperty("source", source); };
    const auto isShown = [&](const QString& source) {
        return Eventually([&] {
            return std::ranges::any_of(
                images, [&](const auto* image) { return image->Source() == source && image->opacity() == 1; });
        });
    };
    QMap<QString, QImage> pictures;
    for (const QString& source : {first, second}) {
        show(source);
        ASSERT_TRUE(isShown(source));
        pictures[source] = backdrop.window.grabWindow();
    }
    for (const auto& [before, next] : {std::pair{second, first}, {first, second}}) {
        show(next);
        EXPECT_EQ(backdrop.window.grabWindow(), pictures[before]) << "the next picture fades in, even from memory";
        EXPECT_TRUE(isShown(next));
        EXPECT_EQ(backdrop.window.grabWindow(), pictures[next]);
    }

    show(first);
    backdrop.window.grabWindow();
    show(Key(1));  // while the other is still fading in
    EXPECT_TRUE(isShown(Key(1)));
    server.On("/photo/:/transcode", HttpAnswer{.status = 404});
    show(Key(2));
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 2; }));
    EXPECT_TRUE(Eventually([&] {
        return std::ranges::none_of(images, [](const auto* image) { return image->Source() == Key(1); });
    })) << "the art of the previous page has gone";
}

class AlbumArtSkipperTest : public ChangingPictures {
protected:
    void Drag(int distance) {
        const QPoint from(150, 150);
        QTest::mousePress(&skipper.window, Qt::LeftButton, {}, from);
        for (int step = 1; step <= 10; ++step)
            QTest::mouseMove(&skipper.window, from + QPoint(0, distance * step / 10));
        QTest::mouseRelease(&skipper.window, Qt::LeftButton, {}, from + QPoint(0, distance));
    }
    bool ComesToRest() {
        return Eventually([&] { return skipper->property("offset").toReal() == 0; });
    }

    // The covers come before the first layout.
    PictureWindow skipper{"AlbumArtSkipper { currentSongImage: '" + first.toUtf8() + "'; nextSongImage: '" +
                          second.toUtf8() + "'; width: 300.7 }"};
    QSignalSpy next{&*skipper, SIGNAL(skipNext())};
    QSignalSpy previous{&*skipper, SIGNAL(skipPrevious())};
};

TEST_F(AlbumArtSkipperTest, SkipsWhenItWasSwipedFarEnough) {
    EXPECT_EQ(skipper->height(), 300);
    Drag(-100);
    EXPECT_TRUE(ComesToRest());
    EXPECT_EQ(next.count(), 0);
    Drag(-101);
    EXPECT_TRUE(Eventually([&] { return next.count() == 1; }));
    EXPECT_EQ(skipper->property("offset"), 0) << "the new cover stands in the middle";

    Drag(200);
    EXPECT_TRUE(ComesToRest());
    EXPECT_EQ(previous.count(), 0) << "there is no previous song";
    skipper->setProperty("previousSongImage", first);
    Drag(101);
    EXPECT_TRUE(Eventually([&] { return previous.count() == 1; }));
}

TEST_F(AlbumArtSkipperTest, ShowsTheCoverOfTheSongThatStays) {
    const auto shows = [&](const QString& cover) {
        return Eventually([&] {
            return std::ranges::any_of(FindItems<Tavu::BetterImage>(*skipper), [&](const auto* image) {
                const qreal top = image->mapToItem(&*skipper, QPointF()).y();
                return image->Source() == cover && qAbs(top) < 1 && image->opacity() == 1;
            });
        });
    };
    ASSERT_TRUE(shows(first));
    Drag(-200);
    ASSERT_TRUE(Eventually([&] { return next.count() == 1; }));
    EXPECT_TRUE(shows(second)) << "the next cover appears at once";
    EXPECT_TRUE(shows(first)) << "it comes back when no other song follows";
}
