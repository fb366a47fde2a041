#include <Foundation/CameraUpload/CameraFileUpload.h>
#include <Foundation/CameraUpload/CameraUploadManager.h>
#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/CameraUpload/UploadedFiles.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Foundation/Sync/SyncTest.h>
#include <Net/Http/TavuHttpException.h>
#include <StandIn/Uploads.h>
#include <Support/CameraFolder.h>

#include <filesystem>
#include <fstream>
#include <semaphore>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane is signed in, and her new photos are uploaded to the album "Holidays" on her server.
class CameraUploadTest : public SyncTest {
protected:
    CameraUploadTest() {
        Await(ForgetUploadedFilesAsync());
        preferences.CameraUploadLastDate.Reset();
        preferences.CameraUploadServerUuid.Set(QString::fromLatin1(attic.Identifier()));
        preferences.CameraUploadSectionTitle.Set("Photos");
        preferences.CameraUploadSectionId.Set("4");
        preferences.CameraUploadAlbumName.Set("Holidays");
        preferences.CameraUploadIsEnabled.Set(true);
        AssignOwner(process->serverManager->MyTavuAccount());
    }
    ~CameraUploadTest() override { manager.reset(); }

    static std::vector<StorageFileWithPath> Waiting() {
        return Await(LoadImagesAsync(Await(ScanCameraFolderAsync()), {}));
    }
    Async::Task<> UploadAsync(std::vector<StorageFileWithPath> files, std::stop_token token = {}) {
        return manager->UploadMediaListAsync(Await(FindCameraUploadTargetAsync({})), std::move(files), token);
    }
    /// Uploads all new files. Returns the message of a failure, or nothing after a success.
    QString Upload() {
        try {
            Await(UploadAsync(Waiting()));
            return {};
        } catch (const std::exception& failure) {
            return failure.what();
        }
    }
    /// Uploads all files again, like "Start over" in the settings.
    void UploadAll() {
        Await(ForgetUploadedFilesAsync());
        EXPECT_EQ(Upload(), "");
    }
    /// The contents of the files on the server, by their path there.
    std::map<QByteArray, QByteArray> Photos() const {
        std::map<QByteArray, QByteArray> photos;
        for (const auto& file : attic.Uploads()->Files())
            photos[QByteArray(file.folder + '/' + file.name).replace("//", "/")] = file.content;
        return photos;
    }
    /// The names of files whose content was sent. Other requests only ask whether the server has the file.
    QStringList Sent() const {
        QStringList names;
        for (const auto& request : attic.Log(uploads))
            if (!request.body.isEmpty()) names << QString::fromUtf8(StandIn::Address(request.target).Value("filename"));
        return names;
    }

    static constexpr auto uploads = "POST /library/metadata";
    const CameraFolder camera;
    Preferences& preferences = *process->preferences;
    std::shared_ptr<CameraUploadManager> manager = Async::Make<CameraUploadManager>(preferences);
};

TEST_F(CameraUploadTest, SendsWhatIsNewInItsOrderAndOnce) {
    const QByteArray video(3'000'000, 'v');
    camera.Add("sun.jpg", "sun");
    QThread::msleep(20);  // timestamps of files are coarse
    camera.Add("2017/May/boat.mp4", video);
    QThread::msleep(20);
    camera.Add("harbour.png", "harbour");
    camera.Add("notes.txt", "no photo");
    camera.Add("empty.jpg", {});
    EXPECT_EQ(Waiting().size(), 3u) << "an empty file is passed over";
    EXPECT_EQ(Upload(), "");
    const auto files = attic.Uploads()->Files();
    ASSERT_EQ(files.size(), 3u);
    EXPECT_EQ(Sent(), (QStringList{"sun.jpg", "boat.mp4", "harbour.png"}));
    EXPECT_EQ(files[0].folder, "Holidays/");
    EXPECT_EQ(files[0].type, "13");
    EXPECT_EQ(files[1].folder, "Holidays/2017/May");
    EXPECT_EQ(files[1].type, "12");
    EXPECT_EQ(files[1].content, video);

    EXPECT_TRUE(Waiting().empty());
    Await(ForgetUploadedFilesAsync());
    attic.ClearLog();
    EXPECT_EQ(Upload(), "");
    EXPECT_EQ(attic.Log(uploads).size(), 3u) << "asked for each";
    EXPECT_EQ(Sent(), QStringList()) << "they are there";
}

