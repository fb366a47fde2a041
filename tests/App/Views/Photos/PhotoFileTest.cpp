#include <App/Views/Photos/PhotoFile.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;

TEST(PhotoFileTest, NamesAFileWhateverTheServerSays) {
    const auto suggest = [](const QString& title, const QString& container) {
        return SuggestFileName(
            *ReadItem(QStringLiteral("<Photo type='photo' title='%1'><Media container='%2'><Part/></Media></Photo>")
                          .arg(title, container)
                          .toUtf8()));
    };
    EXPECT_EQ(suggest("Home before dark", "jpeg"), "Home before dark.jpeg");
    EXPECT_EQ(suggest("../x/y", "jpeg"), "_x_y.jpeg");
    EXPECT_EQ(suggest("Lake", "/../sh"), "Lake._.._sh");
    EXPECT_EQ(suggest("...", {}), "Photo.jpeg");
    EXPECT_EQ(suggest(QString("🌊").repeated(100), "jpeg"), QString("🌊").repeated(62) + ".jpeg");
}

TEST(PhotoFileTest, KeepsOnlyTheEndingsOfPictures) {
    const auto photo = ReadItem("<Photo type='photo'><Media container='jpeg'><Part/></Media></Photo>");
    for (const char* name : {"my moon", "31.12.2026", "Dr. Moon", "../up"})
        EXPECT_EQ(AddEnding(name, *photo), QString(name) + ".jpeg");
    for (const char* name : {"moon.jpeg", "Moon.JPG", "31.12.png"}) EXPECT_EQ(AddEnding(name, *photo), name);
}
