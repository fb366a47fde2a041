#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/ConnectionRules.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/AccountService.h>
#include <StandIn/Uploads.h>
#include <Support/Await.h>
#include <Support/CameraFolder.h>
#include <Support/FakePower.h>
#include <Support/Places.h>
#include <Support/PrivateBus.h>
#include <Tasks/CameraUpload/CameraUploadBackgroundTask.h>

#include <QProcess>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// The user has chosen where to upload photos, and then closed the window.
struct CameraUploadBackgroundTaskTest : testing::Test {
    CameraUploadBackgroundTaskTest() {
        QFile settings(Platform::ConfigFolder() + "/installation.conf");
        EXPECT_TRUE(settings.open(QIODevice::WriteOnly));
        settings.write("[Account]\nServices=" + account.Url().toEncoded() + '\n');
        settings.close();
        camera.Add("harbour.jpg", "harbour");
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;

        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        window.serverManager->SetMyTavuAccount({.accessToken = "jane-1", .id = 1001});
        const QString uuid = QString::fromLatin1(attic.Identifier());
        const auto connection = std::make_shared<TavuConnection>(attic.Url());
        connection->SetConnectionState(ConnectionState::Available);
        window.serverManager->MergeConnection(std::make_shared<TavuServer>(uuid), connection);
        window.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
        window.preferences->CameraUploadIsEnabled.Set(true);
        window.preferences->CameraUploadServerUuid.Set(uuid);
        window.preferences->CameraUploadSectionTitle.Set("Photos");
        EXPECT_TRUE(window.End().empty());
    }

    static void Run() {
        Process process(ProcessRole::Background, LogIdentifier::CameraUploadBackgroundTask);
        Await(Async::Make<CameraUploadBackgroundTask>()->RunAsync(&process, {}));
        EXPECT_TRUE(process.End().empty());
    }

    const PrivateBus bus;
    FakePower power{bus.Address()};
    const CameraFolder camera;
    StandIn::AccountService account;
    StandIn::MediaServer attic;
};

}  // namespace

TEST_F(CameraUploadBackgroundTaskTest, UploadsUnlessTheBatteryIsLow) {
    power.Change({{"IsPresent", true}, {"State", 2u}, {"Percentage", 12.0}});
    Run();
    EXPECT_TRUE(attic.Log().empty());
    power.Change({{"State", 1u}});
    Run();
    ASSERT_EQ(attic.Uploads()->Files().size(), 1u);
    EXPECT_EQ(attic.Uploads()->Files().front().content, "harbour");
}

TEST_F(CameraUploadBackgroundTaskTest, UploadsEverythingAgainWhenTheServerHasLostTheLibrary) {
    const auto countUploads = [](const StandIn::MediaServer& server) { return server.Uploads()->Files().size(); };
    const auto loseLibrary = [](const char* title) {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        window.preferences->CameraUploadSectionTitle.Set(title);  // which the server does not have
        window.preferences->CameraUploadSectionId.Set(QString("77"));
        window.preferences->CameraUploadLibraryChecked.Reset();  // a day later
        EXPECT_TRUE(window.End().empty());
    };
    Run();
    Run();
    ASSERT_EQ(countUploads(attic), 1u);
    loseLibrary("Family album");
    Run();
    EXPECT_EQ(countUploads(attic), 2u) << "nobody has taken a photo since";
    loseLibrary("Holidays");
    camera.Add("beach.jpg", "beach");
    Run();
    EXPECT_EQ(countUploads(attic), 4u) << "one old photo and one new one";

    loseLibrary("From my camera");
    QDir(camera.Path("")).removeRecursively();
    attic.ClearLog();
    Run();
    EXPECT_TRUE(attic.Log("POST /library/sections").empty()) << "no library for nothing";
}

TEST_F(CameraUploadBackgroundTaskTest, FindsItsServerWhereThatHasMoved) {
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const StandIn::MediaServer moved;
    account.List(moved);
    Run();
    EXPECT_EQ(moved.Uploads()->Files().size(), 1u);
}

TEST_F(CameraUploadBackgroundTaskTest, EndsWhenTheOwnerSignsOut) {
    Process process(ProcessRole::Background, LogIdentifier::CameraUploadBackgroundTask);
    auto& ownersToken = process.preferences->CameraUploadEncryptedAccessToken;
    Await(ownersToken.SetAsync(QString::fromLatin1(attic.Identifier()) + "\tjanes"));
    attic.Disturb("POST /library/metadata", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto run = Async::Make<CameraUploadBackgroundTask>()->RunAsync(&process, {});
    EXPECT_TRUE(Eventually([&] { return !attic.Log("POST /library/metadata").empty(); }));
    Await(ownersToken.SetAsync({}));  // as the window does
    attic.Release();
    Await(run);
    EXPECT_EQ(attic.Log("POST /library/metadata").size(), 1u) << "it has only asked whether the photo is there";
    EXPECT_TRUE(process.End().empty());
}

TEST(CameraUploadProgram, DoesNothingForWhoeverAsksWhatItDoes) {
    for (const auto& [argument, status] : {std::pair("--help", EXIT_SUCCESS), {"now", EXIT_FAILURE}}) {
        QProcess program;
        program.start(BuiltFile("src/App/tavu-camera-upload"), {argument});
        EXPECT_TRUE(program.waitForFinished());
        EXPECT_EQ(program.exitCode(), status) << argument;
        EXPECT_TRUE((program.readAllStandardOutput() + program.readAllStandardError()).contains("tavu-camera-upload"));
    }
    EXPECT_FALSE(QFile::exists(Platform::StateFolder() + "/Logs/CameraUploadBackgroundTask.log"));
}

TEST(CameraUploadProgram, EndsWhenThereIsNothingToDo) {
    QProcess program;
    program.start(BuiltFile("src/App/tavu-camera-upload"), QStringList());
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0);
}
