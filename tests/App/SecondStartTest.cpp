#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Platform/Storage/FileLock.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/Places.h>
#include <Support/PrivateBus.h>

#include <QDir>
#include <QProcess>

using namespace std::chrono_literals;

/// The real program, beside one that it cannot reach over the session bus.
TEST(SecondStart, LeavesTheFilesToTheProgramThatRuns) {
    const PrivateBus bus;
    {
        Tavu::EventManager events;
        const auto preferences = Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
        preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Verbose);
        Await(preferences->SavedAsync());
    }
    const auto log = [](const QString& name) {
        QFile file(Platform::StateFolder() + "/Logs/" + name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    std::optional<Platform::FileLock> running(std::in_place, Platform::DataFolder() + "/lock", 0ms);
    ASSERT_FALSE(running->IsTaken());

    QProcess second;
    second.start(BuiltFile("src/App/tavu"), QStringList());
    EXPECT_TRUE(Eventually([&] { return log("ShareTarget.log").contains("Another Tavu uses the same files"); }));
    second.terminate();
    ASSERT_TRUE(Eventually([&] { return second.state() == QProcess::NotRunning; }));
    EXPECT_EQ(second.exitCode(), EXIT_FAILURE);
    EXPECT_FALSE(QFile::exists(Platform::DataFolder() + "/ServerManagerState.xml"));

    running.reset();
    second.start(BuiltFile("src/App/tavu"), QStringList());
    EXPECT_TRUE(Eventually([] { return QFile::exists(Platform::DataFolder() + "/ServerManagerState.xml"); }));
    second.terminate();
    EXPECT_TRUE(Eventually([&] { return second.state() == QProcess::NotRunning; }));
}
