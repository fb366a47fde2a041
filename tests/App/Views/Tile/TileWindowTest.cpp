#include <App/Views/Tile/TileWindow.h>
#include <Support/Await.h>
#include <Support/Pictures.h>
#include <Support/Places.h>

#include <QFile>

using namespace Tavu;

TEST(TileWindowTest, ShowsWhatComesAndGoes) {
    TileWindow tile;
    QQuickWindow& window = tile.Window();
    const auto shows = [&](const QString& text) {
        return Eventually([&] { return FindByText(window.contentItem(), text) != nullptr; });
    };
    EXPECT_TRUE(shows("What’s new on your account’s servers appears here."));
    TakePicture(window, "tile-empty");

    QFile picture(SourceFile("tests/StandIn/library/photos/pier.jpg"));
    ASSERT_TRUE(picture.open(QIODevice::ReadOnly));
    Platform::TileUpdater().Update("<tile><text>Law &amp; Order on the Harbour of a Very Quiet Town</text></tile>",
                                   picture.readAll());
    EXPECT_TRUE(shows("Law & Order on the Harbour of a Very Quiet Town"));
    EXPECT_TRUE(Eventually([&] {
        return std::ranges::any_of(FindItems<QQuickItem>(*window.contentItem()), [](const QQuickItem* item) {
            const bool isThere = item->property("status").toInt() == 1 && item->parentItem()->opacity() == 1;
            return item->property("source").toUrl().fileName() == "picture" && isThere;
        });
    }));
    TakePicture(window, "tile");

    Platform::TileUpdater::Clear();
    EXPECT_TRUE(shows("What’s new on your account’s servers appears here."));
}
