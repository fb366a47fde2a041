#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/CameraUpload/CameraUploadPreferencesDataSource.h>
#include <App/Views/CameraUpload/CameraUploadStatusDataSource.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Views/Status/StatusPage.h>
#include <App/WindowTest.h>
#include <Foundation/CameraUpload/CameraUploadManager.h>
#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Account/MyTavuSession.h>
#include <StandIn/AccountService.h>
#include <StandIn/Uploads.h>
#include <Support/CameraFolder.h>
#include <Support/FakeNetwork.h>
#include <Support/Places.h>

#include <filesystem>

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

namespace {

/// Makes file permissions apply to this thread and those that it starts, also when root runs the tests.
void ObeyPermissions() {
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct capabilities[_LINUX_CAPABILITY_U32S_3];
    ASSERT_EQ(::syscall(SYS_capget, &header, capabilities), 0);
    capabilities[0].effective &= ~(1U << CAP_DAC_OVERRIDE | 1U << CAP_DAC_READ_SEARCH);
    ASSERT_EQ(::syscall(SYS_capset, &header, capabilities), 0);
}

}  // namespace

/// Jane checks whether her photos are uploaded.
class CameraUploadStatus : public WindowTest {
protected:
    void SetUp() override {
        ObeyPermissions();
        account.List(attic);
        UseAccountService(account);
        Start();
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
        auto& preferences = *program->process.preferences;
        preferences.CameraUploadServerUuid.Set(QString::fromLatin1(attic.Identifier()));
        preferences.CameraUploadSectionTitle.Set("Photos");
        preferences.CameraUploadIsEnabled.Set(true);
        for (const char* name : {"aurora", "birches", "dusk", "hills", "lake", "moon", "pier", "sand", "snow"}) {
            QFile photo(SourceFile("tests/StandIn/library/photos/%1.jpg").arg(name));
            ASSERT_TRUE(photo.open(QIODevice::ReadOnly));
            camera.Add(QStringLiteral("%1.jpg").arg(name), photo.readAll());
        }
    }

    CameraUploadStatusDataSource& Open() {
        const auto& home = dynamic_cast<PageBase&>(*PageNavigation::Current());
        Await(NavigationHelper::NavigateSafelyAsync<StatusPage>(home, StatusPivot::CameraUpload));
        auto& page = dynamic_cast<StatusPage&>(*PageNavigation::Current());
        EXPECT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
        return dynamic_cast<CameraUploadStatusDataSource&>(*page.DataSource().Selected());
    }

    StandIn::AccountService account;
    StandIn::MediaServer attic;
    const CameraFolder camera;
};

TEST_F(CameraUploadStatus, ShowsWhatComesWhileItIsOpen) {
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    camera.Add("new/dawn.jpg", "a photo");
    program->clock.Advance(3s);
    EXPECT_TRUE(Shows("Waiting to upload: 10"));
}

TEST_F(CameraUploadStatus, ShowsPhotosOfOlderDevices) {
    std::filesystem::rename(camera.Path("aurora.jpg").toStdString(), camera.Path("").toStdString() + "p\xe8re.jpg");
    Open();
    EXPECT_TRUE(Eventually([&] {
        auto pictures = FindItems<BetterImage>(*Window().contentItem());
        std::erase_if(pictures, [](const BetterImage* picture) { return picture->Source().isEmpty(); });
        return pictures.size() >= 9 && std::ranges::all_of(pictures, &BetterImage::IsOpened);
    }));
}

TEST_F(CameraUploadStatus, ShowsThePictureThatHasTheNameNow) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    const auto last = [&] { return pane.MediaItemSubsetForUi()[7]; };
    ASSERT_EQ(last()->property("name"), "snow");
    QVariant before = last()->property("picture");
    camera.Add("snow.jpg", "another photo");
    Await(pane.RefreshStateAsync({}));
    EXPECT_EQ(last()->property("name"), "snow");
    EXPECT_NE(last()->property("picture"), before);

    before = last()->property("picture");
    ASSERT_TRUE(QFile::remove(camera.Path("snow.jpg")));
    camera.Add("snow.jpg", "a third one");
    program->clock.Advance(3s);
    EXPECT_TRUE(Eventually([&] { return last()->property("picture") != before; }));
    EXPECT_EQ(last()->property("name"), "snow");
}

TEST_F(CameraUploadStatus, OffersNoUploadWhenNobodyIsSignedIn) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    const auto upload = pane.Commands().front();
    EXPECT_TRUE(upload->IsEnabled());
    Manager().Session().SignOutMyTavu();
    EXPECT_TRUE(Eventually([&] { return !upload->IsEnabled(); }));
}

