#include <Foundation/Library/ItemActions.h>
#include <Foundation/LocalServer/HttpSecondaryServerRequestHandler.h>
#include <Foundation/LocalServer/LocalServerAccess.h>
#include <Foundation/Process.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Listener/HttpListener.h>
#include <Net/Model/TavuContainer.h>
#include <Support/Await.h>
#include <Support/Containers.h>

#include <QDir>
#include <QImage>
#include <QProcess>
#include <QScopeGuard>
#include <QTcpSocket>

#include <sys/fsuid.h>
#include <unistd.h>
#include <exiv2/exiv2.hpp>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// A user's folders for photos and videos, and the local server that lists them.
class LocalLibraryTest : public testing::Test {
protected:
    LocalLibraryTest() {
        QFile folders(qEnvironmentVariable("XDG_CONFIG_HOME") + "/user-dirs.dirs");
        QDir().mkpath(qEnvironmentVariable("XDG_CONFIG_HOME"));
        EXPECT_TRUE(folders.open(QIODevice::WriteOnly));
        folders.write("XDG_PICTURES_DIR=\"" + home.filePath("Pictures").toUtf8() + "\"\nXDG_VIDEOS_DIR=\"" +
                      home.filePath("Videos").toUtf8() + "\"\n");
        for (const char* folder : {"Pictures/Camera", "Videos"}) QDir(home.path()).mkpath(folder);
        Await(process.RestoreAsync());
    }

    QString Path(const QString& name) const { return QDir(home.path()).canonicalPath() + '/' + name; }
    QString Photo(const QString& name, QSize size = {160, 100}) const {
        QDir(home.path()).mkpath(QFileInfo(name).path());
        QImage photo(size, QImage::Format_RGB32);
        photo.fill(Qt::red);
        photo.fill(QColor(20, 90, 160));
        EXPECT_TRUE(photo.save(Path(name)));
        return Path(name);
    }
    QString Video(const QString& name) const {
        QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x36:r=10", "-t", "2", "-metadata",
                                     "title=Law & Order", Path(name)});
        return Path(name);
    }

    struct Answer {
        int status;
        QByteArray body;
        HeaderTable headers;

        TavuContainer::Items Items() const { return Container()->Children(); }
        std::shared_ptr<TavuContainer> Container() const { return TavuContainer::FromXml(nullptr, {}, body); }
        QStringList Titles() const {
            QStringList titles;
            for (const auto& item : Items()) titles << item->Get("title");
            return titles;
        }
    };
    Answer Ask(const QString& path, const HeaderTable& headers = {}, const QString& host = "127.0.0.1") const {
        const TavuHttpClient client{.automaticDecompression = false, .sendTavuHeaders = false};
        const QUrl url =
            QUrl::fromEncoded(QStringLiteral("http://%1:%2%3").arg(host).arg(listener.Port()).arg(path).toLatin1());
        const auto response = Await(client.SendAsync({.url = url, .headers = headers}));
        return {response->StatusCode(), Await(response->ReadContentAsync(64 << 20)), response->Headers()};
    }
    static QString Escaped(const QString& path) { return EscapeDataString(path); }

    const QTemporaryDir home;
    Process process{ProcessRole::Window, LogIdentifier::Tavu};
    const HttpListener listener{
        {Async::Make<HttpSecondaryServerRequestHandler>(*process.preferences, *process.syncStorage)}, 0};
};

}  // namespace

