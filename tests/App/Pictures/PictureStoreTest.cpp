#include "PictureTest.h"

#include <Async/Clock.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <QDirIterator>
#include <QScopeGuard>

#include <thread>

using namespace std::chrono_literals;
using Tavu::PictureRequest;

class PictureStoreTest : public PictureTest {
protected:
    struct Viewer : Tavu::PictureViewer {
        bool IsInSight() const override { return isInSight; }
        void OnPictureArrived(const QImage& image) override { picture = image; }

        bool isInSight = true;
        std::optional<QImage> picture;
    };

    static PictureRequest Poster(int number) { return {.source = Key(number), .size = {40, 60}}; }

    /// Waits for the picture, from the network, the disk or memory.
    static QImage Request(Tavu::PictureStore& store, const PictureRequest& request) {
        Viewer viewer;
        store.Request(request, viewer);
        EXPECT_TRUE(Eventually([&] { return viewer.picture.has_value(); }));
        store.GiveUp(request, viewer);  // it would be told when a later attempt succeeds
        return viewer.picture.value_or(QImage());
    }
};

TEST_F(PictureStoreTest, AsksForWhatIsInSightFirst) {
    const auto store = MakeStore();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    std::array<Viewer, 36> viewers;  // several requests at once may overtake each other, but not that many
    for (int i = 0; i < 12; ++i) store->Request(Poster(i), viewers[i]);
    EXPECT_TRUE(Eventually([&] { return Asked().size() == 6; }));

    for (int i = 12; i < 36; ++i) store->Request(Poster(i), viewers[i]);
    viewers[35].isInSight = false;
    Async::Home::Settle();  // the requests are queued
    store->GiveUp(Poster(14), viewers[14]);
    store->GiveUp(Poster(0), viewers[0]);  // too late to cancel it: the picture is kept for the next request
    EXPECT_EQ(Asked().size(), 6);

    server.Release();
    EXPECT_TRUE(Eventually([&] { return viewers[35].picture.has_value(); }));
    EXPECT_TRUE(Eventually([&] { return !store->Find(Poster(0)).isNull(); }));
    const auto place = [&](int number) { return Asked().indexOf(QString::number(number) + " at 40x60"); };
    EXPECT_LT(place(34), place(12)) << "the newest request first";
    EXPECT_LT(place(34), place(35)) << "pictures that are out of sight last";
    EXPECT_EQ(place(14), -1) << "the request was canceled";
    const auto hasPicture = [](const Viewer& viewer) { return viewer.picture.has_value(); };
    EXPECT_TRUE(Eventually([&] { return std::ranges::count_if(viewers, hasPicture) == 34; }))
        << "all but the two canceled ones";
    EXPECT_FALSE(viewers[0].picture.has_value());
}

TEST_F(PictureStoreTest, AsksInTheNameOfWhoIsHere) {
    using TavuNet::AccountChange;
    const auto attic = serverManager.PrimaryServer();
    serverManager.SetMyTavuAccount({.accessToken = "account", .id = 1}, AccountChange::SignedIn);
    serverManager.SetPrimaryServer(attic);
    attic->ActiveConnection()->accessToken = "jane";
    serverManager.Publish();
    const auto store = MakeStore();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    std::array<Viewer, 20> viewers;
    for (int i = 0; i < 20; ++i) store->Request(Poster(i), viewers[i]);
    ASSERT_TRUE(Eventually([&] { return Asked().size() == 6; }));
    EXPECT_TRUE(server.Log("/photo/:/transcode").front().target.contains("jane"));

    server.ClearLog();
    server.EndDisturbances();
    serverManager.SetMyTavuAccount({}, AccountChange::SignedOut);
    server.Release();
    const auto hasPicture = [](const Viewer& viewer) { return viewer.picture && !viewer.picture->isNull(); };
    EXPECT_TRUE(Eventually([&] { return std::ranges::all_of(viewers, hasPicture); }));
    const auto asked = server.Log("/photo/:/transcode");
    const auto isJanes = [](const HttpRequest& request) { return request.target.contains("jane"); };
    EXPECT_LE(std::ranges::count_if(asked, isJanes), 6) << "six were sent before the change";
}

TEST_F(PictureStoreTest, ReportsNoFailureOfTheUserBefore) {
    int reports = 0;
    Async::unobservedFailure = [&](const std::exception_ptr&) { ++reports; };
    const auto forget = qScopeGuard([] { Async::unobservedFailure = nullptr; });
    const auto store = MakeStore();
    server.Disturb("/photo/**", [](HttpAnswer& answer) {
        answer.status = 500;
        answer.late = HttpAnswer::untilReleased;
    });
    Viewer viewer;
    store->Request(Poster(1), viewer);
    ASSERT_TRUE(Eventually([&] { return Asked().size() == 1; }));
    server.EndDisturbances();
    server.Release();
    std::this_thread::sleep_for(300ms);  // the failure is queued for this thread
    serverManager.SetMyTavuAccount({}, TavuNet::AccountChange::SignedOut);
    EXPECT_TRUE(Eventually([&] { return viewer.picture && !viewer.picture->isNull(); }))
        << "the picture is requested again";
    EXPECT_EQ(reports, 0);
}