TEST_F(CameraUploadStatus, SaysWhoHasToSignIn) {
    AssignOwner({.accessToken = "tom-1", .id = 1002, .title = "Tom"});
    Await(Preferences::Current()->CameraUploadEncryptedAccessToken.SetAsync({}));  // Tom has signed out
    Open();
    EXPECT_TRUE(Shows("Camera upload is off"));
    EXPECT_TRUE(
        Shows("Tom needs to sign in to upload photos from this device. You can also set up camera upload for "
              "yourself."));
    Press("Set up");
    auto* settings = dynamic_cast<CameraUploadPreferencesDataSource*>(PreferencesPageDataSource::Shown()->Selected());
    ASSERT_TRUE(Eventually([&] { return !settings->IsProgressVisible(); }));
    settings->SetEnabled(true);
    EXPECT_TRUE(Shows("Waiting to upload: 9"));
}

TEST_F(CameraUploadStatus, ShowsAndUploadsThePhotosOnlyForTheirOwner) {
    AssignOwner(Manager().MyTavuAccount());
    const QString kept = QString::fromLatin1(attic.Identifier()) + "\tjanes";  // so that uploads go on in her name
    Await(Preferences::Current()->CameraUploadEncryptedAccessToken.SetAsync(kept));
    Await(Manager().Session().SwitchHomeUserAsync(1003, {}, 5s));
    auto& pane = Open();
    EXPECT_TRUE(Shows("This device uploads photos for Jane. Only this user can change these settings."));
    EXPECT_TRUE(pane.IsUpToDate()) << "the waiting photos are not Mia's";
    EXPECT_FALSE(IsShown("Upload now"));
    EXPECT_FALSE(IsShown("Set up"));
    pane.UploadPictures();
    EXPECT_FALSE(pane.IsUploading());
}

TEST_F(CameraUploadStatus, ShowsWhatCameWhileTheMachineSlept) {
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    auto& core = program->application->Core();
    Await(core.SuspendAsync(SuspensionReason::MachineSleeps));
    camera.Add("dawn.jpg", "a photo");
    core.Resume();
    EXPECT_TRUE(Shows("Waiting to upload: 10"));
}

TEST_F(CameraUploadStatus, NamesWhatCouldNotBeRead) {
    QFile locked(camera.Path("aurora.jpg"));
    locked.setPermissions({});
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    Press("Upload now");
    EXPECT_TRUE(Shows("Couldn’t read, or still being written: aurora.jpg"));
    EXPECT_TRUE(Shows("Waiting to upload: 1"));
    EXPECT_EQ(attic.Uploads()->Files().size(), 8u) << "the other photos are uploaded all the same";
    TakeFinishedPicture("camera-upload-locked");

    locked.setPermissions(QFile::ReadOwner);
    Press("Upload now");
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_FALSE(IsShown("Couldn’t read, or still being written: aurora.jpg"));
    EXPECT_EQ(attic.Uploads()->Files().size(), 9u);
}

TEST_F(CameraUploadStatus, SaysThatTheDiskIsFull) {
    const auto limit = [](const char* pages) {
        Await(LocalDatabase::Current()->RunAsync([=](Platform::SqliteDatabase& database) { database.Run(pages); }));
    };
    limit("PRAGMA max_page_count = 1");
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    Press("Upload now");
    const QString full = "This device’s disk is full. Free up some space to continue uploading.";
    EXPECT_TRUE(Shows(full));
    EXPECT_TRUE(attic.Uploads()->Files().empty());
    limit("PRAGMA max_page_count = 1000");
    Press("Upload now");
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_FALSE(IsShown(full));
}

TEST_F(CameraUploadStatus, TakesNoPhotoForNewWhenItCannotCheckWhatWasSent) {
    const auto run = [](const char* statement) {
        Await(LocalDatabase::Current()->RunAsync([=](Platform::SqliteDatabase& database) { database.Run(statement); }));
    };
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    Press("Upload now");
    ASSERT_TRUE(Shows("All photos and videos are uploaded"));
    run("ALTER TABLE CameraUploadsSent RENAME COLUMN IsWhole TO Hidden");
    Await(pane.RefreshStateAsync({}));
    EXPECT_TRUE(Shows("Can’t check what has been uploaded"));
    EXPECT_FALSE(IsShown("Waiting to upload: 9"));
    run("ALTER TABLE CameraUploadsSent RENAME COLUMN Hidden TO IsWhole");
    Await(pane.RefreshStateAsync({}));
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
}