TEST_F(LocalLibraryTest, TurnsPhotosIntoItems) {
    const QString harbour = Photo("Pictures/2019/harbour.jpg");
    const auto exif = Exiv2::ImageFactory::open(harbour.toStdString());
    exif->exifData()["Exif.Image.Orientation"] = std::uint16_t(6);
    exif->exifData()["Exif.Image.Make"] = "Ferrylight\x01";
    exif->exifData()["Exif.Photo.DateTimeOriginal"] = "2019:07:08 23:10:11";
    exif->writeMetadata();
    Photo("Pictures/50%25.jpg");
    Photo(
        "Pictures/a\x01"
        "b.PNG");
    Photo("Pictures/a..b.jpg");
    QFile::copy(Path("Pictures/50%25.jpg"), Path("Pictures/damaged.jpg"));
    QFile(Path("Pictures/damaged.jpg")).resize(20);

    const auto list = Ask("/library/sections/1/all");
    EXPECT_EQ(list.headers.Get("Cache-Control"), "no-cache");
    EXPECT_EQ(list.Titles(), QStringList({"50%25",
                                          "a\uFFFD"
                                          "b",
                                          "a..b", "damaged", "harbour"}))
        << list.body.constData();
    EXPECT_EQ(list.Container()->Get("totalSize"), "5");

    const auto photo = list.Items().back();
    EXPECT_EQ(photo->Type(), TavuItemType::PhotoItem);
    EXPECT_EQ(photo->Get("originallyAvailableAt"), "2019-07-08");
    const auto media = photo->Media().front();
    EXPECT_EQ(media->Get("width"), "160");
    EXPECT_EQ(media->Get("aspectRatio"), "1.60");
    EXPECT_FALSE(media->Has("make"));
    EXPECT_EQ(media->Parts().front()->Get("orientation"), "6");

    const auto details = Ask(photo->Get("key")).Items().front();
    EXPECT_EQ(details->Media().front()->Get("make"), "Ferrylight\uFFFD");
    const QImage thumbnail = QImage::fromData(Ask(photo->Get("thumb")).body);
    EXPECT_EQ(thumbnail.size(), QSize(100, 160)) << "upright";

    for (const auto& item : list.Items()) {  // each leads to its own file
        const auto part = item->Media().front()->Parts().front();
        EXPECT_EQ(Ask(part->Get("key")).body.size(), part->Get<int>("size")) << item->Get("title").toStdString();
    }
    EXPECT_EQ(Ask("/library/parts/" + Escaped(Escaped(harbour))).status, 200) << "some clients escape once more";

    QFile edited(harbour);
    ASSERT_TRUE(edited.open(QIODevice::ReadWrite));
    edited.setFileTime(QDateTime::currentDateTime().addSecs(60), QFileDevice::FileModificationTime);
    EXPECT_NE(Ask("/library/sections/1/all").Items().back()->Get("thumb"), photo->Get("thumb"))
        << "clients keep pictures by their address";
}

TEST_F(LocalLibraryTest, SendsLargePhotosSmallerUnlessSomebodyWantsTheFile) {
    const QString path = Photo("Pictures/wide.jpg", {4200, 100});
    const auto photo = Ask("/library/sections/1/all").Items().front();
    const QString address = photo->Media().front()->Parts().front()->Get("key");
    EXPECT_EQ(QImage::fromData(Ask(address).body).width(), 1920);
    EXPECT_GT(QImage::fromData(Ask(photo->Get("thumb")).body).height(), 90) << "a tile shows only the middle";
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(Ask(address + "&longestEdge=0").body == file.readAll());
    EXPECT_EQ(QImage::fromData(Ask(address + "&longestEdge=4100").body).width(), 4100);
}

TEST_F(LocalLibraryTest, TurnsVideosIntoItems) {
    Video("Videos/film.mp4");
    QFile list(Path("Videos/list.mp4"));
    ASSERT_TRUE(list.open(QIODevice::WriteOnly));
    list.write("#EXTM3U\nfilm.mp4\n");
    list.close();

    const auto items = Ask("/library/sections/2/all").Items();
    ASSERT_EQ(items.size(), 2);
    EXPECT_EQ(items[0]->Get("title"), "Law & Order");
    EXPECT_EQ(items[0]->Duration(), std::chrono::seconds(2));
    const auto part = items[0]->Media().front()->Parts().front();
    EXPECT_EQ(part->Get("container"), "mp4");
    ASSERT_EQ(part->Streams().size(), 1);
    EXPECT_EQ(part->Streams().front()->Get("codec"), "h264");
    EXPECT_EQ(items[1]->Get("title"), "list") << "it leads the player to no other file";
    EXPECT_TRUE(items[1]->Media().front()->Parts().front()->Streams().empty());

    const QImage thumbnail = QImage::fromData(Ask(items[0]->Get("thumb")).body);
    EXPECT_EQ(thumbnail.size(), QSize(64, 36));
    EXPECT_GT(thumbnail.pixelColor(60, 5).saturation() + thumbnail.pixelColor(20, 5).saturation(), 200)
        << "the test picture, not what lay in its memory later";
    const auto end = Ask(part->Get("key"), {{"Range", "bytes=-10"}});
    EXPECT_EQ(end.status, 206);
    EXPECT_EQ(end.body.size(), 10);
}

