#include <Foundation/Storage/FileStorage.h>
#include <Foundation/Storage/XmlSerialization.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>

#include <QDir>

#include <filesystem>

using Tavu::FileStorage;
using Tavu::FileStorageException;

namespace {

struct SyncList {
    QStringList titles;
    void Members(TavuNet::Saved& saved) { saved("Titles", titles); }
};

struct FileStorageTest : testing::Test {
    const QString folder = Platform::DataFolder() + "/SyncStorage";
    const FileStorage<SyncList> storage{"SyncStorage/SyncLists.xml"};
};

}  // namespace

TEST_F(FileStorageTest, KeepsTheLatestObjectForThisUserAlone) {
    EXPECT_FALSE(Await(storage.IsAvailableAsync()));
    EXPECT_THROW(Await(storage.ReadAsync()), FileStorageException);

    const auto first = storage.WriteAsync({{"Blue Harbour"}});
    const auto second = storage.WriteAsync({{"Night Train"}});
    EXPECT_EQ(Await(storage.ReadAsync())->titles, QStringList("Night Train"));
    first.Get();
    second.Get();

    EXPECT_TRUE(Await(storage.IsAvailableAsync()));
    EXPECT_EQ(QDir(folder).entryList(QDir::Files | QDir::Hidden), QStringList("SyncLists.xml"));
    const auto status = std::filesystem::status(QFile::encodeName(folder + "/SyncLists.xml").toStdString());
    EXPECT_EQ(status.permissions(), std::filesystem::perms(0600));
}

TEST_F(FileStorageTest, KeepsTheFileWhenTheDiskIsFull) {
    Await(storage.WriteAsync({{"Blue Harbour"}}));
    for (const int size : {1, 10'000}) {  // a small one fails only when it is flushed
        const FullDisk disk(10);
        EXPECT_THROW(Await(storage.WriteAsync({QStringList(size, "Night Train")})), FileStorageException) << size;
        EXPECT_EQ(Await(storage.ReadAsync())->titles, QStringList("Blue Harbour")) << size;
        EXPECT_EQ(QDir(folder).entryList(QDir::Files | QDir::Hidden), QStringList("SyncLists.xml")) << size;
    }
}

TEST(XmlSerialization, HandsAnObjectToAnotherProcess) {
    const QByteArray text = Tavu::XmlSerialization::ToXml(SyncList{{"Blue Harbour"}});
    EXPECT_EQ(Tavu::XmlSerialization::FromXml<SyncList>(text)->titles, QStringList("Blue Harbour"));
    EXPECT_EQ(Tavu::XmlSerialization::FromXml<SyncList>({}), nullptr);
}
