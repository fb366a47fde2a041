#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/ConnectionRules.h>
#include <StandIn/MediaServer.h>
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

TEST(CameraUploadBackgroundTaskTest, UploadsUnlessTheBatteryIsLow) {
    const PrivateBus bus;
    FakePower power(bus.Address());
    power.Change({{"IsPresent", true}, {"State", 2u}, {"Percentage", 12.0}});
    const CameraFolder camera;
    camera.Add("harbour.jpg", "harbour");
    const StandIn::MediaServer attic;
    const QString uuid = QString::fromLatin1(attic.Identifier());
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        const auto server = std::make_shared<TavuServer>(uuid);
        const auto connection = std::make_shared<TavuConnection>(attic.Url());
        connection->SetConnectionState(ConnectionState::Available);
        window.serverManager->MergeConnection(server, connection);
        window.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
        window.preferences->CameraUploadIsEnabled.Set(true);
        window.preferences->CameraUploadServerUuid.Set(uuid);
        window.preferences->CameraUploadSectionTitle.Set("Photos");
        EXPECT_TRUE(window.End().empty());
    }
    const auto run = [] {
        Process process(ProcessRole::Background, LogIdentifier::CameraUploadBackgroundTask);
        Await(Async::Make<CameraUploadBackgroundTask>()->RunAsync(&process, {}));
        EXPECT_TRUE(process.End().empty());
    };
    run();
    EXPECT_TRUE(attic.Log().empty());
    power.Change({{"State", 1u}});
    run();
    ASSERT_EQ(attic.Uploads()->Files().size(), 1u);
    EXPECT_EQ(attic.Uploads()->Files().front().content, "harbour");
}

TEST(CameraUploadBackgroundTaskTest, EndsWhenThereIsNothingToDo) {
    QProcess program;
    program.start(BuiltFile("src/App/tavu-camera-upload"), QStringList());
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0);
}