TEST_F(LocalLibraryTest, ShowsHdrVideosInTheirBrightness) {
    for (const char* transfer : {"smpte2084", "arib-std-b67"})
        QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=gray:s=64x36:d=2", "-pix_fmt",
                                     "yuv420p10", "-color_trc", transfer, "-color_primaries", "bt2020", "-colorspace",
                                     "bt2020nc", Path(QStringLiteral("Videos/%1.mp4").arg(transfer))});
    const auto items = Ask("/library/sections/2/all").Items();
    ASSERT_EQ(items.size(), 2);
    for (const auto& item : items) {
        const QColor gray = QImage::fromData(Ask(item->Get("thumb")).body).pixelColor(30, 20);
        EXPECT_TRUE(gray.lightness() > 100 && gray.lightness() < 180)
            << item->GetTitle().toStdString() << gray.lightness();
    }
}

TEST_F(LocalLibraryTest, SendsWindowsOfWhatIsThereNow) {
    EXPECT_TRUE(Ask("/library/sections").Items().empty());
    for (const char* name : {"b/3", "10", "2", "a/2", "a/1", "Lightroom/preview", ".hidden/x"})
        Photo(QStringLiteral("Pictures/%1.jpg").arg(name));
    QFile::link(Path("Pictures/a"), Path("Pictures/link"));

    EXPECT_EQ(Ask("/library/sections/").Titles(), QStringList("Local Photos"));
    EXPECT_EQ(Ask("/library/sections/1").Items().front()->Get("key"), "all");
    const QString all = "/library/sections/1/all";
    EXPECT_EQ(Ask(all).Titles(), QStringList({"2", "10", "1", "2", "3"}));
    EXPECT_EQ(Ask(all + "?X-Tavu-Container-Start=1&X-Tavu-Container-Size=3").Titles(), QStringList({"10", "1", "2"}));
    const auto end = Ask(all, {{"X-Tavu-Container-Start", "4"}, {"X-Tavu-Container-Size", "3"}});
    EXPECT_EQ(end.Titles(), QStringList("3"));
    EXPECT_EQ(end.Container()->Get("totalSize"), "5");

    Photo("Pictures/a/3.jpg");
    QFile::remove(Path("Pictures/2.jpg"));
    EXPECT_EQ(Ask(all).Titles(), QStringList({"10", "1", "2", "3", "3"}));
    EXPECT_EQ(Ask("/library/sections/1/recentlyAdded").Items().front()->Get("key"),
              "/library/metadata/localPhoto/" + Escaped(Path("Pictures/a/3.jpg")));
    for (const char* other :
         {"/library/sections/4/all", "/library/sections/1/unwatched", "/library/x", "/library/sections1", "/nothing"})
        EXPECT_EQ(Ask(other).status, 404) << other;
    EXPECT_THROW(Ask(all + "?X-Tavu-Container-Size=x"), TavuException);
    EXPECT_EQ(Ask("/identity").status, 200);
}

TEST_F(LocalLibraryTest, FindsPhotosAndVideosByTheirTitles) {
    Photo("Pictures/law.jpg");
    Photo("Pictures/Harbour at law.jpg");
    Photo("Pictures/harbour.jpg");
    Video("Pictures/Camera/1.mp4");
    EXPECT_EQ(Ask("/search?query=LAW").Titles(), QStringList({"Harbour at law", "law", "Law & Order"}));
    EXPECT_EQ(Ask("/search?query=law%20harbour").Titles(), QStringList("Harbour at law"));
    EXPECT_EQ(Ask("/search?query=1").Titles(), QStringList());
    process.preferences->ShowLocalMedia.Set(false);
    EXPECT_EQ(Ask("/search?query=law").status, 403);
}

