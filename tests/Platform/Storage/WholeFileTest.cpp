#include <Platform/Storage/WholeFile.h>
#include <Support/FullDisk.h>

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(WholeFileTest, IsAsBeforeWhenOnlyAPartFindsRoom) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("letter");
    Platform::WriteWholeFile(path, "Dear Jane");
    const auto write = [&] {
        const FullDisk disk(100'000);
        Platform::WriteWholeFile(path, QByteArray(300'000, 'x'));
    };
    EXPECT_THROW(write(), std::runtime_error);
    QFile letter(path);
    EXPECT_TRUE(letter.open(QIODevice::ReadOnly));
    EXPECT_EQ(letter.readAll(), "Dear Jane");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("letter"));
}
