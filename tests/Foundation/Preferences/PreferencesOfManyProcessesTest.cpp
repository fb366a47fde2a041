#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/Places.h>

#include <QProcess>

using namespace Tavu;

namespace {

struct Probe : QProcess {
    explicit Probe(const QStringList& arguments) {
        setProcessChannelMode(QProcess::ForwardedErrorChannel);
        start(BuiltFile("tests/Probes/tavu-preferences"), arguments);
    }
    ~Probe() override {
        kill();
        waitForFinished();
    }

    bool Prints(const QByteArray& line) {
        bool isPrinted = false;
        return Eventually([&] {
            while (!isPrinted && canReadLine()) isPrinted = readLine().trimmed() == line;
            return isPrinted;
        });
    }
};

}  // namespace

TEST(PreferencesOfManyProcesses, AreTheSame) {
    const EventManager events;
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    Probe other({"--watch"});
    ASSERT_TRUE(other.Prints("Watching"));
    for (const int size : {120, 80, 100}) {
        preferences->SubtitleSize.Set(size);
        EXPECT_TRUE(other.Prints("SubtitleSize=" + QByteArray::number(size)));
    }

    QStringList heard;
    const QObject page;
    preferences->SubtitleSize.Follow(&page, [&] { heard += preferences->SubtitleSize.ToString(); });
    const Probe third({"SubtitleSize=60", "ThemeMusicVolume=5"});
    EXPECT_TRUE(Eventually([&] { return heard == QStringList({"100", "60"}); }));
    EXPECT_EQ(preferences->ThemeMusicVolume(), 5);
    Async::Home::Leave(std::chrono::seconds(5));  // changes may still be on their way to `events`
}

TEST(PreferencesOfManyProcesses, OutliveAProcessThatIsKilledWhileItWrites) {
    for (int kills = 0; kills < 5; ++kills) {
        int reported = 0;
        {
            Probe writer({"--count"});
            const int enough = 1 + 60 * kills;
            ASSERT_TRUE(Eventually([&] {
                while (writer.canReadLine()) reported = writer.readLine().toInt();
                return reported >= enough;
            }));
        }
        Platform::SettingsStore store(Platform::ConfigFolder() + "/settings.db");
        const auto one = store.Find("Local", "ThemeMusicVolume"), other = store.Find("Local", "VideoPlayerVolume");
        EXPECT_EQ(one, other);
        EXPECT_GE(std::get<qint32>(one.value()), reported);
    }
}