TEST_F(CameraUploadStatus, SendsPhotosThatHaveOtherNamesNow) {
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    for (const auto& [from, to] : {std::pair("dusk", "swap"), {"moon", "dusk"}, {"swap", "moon"}})
        ASSERT_TRUE(QFile::rename(camera.Path(from + QString(".jpg")), camera.Path(to + QString(".jpg"))));
    Press("Upload now");
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_EQ(attic.Uploads()->Files().size(), 9u);
}

TEST_F(CameraUploadStatus, ForgetsAProblemWhenAllIsUploaded) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    attic.Disturb("POST /library/metadata", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Upload now");
    ASSERT_TRUE(Eventually([&] { return !pane.IsUploading() && !pane.ErrorText().isEmpty(); }));
    attic.EndDisturbances();
    const auto background = Async::Make<CameraUploadManager>(*Preferences::Current());
    Await(background->UploadMediaListAsync(Await(FindCameraUploadTargetAsync({})),
                                           Await(LoadImagesAsync(Await(ScanCameraFolderAsync()), {})), {}));
    program->clock.Advance(1s);
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_EQ(pane.ErrorText(), "");
}

TEST_F(CameraUploadStatus, OffersWhatWasCopiedOverAnUploadedPhotoMeanwhile) {
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    Press("Upload now");
    ASSERT_TRUE(Shows("All photos and videos are uploaded"));
    camera.Add("snow.jpg", "another photo");
    emit qGuiApp->applicationStateChanged(Qt::ApplicationActive);  // the user comes back to the window
    EXPECT_TRUE(Shows("Waiting to upload: 1"));
}

TEST_F(CameraUploadStatus, SaysWhyTheServerTakesNoPhoto) {
    const struct {
        HttpAnswer answer;
        const char* text;
    } cases[] = {{{.status = 507}, "Attic’s disk is full. Free up some space there, then try again."},
                 {{.status = 500}, "Attic has a problem (error 500). Try again later."},
                 {{.status = 401}, "Attic refused access."},
                 {{.hangsUp = true}, "Attic isn’t responding. It may be asleep, or this device may be offline."}};
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    for (const auto& [answer, text] : cases) {
        attic.Disturb("POST /library/metadata", [&](HttpAnswer& given) { given = answer; });
        pane.UploadPictures();
        EXPECT_TRUE(Shows(text));
        ASSERT_TRUE(Eventually([&] { return !pane.IsUploading(); }));
        attic.EndDisturbances();
    }
}

TEST_F(CameraUploadStatus, ForgetsAProblemOfTheLastServer) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    for (const HttpAnswer& problem : {HttpAnswer{.status = 507}, HttpAnswer{.hangsUp = true}}) {
        attic.Disturb("POST /library/metadata", [&](HttpAnswer& answer) { answer = problem; });
        Press("Upload now");
        ASSERT_TRUE(Eventually([&] { return !pane.IsUploading() && !pane.ErrorText().isEmpty(); }));
        Preferences::Current()->CameraUploadSectionTitle.Set(QString("Album %1").arg(problem.status));
        EXPECT_EQ(pane.ErrorText(), "");
        attic.EndDisturbances();
    }
}

TEST_F(CameraUploadStatus, EndsWhenTheNetworkBeginsToCostMoney) {
    Hotspot network;
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    const QString photos = "POST /library/metadata";
    const auto sendUntil = [&](int last) {
        attic.Disturb(photos, [&, last, count = std::make_shared<std::atomic<int>>(0)](HttpAnswer& answer) {
            if (++*count == last) answer.late = HttpAnswer::untilReleased;
        });
    };
    const auto release = [&] {
        attic.EndDisturbances();
        attic.Release();
    };
    sendUntil(5);
    Press("Upload now");
    ASSERT_TRUE(Eventually([&] { return pane.TotalUploadProgress() > 0 && attic.Log(photos).size() == 5; }));
    network.SetMetered(true);
    EXPECT_TRUE(Shows("Device is Using Cellular Data"));
    EXPECT_TRUE(Eventually([&] { return !pane.IsUploading(); }));
    release();
    const auto sent = attic.Log(photos).size();

    // Nobody who agrees to mobile data is asked again.
    sendUntil(2);
    Press("Upload now");
    ASSERT_TRUE(Shows("Yes"));
    Press("Yes");
    ASSERT_TRUE(Eventually([&] { return attic.Log(photos).size() == sent + 2; }));
    network.SetMetered(false);
    network.SetMetered(true);
    EXPECT_TRUE(pane.IsUploading());
    release();
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_EQ(attic.Uploads()->Files().size(), 9u);
}

