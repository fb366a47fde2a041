#include <Foundation/Sync/SyncPaths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <gtest/gtest.h>

using namespace Tavu;

namespace {

struct SyncPathsTest : testing::Test {
    SyncPathsTest() {
        TavuNet::TavuDefaultHttpHeaders headers;
        headers.clientIdentifier = "d1";
        TavuNet::TavuDefaultHttpHeaders::SetCurrent(headers);
    }
    ~SyncPathsTest() override { TavuNet::TavuDefaultHttpHeaders::SetCurrent(before_); }

private:
    const TavuNet::TavuDefaultHttpHeaders before_ = TavuNet::TavuDefaultHttpHeaders::Current();
};

QString Long(const QString& text) { return text + QString(300, 'x'); }

}  // namespace

TEST_F(SyncPathsTest, FilesLieWhereTheirServerHasThem) {
    const QString film = OriginalServerPathToServerPath("s1", "/library/parts/7/1234/film.mkv?download=1");
    EXPECT_EQ(film, "/sync/d1/s1/library/parts/7/1234/film.mkv?download=1");
    EXPECT_EQ(ServerPathToLocalPath(film), "sync/d1/s1/library/parts/7/1234/film.mkv");
    EXPECT_EQ(ExtractOriginalPath(film)->serverId, "s1");
    EXPECT_EQ(ExtractOriginalPath(film)->path, "/library/parts/7/1234/film.mkv?download=1");
    EXPECT_EQ(ServerPathToOriginalServerPath("/sync/d1/s1"), "");

    TavuSyncItem clip{.serverId = "s1", .location = TavuSyncLocation::FromUri("channel://Ch9/item/%2Fvideo%2Fa")};
    EXPECT_EQ(GetServerPathForSyncItem(clip), "/sync/d1/s1/channels/Ch9/key/%2Fvideo%2Fa");
    EXPECT_EQ(ServerPathToOriginalServerPath(GetServerPathForSyncItem(clip)), "/video/a");
}

TEST_F(SyncPathsTest, NoServerNamesAFileOutsideOfItsFolder) {
    for (const QString path : {"/../../x", "/library/..", "/./x", "/..?y"})
        EXPECT_THROW(ServerPathToLocalPath(OriginalServerPathToServerPath("s1", path)), TavuNet::TavuException)
            << path.toStdString();
    EXPECT_THROW(GetServerPath(".."), TavuNet::TavuException);
    EXPECT_EQ(ServerPathToLocalPath(GetServerPath("../s2") + "/x"), "sync/d1/..%2Fs2/x");
    EXPECT_EQ(ExtractOriginalPath(GetServerPath("../s2") + "/x")->serverId, "../s2");
    EXPECT_THROW(ServerPathToLocalPath("/etc/passwd"), TavuNet::TavuException);
}

TEST_F(SyncPathsTest, LongNamesBecomeHashesWhereNobodyReadsThem) {
    const QString key = TavuNet::EscapeDataString(Long("/video/"));
    const QString clip = ServerPathToLocalPath("/sync/d1/s1/channels/ch9/key/" + key);
    EXPECT_TRUE(clip.startsWith("sync/d1/s1/channels/ch9/key/"));
    EXPECT_EQ(clip.section('/', -1).size(), 20);

    const QString flag = "/sync/d1/s1/system/bundle/media/flags/studio/" + Long("a");
    EXPECT_EQ(ServerPathToLocalPath(flag + "?t=1"), ServerPathToLocalPath(flag + "?t=2"));
    EXPECT_NE(ServerPathToLocalPath(flag), ServerPathToLocalPath(flag + "b"));

    EXPECT_THROW(ServerPathToLocalPath("/sync/d1/s1/library/" + Long("a")), SyncMaxPathException);
    EXPECT_THROW(ServerPathToLocalPath("/sync/d1/s1/channels/" + Long("a") + "/key/" + key), SyncMaxPathException);
}