TEST_F(CameraUploadTest, GoesOnWhereTheLineWasCut) {
    QByteArray video;
    for (int i = 0; i < 300'000; ++i) video += QByteArray::number(i);
    camera.Add("boat.mp4", video);
    attic.CutBodies(uploads, 500'000);
    EXPECT_EQ(Upload(), "Failed to upload item");
    EXPECT_EQ(preferences.CameraUploadLastDate(), -1);
    ASSERT_TRUE(Eventually([&] { return !attic.Uploads()->Files().empty(); }));

    attic.EndDisturbances();
    std::vector<double> progress;
    QObject::connect(manager.get(), &CameraUploadManager::currentUploadProgressChanged, manager.get(),
                     [&](double percent) { progress.push_back(percent); });
    EXPECT_EQ(Upload(), "");
    const auto last = attic.Log(uploads).back();
    const QByteArray size = QByteArray::number(video.size());
    EXPECT_EQ(last.Header("Content-Range"), "bytes 500000-" + QByteArray::number(video.size() - 1) + '/' + size);
    EXPECT_EQ(last.body, video.mid(500'000));
    EXPECT_EQ(attic.Uploads()->Files().front().content, video);
    EXPECT_TRUE(Eventually([&] { return !progress.empty() && progress.back() == 100; }));
    EXPECT_TRUE(Waiting().empty());
}

TEST_F(CameraUploadTest, MixesNothingWithWhatTheFileWasBefore) {
    const QByteArray before(1'500'000, 'a'), after(1'500'000, 'b');
    camera.Add("boat.mp4", before);
    attic.CutBodies(uploads, 500'000);
    EXPECT_EQ(Upload(), "Failed to upload item");
    ASSERT_TRUE(Eventually([&] { return !attic.Uploads()->Files().empty(); }));
    attic.EndDisturbances();
    camera.Add("boat.mp4", after);
    EXPECT_EQ(Upload(), "");
    EXPECT_EQ(attic.Uploads()->Files().back().content, after);
}

TEST_F(CameraUploadTest, ArrivesUnmixedHoweverOftenItIsEditedAndInterrupted) {
    enum Edit { Turned, Undone };                   // both keep the time and the size of the file
    enum Line { BreaksOff, TakesNothing, Silent };  // Silent: it also hides which part it has
    Line line = BreaksOff;
    attic.On(uploads, [&](const HttpRequest& request) -> HttpAnswer {
        if (line != BreaksOff && !request.body.isEmpty()) return {.hangsUp = true};
        if (line == Silent) return {.status = 404};
        return attic.Uploads()->Take(request, [](const auto&) {});
    });
    const auto section = Await(FindCameraUploadTargetAsync({})).section;
    CameraFileUpload upload{.client = TavuClient::FromDevice(section.server), .sectionId = section.sectionId};
    const auto arrives = [&](Line next, int breaksOffAfter) {
        line = next;
        attic.EndDisturbances();
        if (line == BreaksOff) attic.CutBodies(uploads, breaksOffAfter);
        try {
            return Await(upload.RunAsync({})) == CameraUploadResult::Success;
        } catch (const TavuException&) {
        } catch (const Platform::SqliteException&) {
        }
        return false;
    };
    const auto change = [](const char* statement) {
        Await(LocalDatabase::Current()->RunAsync([=](Platform::SqliteDatabase& database) { database.Run(statement); }));
    };
    constexpr int steps = 2 * 3, forgets = steps, cannotRemember = steps + 1;  // the last two change Tavu's database
    for (int order = 0; order < (steps + 2) * steps; ++order) {
        const QString name = QStringLiteral("%1.jpg").arg(order);
        const std::filesystem::path path = camera.Path(name).toStdString();
        QByteArray content(3000, 'a');
        camera.Add(name, content);
        const auto time = last_write_time(path);
        const QByteArray diskPath = path.c_str();
        upload.file = {diskPath, name, name, MetadataType::Photo, *FindOnDisk(diskPath)};
        EXPECT_FALSE(arrives(BreaksOff, 1500));
        for (const int step : {order / steps, order % steps}) {
            if (step == forgets) {
                change("DELETE FROM CameraUploadsSent");
                change("DELETE FROM CameraUploadParts");
                continue;
            }
            if (step == cannotRemember) {
                change(
                    "CREATE TEMP TRIGGER Lock BEFORE INSERT ON CameraUploadParts "
                    "BEGIN SELECT RAISE(FAIL, 'locked'); END");
                continue;
            }
            content.fill(Edit(step % 2) == Undone ? 'a' : char(content.front() + 1));
            camera.Add(name, content);
            last_write_time(path, time);
            arrives(Line(step / 2), 1600);
        }
        change("DROP TRIGGER IF EXISTS Lock");
        for (int runs = 1; !arrives(BreaksOff, 1000); ++runs) ASSERT_LT(runs, 8) << order;
        bool isThere = false;
        for (const auto& [place, photo] : Photos()) {
            ASSERT_EQ(photo.count(photo.front()), photo.size()) << order << ": " << place.constData();
            isThere |= place.endsWith(name.toLatin1()) && photo == content;
        }
        EXPECT_TRUE(isThere) << order;
    }
}

TEST_F(CameraUploadTest, SendsWhatWasCopiedOverAnUploadedPhoto) {
    const std::filesystem::path path = camera.Path("sun.jpg").toStdString();
    camera.Add("sun.jpg", "the sun");
    EXPECT_EQ(Upload(), "");
    for (const QByteArray content : {"the moon", "the pier", "mars"}) {
        SCOPED_TRACE(content.constData());
        const auto photos = Photos();
        const auto time = last_write_time(path);
        camera.Add("sun.jpg", content);
        last_write_time(path, content == "mars" ? time : time - 1h);  // some editors keep the time
        EXPECT_EQ(Upload(), "");
        const auto now = Photos();
        EXPECT_EQ(now.size(), photos.size() + 1);
        EXPECT_TRUE(std::ranges::includes(now, photos)) << "what was there before stays";
        EXPECT_TRUE(std::ranges::any_of(now, [&](const auto& photo) { return photo.second == content; }));

        attic.ClearLog();
        last_write_time(path, time - 2h);  // as when it is copied back from a backup
        EXPECT_TRUE(Waiting().empty());
        UploadAll();
        EXPECT_EQ(Sent(), QStringList()) << "it is there";
    }
}

TEST_F(CameraUploadTest, SendsNothingAgainAfterAnUpdate) {
    const auto run = [](const QString& statement) {
        Await(LocalDatabase::Current()->RunAsync(
            [=](Platform::SqliteDatabase& database) { database.Run(statement.toUtf8().constData()); }));
    };
    for (const char* table : {"CameraUploads", "CameraUploadsSent", "CameraUploadFingerprints", "CameraUploadParts"})
        run(QStringLiteral("DROP TABLE IF EXISTS %1").arg(table));
    // As released versions have created and filled the tables.
    run("CREATE TABLE CameraUploads (File BIGINT, Created BIGINT, PRIMARY KEY (File, Created)) WITHOUT ROWID");
    run("CREATE TABLE CameraUploadsSent (File BIGINT, Created BIGINT, LastChange BIGINT, Size BIGINT, IsWhole INTEGER, "
        "Section TEXT, Place TEXT, Album TEXT, Path TEXT, PRIMARY KEY (File, Created, Section, Album, Path)) "
        "WITHOUT ROWID");
    run("CREATE TABLE CameraUploadFingerprints (File BIGINT, Created BIGINT, LastChange BIGINT, Size BIGINT, "
        "Fingerprint TEXT, PRIMARY KEY (File, Created, LastChange, Size)) WITHOUT ROWID");
    for (const char* name : {"sun.jpg", "moon.jpg", "began.jpg"}) {
        camera.Add(name, name);
        QFile file(camera.Path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const auto onDisk = *FindOnDisk(QFile::encodeName(file.fileName()));
        const QString identity = QStringLiteral("%1, %2").arg(onDisk.number).arg(onDisk.created.count());
        const QString place = QStringLiteral("'attic/4', 'Holidays/%1', 'Holidays', '%1'").arg(name);
        if (name == std::string("began.jpg")) {
            run(QStringLiteral("INSERT INTO CameraUploadsSent VALUES (%1, 0, -1, 0, %2)").arg(identity, place));
            continue;
        }
        const QString content = QStringLiteral("%1, %2").arg(FileContent(file).lastChange.count()).arg(file.size());
        run(QStringLiteral("INSERT INTO CameraUploads VALUES (%1)").arg(identity));
        run(QStringLiteral("INSERT INTO CameraUploadsSent VALUES (%1, %2, 1, %3)").arg(identity, content, place));
        run(QStringLiteral("INSERT INTO CameraUploadFingerprints VALUES (%1, %2, '%3')")
                .arg(identity, content, FindFingerprint(file)));
    }
    const std::filesystem::path moon = camera.Path("moon.jpg").toStdString();
    last_write_time(moon, last_write_time(moon) - 1h);
    const auto waiting = Waiting();
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(waiting.front().relativePath, "began.jpg");
    camera.Add("sun.jpg", "another");
    EXPECT_EQ(Waiting().size(), 2u);
}

TEST_F(CameraUploadTest, ReadsAPhotoWithAnotherTimeOnlyOnce) {
    const std::filesystem::path path = camera.Path("sun.jpg").toStdString();
    camera.Add("sun.jpg", "the sun");
    EXPECT_EQ(Upload(), "");
    last_write_time(path, last_write_time(path) - 1h);
    const auto onDisk = *FindOnDisk(camera.Path("sun.jpg").toUtf8());
    for (const bool isRead : {true, false}) {
        FileContent content(camera.Path("sun.jpg").toUtf8());
        EXPECT_TRUE(IsUploaded(Await(GetUploadedFilesAsync()), camera.Path("sun.jpg").toUtf8(), onDisk, content));
        EXPECT_EQ(!content.fingerprint.isEmpty(), isRead);
        EXPECT_TRUE(Waiting().empty());
    }
}

TEST_F(CameraUploadTest, MixesNothingWithWhatNobodyRemembers) {
    camera.Add("sky.jpg", "clouds");
    EXPECT_EQ(Upload(), "");
    Await(LocalDatabase::Current()->RunAsync(
        [](Platform::SqliteDatabase& database) { database.Run("DELETE FROM CameraUploadsSent"); }));
    camera.Add("sky.jpg", "rain, rain");
    UploadAll();
    EXPECT_EQ(Photos(), (std::map<QByteArray, QByteArray>{{"Holidays/sky.jpg", "rain, rain"}}));
}

TEST_F(CameraUploadTest, SendsAMovedPhotoOnceToEachAlbum) {
    const auto choose = [this](const char* album) { preferences.CameraUploadAlbumName.Set(QString(album)); };
    const auto move = [this](const char* from, const char* to) {
        QDir().mkpath(QFileInfo(camera.Path(to)).path());
        ASSERT_TRUE(QFile::rename(camera.Path(from), camera.Path(to)));
    };
    const auto second = [this](const char* name) {
        return FindOnDisk(QFile::encodeName(camera.Path(name)))->created / 1s;
    };
    do {
        for (const char* name : {"trip/day/a.jpg", "../b.jpg"}) QFile::remove(camera.Path(name));
        camera.Add("trip/day/a.jpg", "a");
        camera.Add("../b.jpg", "b");
    } while (second("trip/day/a.jpg") != second("../b.jpg"));
    choose("");
    EXPECT_EQ(Upload(), "");
    move("trip/day/a.jpg", "day/a.jpg");
    choose("trip");
    UploadAll();
    EXPECT_EQ(Photos().size(), 1u) << "it had this place already";

    move("day/a.jpg", "../a.jpg");
    move("../b.jpg", "day/a.jpg");
    UploadAll();
    const auto photos = Photos();
    EXPECT_EQ(photos.size(), 2u);
    EXPECT_EQ(photos.at("trip/day/a.jpg"), "a");
    choose("");
    move("day/a.jpg", "trip/day/a.jpg");
    UploadAll();
    move("trip/day/a.jpg", "trip/day/c.jpg");
    UploadAll();
    EXPECT_EQ(Photos(), photos) << "each album remembers it";
}

TEST_F(CameraUploadTest, TakesNoFileForAnotherThatHadItsName) {
    for (const char* name : {"a.jpg", "b.jpg"}) camera.Add(name, name);
    const auto files = Waiting();
    ASSERT_TRUE(QFile::rename(camera.Path("a.jpg"), camera.Path("first.jpg")));
    ASSERT_TRUE(QFile::rename(camera.Path("b.jpg"), camera.Path("a.jpg")));
    Await(UploadAsync(files));
    EXPECT_EQ(Upload(), "");
    QStringList sent = Sent();
    sent.sort();
    EXPECT_EQ(sent, (QStringList{"a.jpg", "first.jpg"}));
}

// Some disks, such as NTFS, identify files only by their paths. This test covers them only with TMPDIR on such a disk.
TEST_F(CameraUploadTest, SendsAPhotoThatGetsTheNameOfAnUploadedOneOfItsMoment) {
    const auto time = std::filesystem::file_time_type::clock::now() - 24h;
    const auto add = [&](const char* name, const QByteArray& content) {
        camera.Add(name, content);
        std::filesystem::last_write_time(camera.Path(name).toStdString(), time);
    };
    add("a.jpg", "first");
    EXPECT_EQ(Upload(), "");
    for (const QByteArray content : {"the second", "third of them"}) {
        ASSERT_TRUE(QFile::remove(camera.Path("a.jpg")));
        add("b.jpg", content);
        ASSERT_TRUE(QFile::rename(camera.Path("b.jpg"), camera.Path("a.jpg")));
        EXPECT_EQ(Upload(), "");
        EXPECT_TRUE(Waiting().empty());
        EXPECT_EQ(attic.Uploads()->Files().back().content, content);
    }
    EXPECT_EQ(attic.Uploads()->Files().size(), 3u);

    const auto known = [&](const char* name, std::chrono::hours time) {
        FileContent content;
        content.size = 3;
        content.lastChange = time;
        QFile file(camera.Path(name));
        if (file.open(QIODevice::ReadOnly)) content.fingerprint = FindFingerprint(file);
        return content;
    };
    camera.Add("sun.jpg", "sun");
    camera.Add("sky.jpg", "sky");
    const StorageFileWithPath photo{.relativePath = "a.jpg", .onDisk = {1, 1h, true}, .content = known("sun.jpg", 1h)};
    Await(TakePathAsync(photo, {}, 0));
    Await(AddUploadedFileAsync(photo, {}));
    const auto uploaded = Await(GetUploadedFilesAsync());
    const auto isKnown = [&](const char* name, std::chrono::hours time, bool isPath) {
        FileContent content = known(name, time);
        return IsUploaded(uploaded, camera.Path(name).toUtf8(), {1, time, isPath}, content);
    };
    EXPECT_TRUE(isKnown("sun.jpg", 3h, true)) << "in another time zone";
    EXPECT_FALSE(isKnown("sky.jpg", 3h, true)) << "another photo that got its name";
    EXPECT_FALSE(isKnown("sun.jpg", 3h, false)) << "its disk has given the number to another file";
}

TEST_F(CameraUploadTest, GivesNoTwoFilesTheSameName) {
    const auto names = {"IMG_1",     "IMG_1.jpg",      "back\\slash.jpg",  "a\\b_c.jpg",      "a_b\\c.jpg",
                        "a_b_c.jpg", "a\\b/c.jpg",     "a_b/c.jpg",        "caf\u00e9/1.jpg", "caf\xe9/1.jpg",
                        "caf\xe9/1", "caf\xe9\\2.jpg", "caf\u00e9\\2.jpg", "_caf\xe9/1.jpg",  "_caf\u00e9/1.jpg"};
    for (const char* name : names) {
        const std::filesystem::path path = camera.Path("").toStdString() + name;
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path) << "GIF89a";
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 24h);
    }
    EXPECT_EQ(Upload(), "");
    std::set<QByteArray> sent;
    for (const auto& file : attic.Uploads()->Files())
        sent.insert(QByteArray(file.folder + "/" + file.name).replace("//", "/"));
    EXPECT_EQ(sent.size(), names.size());
    for (const char* name : {"/IMG_1.jpg", "/back_slash.jpg", "/a_b_c.jpg", "/a_b/c.jpg", "/caf\u00e9/1.jpg"})
        EXPECT_TRUE(sent.contains("Holidays" + QByteArray(name))) << name;
}

TEST_F(CameraUploadTest, LeavesAloneWhatOnlyTheServerStillHas) {
    const QByteArray kept = "GIF89a without a suffix", gone = "GIF89a";
    const auto isOfOneSecond = [](const auto& files) {
        return files.front().CreatedSecond() == files.back().CreatedSecond();
    };
    do {
        for (const char* name : {"IMG_1", "IMG_1.jpg"}) QFile::remove(camera.Path(name));
        camera.Add("IMG_1", gone);
        camera.Add("IMG_1.jpg", kept);
    } while (!isOfOneSecond(Waiting()));
    attic.Disturb("/library/metadata", [](HttpAnswer& answer) { answer.status = 500; });
    EXPECT_NE(Upload(), "") << "the server has none of them, and they may still get other names";
    attic.EndDisturbances();
    QFile::rename(camera.Path("IMG_1.jpg"), camera.Path("later"));
    QFile::rename(camera.Path("IMG_1"), camera.Path("IMG_1.jpg"));
    QFile::rename(camera.Path("later"), camera.Path("IMG_1"));
    EXPECT_EQ(Upload(), "");
    const auto sent = Photos();
    EXPECT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent.at("Holidays/IMG_1.jpg"), gone);

    QFile::remove(camera.Path("IMG_1.jpg"));
    QString now = "IMG_1";
    for (const char* name : {"IMG_1", "IMG_1.jpg", "sun.jpg"}) {
        QFile::rename(camera.Path(std::exchange(now, name)), camera.Path(name));
        UploadAll();
        EXPECT_EQ(Photos(), sent) << name;
    }
    const auto photo = [](int number, std::chrono::hours created) {
        return StorageFileWithPath{.relativePath = "sun.jpg", .onDisk = {.number = number, .created = created}};
    };
    Await(TakePathAsync(photo(1, 1h), {"attic/4", "trip"}, 0));
    EXPECT_TRUE(Await(FindPathAsync(photo(2, 1h), {"attic/4", "trip"})).endsWith("_sun.jpg"));
    EXPECT_EQ(Await(FindPathAsync(photo(2, 2h), {"attic/4", "trip"})), "sun.jpg") << "the server can tell them apart";
    EXPECT_EQ(Await(FindPathAsync(photo(2, 1h), {"cellar/4", "trip"})), "sun.jpg");
    auto inFolder = photo(2, 1h);
    inFolder.relativePath = "trip/sun.jpg";
    EXPECT_TRUE(Await(FindPathAsync(inFolder, {"attic/4", ""})).endsWith("_sun.jpg")) << "in the same place";
}

TEST_F(CameraUploadTest, SendsFilesWithNamesOfOlderDevices) {
    const std::string folder = camera.Path("\u00c9t\u00e9").toStdString();
    ASSERT_TRUE(std::filesystem::create_directory(folder));
    for (const char* name : {"p\xe8re.jpg", "p\xe9re.jpg"}) {
        std::ofstream(folder + '/' + name) << name;
        std::filesystem::last_write_time(folder + '/' + name, std::filesystem::file_time_type::clock::now() - 24h);
    }
    EXPECT_EQ(Upload(), "");
    std::map<QByteArray, QByteArray> sent;
    for (const auto& file : attic.Uploads()->Files()) sent[file.folder + '/' + file.name] = file.content;
    EXPECT_EQ(sent, (std::map<QByteArray, QByteArray>{{"Holidays/\u00c9t\u00e9/p\u00e8re.jpg", "p\xe8re.jpg"},
                                                      {"Holidays/\u00c9t\u00e9/p\u00e9re.jpg", "p\xe9re.jpg"}}));
    EXPECT_TRUE(Waiting().empty());
}

TEST_F(CameraUploadTest, PassesOverAFileThatCannotBeReadToItsEnd) {
    const QByteArray shorter = "/sys/devices/system/cpu/online";  // than the size that it reports
    const auto onDisk = FindOnDisk(shorter);
    if (!onDisk) GTEST_SKIP() << "this machine has none";
    camera.Add("sun.jpg", "sun");
    auto files = Waiting();
    files.insert(files.begin(), {.diskPath = shorter,
                                 .path = shorter,
                                 .relativePath = "online.jpg",
                                 .fileType = MetadataType::Photo,
                                 .onDisk = *onDisk});
    Await(UploadAsync(files));
    EXPECT_EQ(Sent(), QStringList("sun.jpg"));
}

TEST_F(CameraUploadTest, StopsAtAServerThatTakesNothing) {
    camera.Add("sun.jpg", "sun");
    for (const int status : {400, 409, 500}) {
        attic.Disturb(uploads, [=](HttpAnswer& answer) { answer = {.status = status}; });
        EXPECT_EQ(Upload(), "Failed to upload item") << status;
        attic.EndDisturbances();
    }
    // Status 308 says that the file is not there yet. Other redirects are no answer to an upload, and are not followed.
    attic.Disturb(uploads, [](HttpAnswer& answer) { answer = HttpAnswer::Redirect("/elsewhere", 307); });
    EXPECT_NE(Upload(), "");
    EXPECT_TRUE(attic.Log("/elsewhere").empty()) << "photos go to nobody else";
    attic.EndDisturbances();
    EXPECT_EQ(preferences.CameraUploadLastDate(), -1);
    // A range beyond the end of the file cannot be what the server has of it.
    attic.Disturb(uploads, [](HttpAnswer& answer) {
        if (answer.status == 308) answer.headers = {{"Range", "0-9223372036854775807"}};
    });
    EXPECT_EQ(Upload(), "");
    EXPECT_EQ(Sent().back(), "sun.jpg");
}

TEST_F(CameraUploadTest, SendsTheOthersWhenTheServerRefusesOne) {
    const auto add = [this](std::initializer_list<const char*> names) {
        for (const char* name : names) camera.Add(name, name);
    };
    add({"a.jpg", "b.jpg", "c.jpg", "d.jpg"});
    attic.On(uploads, [&](const HttpRequest& request) -> HttpAnswer {
        if (request.target.contains("b.jpg")) return {.status = 409};
        return attic.Uploads()->Take(request, [](const auto&) {});
    });
    EXPECT_EQ(Upload(), "Failed to upload item");
    EXPECT_EQ(Photos().size(), 3u);
    EXPECT_EQ(Waiting().size(), 1u);
}

TEST_F(CameraUploadTest, IsHeldUpForGoodByNoNumberOfRefusals) {
    for (const int status : {409, 500}) {  // a single photo, or the server itself
        const QString kind = QString::number(status);
        attic.On(uploads, [&](const HttpRequest& request) -> HttpAnswer {
            if (request.target.contains("burst")) return {.status = status};
            return attic.Uploads()->Take(request, [](const auto&) {});
        });
        const std::size_t count = status == 409 ? 45 : 3;
        for (std::size_t i = 0; i < count; ++i)
            camera.Add(QStringLiteral("%1-burst%2.jpg").arg(kind).arg(i), "refused");
        QThread::msleep(20);  // timestamps of files are coarse
        camera.Add(kind + "-later.jpg", "later");
        const auto isThere = [&] { return Photos().contains("Holidays/" + kind.toLatin1() + "-later.jpg"); };
        attic.ClearLog();
        for (int uploads = 0; uploads < 4 && !isThere(); ++uploads) EXPECT_EQ(Upload(), "Failed to upload item");
        EXPECT_TRUE(isThere());
        EXPECT_LE(attic.Log(uploads).size(), 70u) << "a server that takes nothing is not asked for each photo";
        for (const auto& photo : Waiting()) QFile::remove(photo.path);
    }
}

TEST_F(CameraUploadTest, GoesOnSoonWhenARouterHasForgottenTheConnection) {
    Async::ManualClock clock;
    camera.Add("a.jpg", "a");
    for (const int lost : {1, 2}) {  // the question, or the photo
        std::atomic count = 0;
        attic.Disturb(uploads, [&](HttpAnswer& answer) {
            if (++count == lost) answer.late = HttpAnswer::untilReleased;
        });
        const auto upload = UploadAsync(Waiting());
        ASSERT_TRUE(Eventually([&] { return count == lost; }));
        ASSERT_TRUE(Eventually([&] {
            clock.Advance(10s);
            return upload.IsDone();
        }));
        EXPECT_THROW(Await(upload), TavuException);
        attic.EndDisturbances();
    }
    EXPECT_EQ(Upload(), "");
    EXPECT_TRUE(Waiting().empty());
}

TEST_F(CameraUploadTest, ForgetsNoneThatCameByADetour) {
    camera.Add("../late.jpg", "late");
    camera.Add("a.jpg", "a");
    camera.Add("b.jpg", "b");
    QObject::connect(manager.get(), &CameraUploadManager::mediaUploadFinished, manager.get(),
                     [this] { attic.Disturb(uploads, [](HttpAnswer& answer) { answer = {.status = 500}; }); });
    EXPECT_EQ(Upload(), "Failed to upload item");
    attic.EndDisturbances();
    manager->disconnect();
    // late.jpg is older than the uploaded photo, but reaches the folder later. A renamed photo is no new one.
    ASSERT_TRUE(QFile::rename(camera.Path("../late.jpg"), camera.Path("late.jpg")));
    ASSERT_TRUE(QFile::rename(camera.Path("a.jpg"), camera.Path("first.jpg")));
    EXPECT_EQ(Upload(), "");
    EXPECT_EQ(Sent().size(), 3);
    EXPECT_TRUE(Sent().contains("late.jpg"));
    EXPECT_TRUE(Waiting().empty());
}

TEST_F(CameraUploadTest, SendsAgainWhatIsEditedOnTheWay) {
    const std::filesystem::path path = camera.Path("boat.mp4").toStdString(), other = path.string() + "2.mp4";
    const auto edit = [&](std::initializer_list<const char*> contents) {
        const auto time = last_write_time(path);
        for (const char* content : contents) camera.Add("boat.mp4", content);
        last_write_time(path, time);  // as some editors do
    };
    const struct {
        const char* name;
        std::function<void()> change;
        int timesSent;
        QByteArray there;
    } changes[] = {{"edited", [&] { edit({"the pier"}); }, 2, "the pier"},
                   {"edited and undone", [&] { edit({"the pier", "the boat"}); }, 2, "the boat"},
                   {"renamed", [&] { rename(path, other); }, 1, "the boat"},
                   {"other rights", [&] { permissions(path, std::filesystem::perms::owner_read); }, 1, "the boat"}};
    for (const auto& [name, change, timesSent, there] : changes) {
        SCOPED_TRACE(name);
        for (const auto& old : {path, other}) std::filesystem::remove(old);
        camera.Add("boat.mp4", "the boat");
        attic.ClearLog();
        std::atomic count = 0;
        attic.Disturb(uploads, [&](HttpAnswer&) {
            if (++count == 2) change();  // the server has the file, but has not answered yet
        });
        EXPECT_EQ(Upload(), "");
        attic.EndDisturbances();
        EXPECT_EQ(Sent().size(), timesSent);
        EXPECT_EQ(attic.Uploads()->Files().back().content, there);
        UploadAll();
        EXPECT_EQ(Sent().size(), timesSent) << "it is there";
    }
}

TEST_F(CameraUploadTest, SendsNothingTwiceWhenTwoUpload) {
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"}) camera.Add(name, name);
    const auto files = Waiting();
    const auto other = Async::Make<CameraUploadManager>(preferences);
    const auto first = UploadAsync(files);
    EXPECT_FALSE(CameraUploadManager::CurrentUploadTask().IsDone());
    const auto second = other->UploadMediaListAsync(Await(FindCameraUploadTargetAsync({})), files, {});
    Await(first);
    Await(second);
    EXPECT_EQ(Sent().size(), 3);
    EXPECT_TRUE(CameraUploadManager::CurrentUploadTask().IsDone());
}

TEST_F(CameraUploadTest, EndsWhenTheUserWantsSomethingElse) {
    camera.Add("a.jpg", "a");
    camera.Add("b.jpg", "b");
    const auto files = Waiting();
    const std::function<void()> changes[] = {[&] { preferences.CameraUploadAlbumName.Set("Elsewhere"); },
                                             [&] { preferences.CameraUploadIsEnabled.Set(false); }};
    for (const auto& change : changes) {
        attic.ClearLog();
        const auto connection = QObject::connect(manager.get(), &CameraUploadManager::mediaUploadStarting,
                                                 manager.get(), [&] { change(); });
        EXPECT_THROW(Await(UploadAsync(files)), Async::OperationCanceled);
        EXPECT_EQ(Sent(), QStringList());
        QObject::disconnect(connection);
    }

    attic.Disturb("GET /library/sections/all", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    attic.ClearLog();
    const auto target = FindCameraUploadTargetAsync({});
    ASSERT_TRUE(Eventually([&] { return !attic.Log().empty(); }));
    preferences.CameraUploadSectionTitle.Set("From my camera");
    attic.Release();
    EXPECT_THROW(Await(target), Async::OperationCanceled);
}

TEST_F(CameraUploadTest, ForgetsAllWhenTheUserBeginsAnewMeanwhile) {
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"}) camera.Add(name, name);
    std::atomic count = 0;
    attic.Disturb(uploads, [&](HttpAnswer& answer) {
        if (++count == 4) answer.late = HttpAnswer::untilReleased;  // the second photo
    });
    const auto upload = UploadAsync(Waiting());
    ASSERT_TRUE(Eventually([&] { return count == 4; }));

    std::binary_semaphore isDiskReady(0);
    const auto slow = LocalDatabase::Current()->RunAsync([&](Platform::SqliteDatabase&) { isDiskReady.acquire(); });
    const auto reset = ForgetUploadedFilesAsync();
    attic.Release();
    Await(Async::Delay(100ms, {}));  // long enough to record the upload
    isDiskReady.release();
    EXPECT_THROW(Await(upload), Async::OperationCanceled);
    EXPECT_EQ(preferences.CameraUploadLastDate(), -1);
    EXPECT_EQ(Waiting().size(), 3u);
}

TEST_F(CameraUploadTest, FindsTheLibraryThatWasChosen) {
    const auto target = [] { return Await(FindCameraUploadTargetAsync({})); };
    EXPECT_EQ(target().section.sectionId, "4");
    preferences.CameraUploadSectionTitle.Set("From my camera");
    preferences.CameraUploadSectionId.Set("");  // the server does not have it yet
    const auto made = target().section;
    EXPECT_EQ(attic.Log("POST /library/sections").size(), 1u);
    EXPECT_EQ(preferences.CameraUploadSectionId(), made.sectionId);
    EXPECT_FALSE(made.locationId.isEmpty());
    EXPECT_EQ(target().section.sectionId, made.sectionId);
    EXPECT_EQ(attic.Log("POST /library/sections").size(), 1u);

    // Another library of the same name is listed before it.
    const auto twins = [&](const HttpRequest&) {
        return HttpAnswer::Xml(
            "<MediaContainer><Directory key='1' title='From my camera'><Location id='11'/></Directory>"
            "<Directory key='" +
            made.sectionId.toLatin1() + "' title='From my camera'><Location id='12'/></Directory></MediaContainer>");
    };
    attic.On("GET /library/sections/all", twins);
    EXPECT_EQ(target().section.sectionId, made.sectionId);

    preferences.CameraUploadSectionTitle.Set(QString(""));
    EXPECT_THROW(target(), TavuException) << "no library without a name";
}

TEST_F(CameraUploadTest, UploadsEverythingAgainWhenTheServerHasLostTheLibrary) {
    camera.Add("a.jpg", "a");
    camera.Add("b.jpg", "b");
    EXPECT_EQ(Upload(), "");
    const QString location = preferences.CameraUploadLocationId();
    ASSERT_FALSE(location.isEmpty());
    const struct {
        const char* name;
        QString title, section, location;
        std::size_t waiting;
    } cases[] = {{"it is there", "Photos", "4", location, 0},
                 {"it has another folder now", "Photos", "4", "99", 2},
                 {"another device has made it anew", "Photos", "77", "99", 2},
                 {"it had this name before", "Family album", "4", location, 0},
                 {"nobody has made it anew", "Family album", "78", "99", 2}};
    for (const auto& lost : cases) {
        SCOPED_TRACE(lost.name);
        preferences.CameraUploadSectionTitle.Set(lost.title);
        preferences.CameraUploadSectionId.Set(lost.section);
        preferences.CameraUploadLocationId.Set(lost.location);
        Await(FindCameraUploadTargetAsync({}));
        EXPECT_EQ(Waiting().size(), lost.waiting);
        EXPECT_EQ(Upload(), "");
        EXPECT_EQ(Waiting().size(), 0u);
    }

    // A library that is chosen instead of another only gets what is new.
    preferences.CameraUploadSectionTitle.Set("From my camera");
    preferences.CameraUploadSectionId.Set("");
    Await(FindCameraUploadTargetAsync({}));
    EXPECT_EQ(Waiting().size(), 0u);
}

TEST_F(CameraUploadTest, MakesNoSecondLibraryWhileTheServerDoesNotListAll) {
    camera.Add("a.jpg", "a");
    EXPECT_EQ(Upload(), "");
    for (const char* list : {"<MediaContainer size='0'/>", "<MediaContainer size='1'><Directory/></MediaContainer>",
                             "<MediaContainer size='2'><Directory key='1' title='Films'/></MediaContainer>",
                             "<MediaContainer size='1'><Directory key='4' title='Photos'/></MediaContainer>"}) {
        SCOPED_TRACE(list);
        attic.Disturb("/library/sections/all", [=](HttpAnswer& answer) { answer = HttpAnswer::Xml(list); });
        EXPECT_EQ(Upload(), "The server is unavailable");
        EXPECT_TRUE(Waiting().empty());
    }
    EXPECT_TRUE(attic.Log("POST /library/sections").empty());
}

TEST_F(CameraUploadTest, SendsNothingToAFriendsServer) {
    const auto server = process->serverManager->FindServer(attic.Identifier());
    for (const auto& connection : server->Connections()) {
        connection->origin = ConnectionOrigin::MyTavu;
        connection->ownership = ConnectionOwnership::Shared;
    }
    EXPECT_NE(Upload(), "") << "it has the identifier of the one that was chosen";
    EXPECT_TRUE(attic.Log("POST /**").empty());
}

TEST_F(CameraUploadTest, UploadsInTheNameOfItsOwner) {
    const auto find = [this](const StandIn::MediaServer& found, const QString& token) {
        const auto server = std::make_shared<TavuServer>(found.Identifier());
        const auto connection = std::make_shared<TavuConnection>(found.Url());
        connection->accessToken = token;
        connection->SetConnectionState(ConnectionState::Available);
        server->AddOrReplaceConnection(connection);
        process->serverManager->AddServer(server);
    };
    find(attic, "janes");
    Await(KeepOwnersTokenAsync());
    SignIn("mia", "rabbit");
    find(attic, "mias");
    EXPECT_FALSE(IsOwnedBy(process->serverManager->MyTavuAccount()));
    EXPECT_EQ(GetOwnerTitle(), "Jane");
    attic.ClearLog();
    camera.Add("a.jpg", "a");
    EXPECT_EQ(Upload(), "");
    EXPECT_EQ(Sent(), QStringList("a.jpg"));
    EXPECT_EQ(attic.Tokens(), std::set<QByteArray>{"janes"});

    // An unclaimed server knows no users, so it gets no token of theirs.
    StandIn::MediaServer cellar({.address = "127.0.0.4"}, {.name = "Cellar"});
    SignIn("jane", "harbour");
    find(cellar, {});
    preferences.CameraUploadServerUuid.Set(QString::fromLatin1(cellar.Identifier()));
    Await(KeepOwnersTokenAsync());
    SignIn("mia", "rabbit");
    find(cellar, {});
    EXPECT_THROW(Await(FindCameraUploadTargetAsync({})), TavuException);
    EXPECT_EQ(cellar.Tokens(), std::set<QByteArray>());
    preferences.CameraUploadServerUuid.Set(QString::fromLatin1(attic.Identifier()));

    // Jane has signed out.
    Await(preferences.CameraUploadEncryptedAccessToken.SetAsync({}));
    EXPECT_THROW(Await(FindCameraUploadTargetAsync({})), TavuException);
    EXPECT_EQ(attic.Tokens(), std::set<QByteArray>{"janes"});
}
