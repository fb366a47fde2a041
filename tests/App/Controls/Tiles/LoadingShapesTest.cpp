#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pictures/PictureTest.h>
#include <Support/Containers.h>

using namespace Tavu;

/// The places of everything that has the size of a picture.
QList<QRect> FindPictures(const QQuickItem& page) {
    QList<QRect> places;
    for (const QQuickItem* item : FindItems<QQuickItem>(page))
        if (item->inherits("QQuickRectangle") && item->height() >= 48)
            places << item->mapRectToScene(item->boundingRect()).toRect();
    return places;
}

TEST(LoadingShapes, StandWhereTheTilesWillStand) {
    const auto films = Async::Make<ObservableCollection<DetailedItemDataSourceBase>>();
    while (films->Count() < 40)
        films->Append(Async::Make<DetailedItemDataSourceBase>(ReadItem("<Video title='Ebb' year='2015'/>")));

    const std::pair<const char*, const char*> pages[] = {
        {"rows",
         "RowsView { spacing: Theme.s6; HubRow { width: 600; heading: 'New'; model: page.films; delegate: ItemTile {} }"
         "HubRow { width: 600; heading: 'Old'; model: page.films; delegate: ItemTile {} }"},
        {"grid", "TileGrid { model: films; delegate: ItemTile {}"},
        {"list",
         "TileGrid { model: films; columns: 1; rowSpacing: 0; delegate: ItemRow { required property var item }"},
    };
    for (const auto& [name, qml] : pages) {
        PictureWindow page(qml + QByteArray(R"(
            id: page
            property ListModel films
            width: 600; height: 600; topPadding: Theme.s3
            LoadingShapes { view: page; isLoading: !page.films }
        })"));
        const auto show = [&](ListModel* model) { page->setProperty("films", QVariant::fromValue(model)); };
        show(films.get());
        page.window.grabWindow();
        const auto tiles = FindPictures(*page);
        show(nullptr);
        EXPECT_TRUE(FindPictures(*page).empty()) << "the shapes appear only when loading takes a while";
        EXPECT_TRUE(Eventually([&] { return !FindPictures(*page).empty(); }));
        page.window.grabWindow();
        const auto shapes = FindPictures(*page);

        for (const QRect& shape : shapes)
            if (QRect(0, 0, 600, 600).contains(shape))
                EXPECT_TRUE(tiles.contains(shape))
                    << name << ' ' << shape.x() << ' ' << shape.y() << ' ' << shape.width() << ' ' << shape.height();
    }
}