TEST_F(LocalLibraryTest, RemembersRatings) {
    const QString photo = Photo("Pictures/1.jpg");
    const auto rate = [&](const QString& key, const QString& rating) {
        return Ask("/:/rate?identifier=com.tavuapp.plugins.library&key=" + Escaped(key) + "&rating=" + rating).status;
    };
    const auto rating = [&] { return Ask("/library/sections/1/all").Items().front()->Get("userRating"); };
    EXPECT_EQ(rating(), "");
    const auto item = Ask("/library/sections/1/all").Items().front();
    EXPECT_EQ(rate(item->Get("ratingKey"), "8"), 200);
    EXPECT_EQ(rating(), "8");
    EXPECT_EQ(rate(item->Get("key"), "0"), 200);
    EXPECT_EQ(rating(), "");
    EXPECT_EQ(rate("42", "8"), 400);
    EXPECT_EQ(rate("localPhoto/" + Escaped("/etc/hostname"), "8"), 404);
    EXPECT_EQ(Ask("/:/rate?identifier=other&key=" + Escaped(item->Get("key")) + "&rating=8").status, 400);
}

TEST_F(LocalLibraryTest, RemembersHowFarVideosWereWatched) {
    Video("Videos/1.mp4");
    const auto item = [&] { return Ask("/library/sections/2/all").Items().front(); };
    const QString key = item()->Get("ratingKey");
    const auto tell = [&](const QString& what, const QString& video) {
        return Ask("/:/" + what + "identifier=com.tavuapp.plugins.library&key=" + Escaped(video)).status;
    };
    const auto is = [&](int count, std::chrono::milliseconds position) {
        const auto details = Ask(item()->Get("key")).Items().front();
        for (const auto& shown : {item(), details})
            if (shown->ViewCount() != count || shown->ViewOffset() != position) return false;
        return true;
    };
    EXPECT_TRUE(is(0, 0ms));
    SetSelfServerPort(listener.Port());
    const auto end = qScopeGuard([] { SetSelfServerPort(std::nullopt); });
    const Attic here{.capabilities = ConnectionCapability::Secondary,
                     .address = QStringLiteral("http://127.0.0.1:%1").arg(listener.Port())};
    const auto videos = Await(here.Client()->GetContainerAsync("/library/sections/2/all"));
    Await(SetItemWatchedAsync(videos->Children().front(), true));
    EXPECT_TRUE(is(1, 0ms));
    EXPECT_EQ(tell("progress?time=90000&", key), 200);
    EXPECT_TRUE(is(1, 90s)) << "he sees it again";
    EXPECT_EQ(tell("scrobble?", key), 200);
    EXPECT_TRUE(is(2, 0ms));
    EXPECT_EQ(tell("unscrobble?", key), 200);
    EXPECT_TRUE(is(0, 0ms));
    EXPECT_EQ(tell("scrobble?", "localVideo/" + Escaped("/etc/hostname")), 404);
    EXPECT_EQ(tell("scrobble?", "42"), 400);
}

TEST_F(LocalLibraryTest, ReadsNothingElse) {
    QFile secret(home.filePath("secret.jpg"));
    ASSERT_TRUE(secret.open(QIODevice::WriteOnly));
    QFile::link(secret.fileName(), Path("Pictures/link.jpg"));
    QDir().mkpath(Path("Pictures2"));
    Photo("Pictures2/1.jpg");
    Photo("Pictures/.hidden.jpg");
    Photo("Pictures/.private/1.jpg");
    QFile::copy(Path("Pictures2/1.jpg"), Path("Pictures/notes.txt"));
    const QString port = QString::number(listener.Port());
    for (const QString& file : {Path("secret.jpg"), Path("Pictures/../secret.jpg"), Path("Pictures/link.jpg"),
                                Path("Pictures2/1.jpg"), Path("Pictures/.hidden.jpg"), Path("Pictures/.private/1.jpg"),
                                Path("Pictures/notes.txt"), QStringLiteral("/etc/passwd"), QStringLiteral("secret.jpg"),
                                Path("Pictures"), Path("secret.jpg") + QChar(0) + Path("Pictures/1.jpg")}) {
        const QString name = Escaped(file);
        for (const QString& path :
             {"/library/parts/" + name, "/library/parts/" + Escaped(name), "/library/metadata/localPhoto/" + name,
              "/library/metadata/localVideo/" + name + "/thumb",
              "/photo/:/transcode?width=9&height=9&url=" +
                  Escaped("http://127.0.0.1:" + port + "/library/parts/" + name)}) {
            const int status = Ask(path).status;
            EXPECT_TRUE(status == 404 || status == 400) << path.toStdString() << ": " << status;
        }
    }
    EXPECT_EQ(Ask("/photo/:/transcode?width=9&height=9&url=http%3A%2F%2Fx%0D%0AEvil%3A1").status, 400);
}

