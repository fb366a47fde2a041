#include <Net/Storage/Files.h>

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

using namespace TavuNet;

namespace {

struct FilesTest : testing::Test {
    FilesTest() {
        QDir(folder).mkpath("sync/films");
        Write("sync/notes");
        QFile::link(outside.path(), folder + "/sync/link");
    }

    void Write(const QString& name) const {
        QFile file(folder + '/' + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write("text"));
    }

    const QTemporaryDir home, outside;
    const QString folder = home.path();
};

}  // namespace

TEST_F(FilesTest, AnswerOnlyToPathsThatStayInTheirFolder) {
    EXPECT_EQ(PathInFolder(folder, "sync//films/a b.mkv"), folder + "/sync/films/a b.mkv");
    EXPECT_TRUE(PathInFolder(folder, QString(127, u'é')));

    const QString tooLong = QString("/" + QString(250, 'x')).repeated(17).mid(1);
    for (const QString& path : {QString(), QString("/"), QString("."), QString("/etc/passwd"), QString("../other"),
                                QString("sync/../../other"), QString("sync/link/file"), QString("sync/link"),
                                QString("sync") + QChar::Null, QString(128, u'é'), tooLong})
        EXPECT_FALSE(PathInFolder(folder, path)) << path.toStdString();
    EXPECT_FALSE(PathInFolder({}, "etc"));  // the folder is empty when the home folder is unknown
}

TEST_F(FilesTest, TellFilesFromFolders) {
    EXPECT_EQ(TryGetFile(folder, "sync/notes"), folder + "/sync/notes");
    EXPECT_FALSE(TryGetFile(folder, "sync/films"));
    EXPECT_EQ(TryGetFolder(folder, "sync/films"), folder + "/sync/films");
    EXPECT_FALSE(TryGetFolder(folder, "sync/notes"));
    EXPECT_FALSE(TryGetFile(folder, "sync/nothing"));
}

TEST_F(FilesTest, DeleteWhatIsInAFolderButNotWhatItsLinksLeadTo) {
    QFile kept(outside.filePath("kept"));
    EXPECT_TRUE(kept.open(QIODevice::WriteOnly));
    EXPECT_TRUE(TryDelete(folder + "/sync"));
    EXPECT_TRUE(kept.exists());
    EXPECT_FALSE(TryDelete(folder + "/sync"));
    EXPECT_FALSE(TryDelete(""));
}