TEST_F(PictureStoreTest, KeepsPicturesForTwoHours) {
    const auto store = MakeStore();
    const QImage picture = Request(*store, Poster(1));
    EXPECT_EQ(picture.size(), QSize(40, 60));
    EXPECT_EQ(store->Find(Poster(1)), picture);
    store->ClearMemory();
    EXPECT_TRUE(store->Find(Poster(1)).isNull());
    EXPECT_EQ(Request(*store, Poster(1)), picture);
    EXPECT_EQ(Asked().size(), 1);

    QDirIterator files(folder.path(), QDir::Files);
    QFile file(files.next());
    EXPECT_FALSE(files.hasNext());
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addSecs(-7201), QFileDevice::FileModificationTime);
    store->ClearMemory();
    EXPECT_EQ(Request(*store, Poster(1)), picture);
    EXPECT_EQ(Asked().size(), 2);
}

TEST_F(PictureStoreTest, ForgetsPicturesWithTheUser) {
    const auto store = MakeStore();
    ASSERT_FALSE(Request(*store, Poster(1)).isNull());
    EXPECT_FALSE(QDir(folder.path()).isEmpty());
    serverManager.SetMyTavuAccount({}, TavuNet::AccountChange::SignedOut);
    EXPECT_TRUE(store->Find(Poster(1)).isNull());
    EXPECT_TRUE(Eventually([&] { return QDir(folder.path()).isEmpty(); }));
}

TEST_F(PictureStoreTest, RemovesOldFilesWhileItRuns) {
    const Tavu::PictureFiles files(folder.path());
    QFile old(folder.filePath("old"));
    ASSERT_TRUE(old.open(QIODevice::ReadWrite));
    old.setFileTime(QDateTime::currentDateTime().addSecs(-7201), QFileDevice::FileModificationTime);
    for (int i = 0; i < Tavu::PictureFiles::WritesBetweenRemovals; ++i) files.Write("new", "picture");
    EXPECT_FALSE(old.exists());
    EXPECT_EQ(files.Read("new"), "picture");
}

TEST_F(PictureStoreTest, HasNoMoreThanAHundredInMemory) {
    const auto store = MakeStore();
    for (int i = 0; i < 101; ++i)
        Request(*store, {.source = "qrc:/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-1.png", .size = {2, i + 2}});
    const auto find = [&](int i) {
        return store->Find(
            {.source = "qrc:/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-1.png", .size = {2, i + 2}});
    };
    EXPECT_TRUE(find(0).isNull());
    EXPECT_FALSE(find(1).isNull());
}

TEST_F(PictureStoreTest, TakesPicturesOfThisMachineAsTheyAre) {
    const QTemporaryDir library;
    const QString poster = library.filePath("poster.png");
    QImage(60, 90, QImage::Format_RGB32).save(poster);
    HttpServer self({.address = "127.0.0.1"});
    TavuNet::SetSelfServerPort(self.Url().port());
    self.On("/library/**", HttpAnswer{.file = poster});
    QString synced;
    const auto store = Async::Make<Tavu::PictureStore>(thread, Tavu::PictureFiles(folder.path()), [&](QString path) {
        synced = path;
        return poster;
    });
    const auto bring = [&](const QByteArray& path) {
        const Tavu::TranscodedImageSource source{.address = self.Url(path).toString(QUrl::FullyEncoded)};
        return Request(*store, {.source = source.Key(), .size = {40, 60}}).size();
    };
    EXPECT_EQ(bring("/library/1/thumb"), QSize(40, 60));
    EXPECT_EQ(self.Log().size(), 1);
    EXPECT_EQ(bring("/sync/1/a%2Fb%20c.jpg"), QSize(40, 60));
    EXPECT_EQ(synced, "/sync/1/a%2Fb%20c.jpg");
    EXPECT_EQ(self.Log().size(), 1);
    store->ClearMemory();
    EXPECT_EQ(bring("/library/1/thumb"), QSize(40, 60));
    EXPECT_EQ(self.Log().size(), 2) << "a cached copy would get out of date";
    EXPECT_EQ(Asked().size(), 0);
    TavuNet::SetSelfServerPort({});
}