TEST_F(LocalLibraryTest, ServesOnlyThisDeviceUntilTheUserWishes) {
    const QString photo = "/library/parts/" + Escaped(Photo("Pictures/1.jpg"));
    const HeaderTable page{{"Origin", "http://page.example"}};
    const HeaderTable embedded{{"Sec-Fetch-Site", "cross-site"}};
    EXPECT_EQ(Ask(photo).status, 200);
    EXPECT_EQ(Ask(photo, {}, "127.0.0.9").status, 403) << "comes from another address than it leads to";
    EXPECT_EQ(Ask("/favicon.ico", {}, "127.0.0.9").status, 200);
    EXPECT_EQ(Ask(photo, page).status, 403);
    EXPECT_EQ(Ask(photo, embedded).status, 403);
    EXPECT_EQ(Ask(photo, {{"Host", "page.example:32468"}}).status, 403) << "a page whose name leads here";

    process.preferences->ActAsSecondaryServer.Set(true);
    EXPECT_EQ(Ask(photo, {}, "127.0.0.9").status, 200);
    EXPECT_FALSE(Ask(photo, page).headers.Has("Access-Control-Allow-Origin")) << "devices may, web pages may not";
    EXPECT_EQ(Ask(photo, {{"Host", "page.example:32468"}}).status, 403);

    process.preferences->ShowLocalMedia.Set(false);
    for (const QString& path : {photo, QStringLiteral("/identity"), QStringLiteral("/library/sections")})
        EXPECT_EQ(Ask(path).status, 403) << path.toStdString();
}

TEST_F(LocalLibraryTest, IsClosedToPagesThatHideByAnotherAddressOfThisMachine) {
    const auto mayAsk = [&](const char* address, const char* host) {
        const QHostAddress machine(address);
        return MayUseLocalServer(
            {.headers = {{"Host", host}}, .info = {.remoteAddress = machine, .localAddress = machine}},
            *process.preferences);
    };
    EXPECT_TRUE(mayAsk("127.0.0.1", "127.0.0.1:32468"));
    EXPECT_TRUE(mayAsk("::1", "[::1]:32468"));
    EXPECT_TRUE(mayAsk("127.0.0.1", "localhost:32468"));
    EXPECT_FALSE(mayAsk("10.0.0.5", "10.0.0.5:32468")) << "browsers do not say there that a page asks";
    EXPECT_FALSE(mayAsk("127.0.0.1", "page.example:32468"));
}

TEST_F(LocalLibraryTest, IsClosedToOtherPeopleAtThisMachine) {
    SetSelfServerPort(listener.Port());
    const auto end = qScopeGuard([] { SetSelfServerPort(std::nullopt); });
    const QByteArray request =
        "GET /library/parts/" + Escaped(Photo("Pictures/1.jpg")).toLatin1() + " HTTP/1.1\r\n\r\n";
    const auto ask = [&](const QHostAddress& address, uid_t user) -> QByteArray {
        ::setfsuid(user);  // decides which user owns a new socket
        QTcpSocket client;
        client.connectToHost(address, listener.Port());
        const bool isUser = ::setfsuid(::geteuid()) == int(user);
        client.write(request);
        EXPECT_TRUE(Eventually([&] { return client.canReadLine(); }));
        return isUser ? client.readLine().split(' ').value(1) : QByteArray();
    };
    constexpr uid_t somebody = 1234, service = 123;
    if (ask(QHostAddress::LocalHost, somebody).isEmpty()) GTEST_SKIP() << "only root can be another user";
    for (const auto address : {QHostAddress::LocalHost, QHostAddress::LocalHostIPv6}) {
        EXPECT_EQ(ask(QHostAddress(address), ::geteuid()), "200");
        EXPECT_EQ(ask(QHostAddress(address), service), "200") << "a media server, which converts pictures";
        EXPECT_EQ(ask(QHostAddress(address), somebody), "403");
    }
}
