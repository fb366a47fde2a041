#include <Platform/Desktop/Tile.h>

#include <gtest/gtest.h>

#include <QFile>

using namespace Platform;

namespace {

QByteArray Document(const char* title) {
    return QByteArray("<tile><visual><binding><image/><text>") + title + "</text></binding></visual></tile>";
}

QStringList Titles() {
    QStringList titles;
    for (const auto& notification : ReadTile()) titles << notification.title;
    return titles;
}

}  // namespace

TEST(TileTest, ShowsTheFiveNewestUntilItIsCleared) {
    const TileUpdater updater;
    for (const char* title : {"A", "B", "C", "D", "E", "F", "C"}) updater.Update(Document(title), title);
    EXPECT_EQ(Titles(), QStringList({"C", "F", "E", "D", "B"}));
    QFile picture(ReadTile().front().picture);
    ASSERT_TRUE(picture.open(QIODevice::ReadOnly));
    EXPECT_EQ(picture.readAll(), "C");

    TileUpdater::Clear();
    EXPECT_EQ(Titles(), QStringList());
    updater.Update(Document("A"), "A");
    EXPECT_EQ(Titles(), QStringList()) << "of the user before";
    TileUpdater().Update(Document("B"), "B");
    EXPECT_EQ(Titles(), QStringList({"B"}));
}