TEST_F(PictureStoreTest, ShowsPhotosOfThisMachineWithoutTheServer) {
    TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "self"});
    HttpServer self({.address = "127.0.0.1"});
    TavuNet::SetSelfServerPort(self.Url().port());
    const QString photo = folder.filePath("photo.png");
    QImage(60, 90, QImage::Format_RGB32).save(photo);
    self.On("/library/**", HttpAnswer{.file = photo});

    // The server is out of reach, but known, and able to scale pictures for others.
    const auto connection = serverManager.PrimaryServer()->ActiveConnection();
    connection->accessToken = "token";
    connection->SetIdentified(false);
    serverManager.Publish();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    server.ClearLog();
    const auto source = Tavu::ToTranscodedImageSource(*TavuNet::TavuClient::FromSelf(), "/library/photo/file");
    EXPECT_EQ(Request(*MakeStore(), {.source = source.Key(), .size = {40, 60}}).size(), QSize(40, 60));
    EXPECT_TRUE(server.Log().empty());
    TavuNet::SetSelfServerPort({});
}

TEST_F(PictureStoreTest, AsksTheServerForThePictureOfACopyThatWasDeleted) {
    TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "self"});
    TavuNet::SetSelfServerPort(32500);
    const auto self = TavuNet::TavuClient::FromSelf();
    const QString copy = "/sync/device/" + server.Identifier() + "/library/pictures/posters/amber.jpg";
    const Tavu::PictureRequest request{.source = Tavu::ToTranscodedImageSource(*self, copy).Key(), .size = {40, 60}};
    const auto store = MakeStore();
    EXPECT_EQ(Request(*store, request).size(), QSize(40, 60));
    EXPECT_EQ(Asked().size(), 1);
    TavuNet::SetSelfServerPort({});
}

TEST_F(PictureStoreTest, AsksNothingOfThisMachineForAStranger) {
    const auto store = MakeStore();
    const QString printer = server.Url("/library/pictures/posters/amber.jpg").toString();
    const auto bring = [&](const char* stranger, const QString& path) {
        const TavuNet::TavuClient client(TavuNet::TavuConnection::FromDeviceId(QUrl(stranger), "a guest's server", ""));
        return Request(*store, {.source = Tavu::ToTranscodedImageSource(client, path).Key(), .size = {40, 60}});
    };
    server.ClearLog();
    EXPECT_TRUE(bring("http://10.0.0.9:32400", printer).isNull());
    EXPECT_TRUE(server.Log().empty());
    EXPECT_FALSE(bring("http://127.0.0.1:32400", printer).isNull()) << "a server on this machine may refer to it";
}

TEST_F(PictureStoreTest, BringsWhatDidNotComeOnceTheServerIsBack) {
    const auto store = MakeStore();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Viewer viewer;
    store->Request(Poster(1), viewer);
    ASSERT_TRUE(Eventually([&] { return viewer.picture.has_value(); }));
    EXPECT_TRUE(viewer.picture->isNull());
    server.EndDisturbances();
    EXPECT_FALSE(Request(*store, Poster(2)).isNull());
    EXPECT_TRUE(Eventually([&] { return !viewer.picture->isNull(); }));
}

TEST_F(PictureStoreTest, AsksAgainThoughNobodyWantsAnotherPicture) {
    Async::ManualClock clock;
    const auto store = MakeStore();
    server.Disturb("/photo/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Viewer viewer;
    store->Request(Poster(1), viewer);
    ASSERT_TRUE(Eventually([&] { return viewer.picture.has_value(); }));
    viewer.picture.reset();
    clock.Advance(10s);
    ASSERT_TRUE(Eventually([&] { return viewer.picture.has_value(); })) << "the server is still away";
    server.EndDisturbances();
    clock.Advance(20s);
    EXPECT_TRUE(Eventually([&] { return !viewer.picture->isNull(); }));
}

TEST_F(PictureStoreTest, TakesAnythingButPicturesForNone) {
    const auto store = MakeStore();
    EXPECT_TRUE(
        Request(*store, {.source = Tavu::TranscodedImageSource{"nobody", "/thumb"}.Key(), .size = {9, 9}}).isNull());
    server.On("/photo/:/transcode", HttpAnswer::Html("<p>Busy</p>"));
    EXPECT_TRUE(Request(*store, Poster(1)).isNull());
    server.On("/photo/:/transcode",
              HttpAnswer{.body = "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>"});
    EXPECT_TRUE(Request(*store, Poster(2)).isNull()) << "an SVG file could refer to files of this machine";
    server.On("/photo/:/transcode", HttpAnswer{.status = 500});
    EXPECT_TRUE(Request(*store, Poster(3)).isNull());
    const QString thread = folder.filePath("thread.jpg");
    QImage(1, 60'000, QImage::Format_RGB32).save(thread);
    server.On("/photo/:/transcode", HttpAnswer{.file = thread});
    EXPECT_TRUE(Request(*store, Poster(4)).isNull()) << "scaled to cover the tile, it would take 400 MB";
    QFile::remove(thread);
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}