TEST_F(CameraUploadStatus, NamesAFolderThatCannotBeRead) {
    QFile folder(camera.Path(""));
    folder.setPermissions({});
    Open();
    EXPECT_TRUE(Shows("Couldn’t read Camera"));
    folder.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    program->clock.Advance(3s);
    EXPECT_TRUE(Shows("Waiting to upload: 9"));
}

TEST_F(CameraUploadStatus, CallsNothingUploadedWhileTheFolderIsAway) {
    Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    const QString folder = QDir::cleanPath(camera.Path("")), away = folder + " on another disk";
    ASSERT_TRUE(QDir().rename(folder, away));
    program->clock.Advance(3s);
    EXPECT_TRUE(Shows("Can’t find the “Camera” folder in Pictures"));
    ASSERT_TRUE(QDir().mkdir(folder));  // as a mount point without its disk
    program->clock.Advance(3s);
    EXPECT_TRUE(Shows("The “Camera” folder is empty"));
    ASSERT_TRUE(QDir().rmdir(folder) && QDir().rename(away, folder));
    program->clock.Advance(3s);
    EXPECT_TRUE(Shows("Waiting to upload: 9"));
}

TEST_F(CameraUploadStatus, KeepsTheKeyboardAtItsCommands) {
    Open();
    ASSERT_TRUE(Shows("Upload now"));
    const auto isAt = [this](const QString& command) {
        return Eventually([&] { return Window().activeFocusItem()->property("text") == command; });
    };
    attic.Disturb("POST /library/metadata", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Find("Upload now")->forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(&Window(), Qt::Key_Space);
    ASSERT_TRUE(isAt("Cancel upload"));
    QTest::keyClick(&Window(), Qt::Key_Space);
    ASSERT_TRUE(isAt("Upload now"));

    attic.EndDisturbances();
    attic.Release();
    QTest::keyClick(&Window(), Qt::Key_Space);
    ASSERT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_TRUE(isAt("Settings")) << "there is nothing to upload now";
}

TEST_F(CameraUploadStatus, GoesOnWhenTheWindowIsOpenedAgain) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    attic.Disturb("POST /library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    pane.UploadPictures();
    ASSERT_TRUE(Eventually([&] { return !attic.Log("POST /library/**").empty(); }));
    auto& lifetime = program->process.lifetime;
    lifetime.OnSuspending(ExtendedExecution::Granted);
    lifetime.OnResuming();
    attic.EndDisturbances();
    attic.Release();
    EXPECT_TRUE(Shows("All photos and videos are uploaded"));
}

TEST_F(CameraUploadStatus, FollowsTheUpload) {
    auto& pane = Open();
    ASSERT_TRUE(Shows("Waiting to upload: 9"));
    TakeFinishedPicture("camera-upload-waiting");
    EXPECT_EQ(pane.MediaItemSubsetForUi().Count(), 8);

    attic.Disturb("POST /library/metadata", [](HttpAnswer& answer) { answer = {.status = 403}; });
    Press("Upload now");
    ASSERT_TRUE(Eventually([&] { return !pane.IsUploading() && !pane.ErrorText().isEmpty(); }));
    EXPECT_TRUE(Shows(pane.ErrorText()));
    attic.EndDisturbances();
    attic.Disturb("GET /library/sections/all", [](HttpAnswer& answer) { answer = {.status = 403}; });
    Press("Upload now");
    EXPECT_TRUE(Shows("The server doesn’t allow you to upload photos."));
    attic.EndDisturbances();

    // The user cancels while a photo is being uploaded.
    std::atomic count = 0;
    attic.Disturb("POST /library/metadata", [&](HttpAnswer& answer) {
        if (++count == 8) answer.late = HttpAnswer::untilReleased;
    });
    Press("Upload now");
    ASSERT_TRUE(Shows("4 of 9 uploaded")) << "the first photo had arrived in spite of the error";
    for (const int width : {1440, 360}) {
        Window().resize(width, 900);
        TakeFinishedPicture(QStringLiteral("camera-upload-%1").arg(width));
    }
    Window().resize(1440, 900);
    Press("Cancel upload");
    ASSERT_TRUE(Eventually([&] { return !pane.IsUploading(); }));
    EXPECT_EQ(pane.ErrorText(), "");
    attic.Release();
    attic.EndDisturbances();
    Press("Upload now");
    ASSERT_TRUE(Shows("All photos and videos are uploaded"));
    EXPECT_EQ(attic.Uploads()->Files().size(), 9u);
}
