#include <App/Popups/PopupWindow.h>
#include <App/Views/Library/MediaFiltersDataSource.h>

#include <QQmlComponent>

using namespace Tavu;

TEST_F(PopupWindow, SortsAndTurnsTheOrderRound) {
    const auto filters = Async::Make<MediaFiltersDataSource>();
    filters->RestoreState(
        {.sortFields = {
             {.defaultIsAscending = true, .isDefault = true, .isSelected = true, .key = "titleSort", .title = "Title"},
             {.key = "rating", .title = "Rating"}}});
    QStringList choices;
    QObject::connect(filters.get(), &MediaFiltersDataSource::sortFieldChosen, window,
                     [&] { choices << filters->SortFieldText(); });
    QQmlComponent component(&engine);
    component.setData("import Tavu.App\nSortButton { x: 400; y: 200 }", QUrl("qrc:/SortButtonTest.qml"));
    const std::unique_ptr<QObject> made(
        component.createWithInitialProperties({{"filters", QVariant::fromValue(filters.get())}}));
    auto* sort = qobject_cast<QQuickItem*>(made.get());
    ASSERT_TRUE(sort) << component.errorString().toStdString();
    sort->setParentItem(window->contentItem());

    for (int i = 0; i < 2; ++i) {
        Click(*sort);
        ASSERT_TRUE(Eventually([&] { return IsShown("Title") && IsShown("Rating"); }));
        QTest::keyClick(window, Qt::Key_Down);
        QTest::keyClick(window, Qt::Key_Down);
        QTest::keyClick(window, Qt::Key_Space);
        ASSERT_TRUE(Eventually([&] { return choices.size() == i + 1; }));
    }
    EXPECT_EQ(choices, QStringList({"rating|True", "rating|False"}));
    EXPECT_EQ(sort->property("text"), "Rating");
    EXPECT_EQ(sort->property("checked"), true);
}
