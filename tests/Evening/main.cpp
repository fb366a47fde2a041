#include "Controller.h"
#include "Network.h"
#include "Person.h"
#include "Waiting.h"

#include <Platform/Process/Process.h>
#include <StandIn/AccountService.h>
#include <StandIn/Uploads.h>
#include <Support/Places.h>

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QRegularExpression>

#include <algorithm>
#include <cstdio>

using namespace Evening;
using namespace std::chrono_literals;

namespace {

const QString film = QStringLiteral("A Quiet Orbit"), music = QStringLiteral("tavu.music");

void Write(const QString& name, const QByteArray& content) {
    QFile file(name);
    if (!QFileInfo(name).dir().mkpath(".") || !file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        throw StepFailure(name + ": " + file.errorString());
}

QByteArray Read(const QString& name) {
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// An end-to-end test: Jane uses the programs that we ship with the media server in her attic. Each step continues
/// where the one before has ended.
class JanesEvening {
public:
    JanesEvening() {
        account_.List(*attic_);
        Write(desktop_.Folder("config/tavu/installation.conf"),
              "[Account]\nServices=" + account_.Url().toEncoded() + "\nPubSubService=" + account_.Url().toEncoded());
        Write(desktop_.Folder("config/user-dirs.dirs"), "XDG_PICTURES_DIR=\"$HOME/Pictures\"\n");
        OpenTavu();
    }

    void SignIn() {
        jane_.Press("Sign in");
        jane_.Fill("Username or email", "jane");
        jane_.Fill("Password", "harbour");
        desktop_.Press("Return");
        jane_.See("Continue watching");
    }

    void LetTelephoneControl() {
        jane_.Press("Settings");
        jane_.Press("General");
        jane_.Press("Allow remote control");
        desktop_.Press("Escape");
    }

    void WatchFilm() {
        jane_.Fill("Search", "quiet orb");
        jane_.Press(film);
        jane_.Press("Play");
        jane_.WatchFilm();
    }

    void PauseFilm() {
        PressMediaKey("Pause");
        WaitForSilence();
        PressMediaKey("Play");
        jane_.WatchFilm();
    }

    void PauseFilmWithTelephone() {
        Controller telephone(AddressOfTavu());
        telephone.Press("pause");
        WaitForSilence();
        telephone.Press("play");
        jane_.WatchFilm();
        desktop_.Press("Escape");
        jane_.See("Cast");
    }

    void AskForFilm() {
        desktop_.Run(BuiltFile("src/App/tavu-voice"), {"play", "the", "movie", "Above", "the", "Tree", "Line"});
        jane_.WatchFilm();
        desktop_.Press("Escape");
    }

    void LookAtPhoto() {
        jane_.Press("Photos");
        jane_.Press("Home before dark");
        const QImage photo = QImage(SourceFile("tests/StandIn/library/photos/dusk.jpg"));
        WaitFor("the photo", [&] { return Resembles(desktop_.TakeScreenshot(), photo); });
        desktop_.Press("Escape");
    }

    void TakeFilmAlong() {
        jane_.Fill("Search", "quiet orb");
        jane_.Press(film);
        jane_.Press("Sync");
        jane_.Press("Save");
        jane_.Press("Home");
        jane_.Press("More");
        jane_.Press("Status");
        jane_.See("Synced 1 item");
    }

    void UploadPhoto() {
        jane_.Press("Settings");
        jane_.Press("Camera upload");
        jane_.Press("Upload new photos and videos");
        jane_.See("Library, Camera Roll on Attic");
        desktop_.Press("Escape");
        const QByteArray photo = Read(SourceFile("tests/StandIn/library/photos/pier.jpg"));
        Write(desktop_.Folder("home/Pictures/Camera/pier.jpg"), photo);
        desktop_.Run(BuiltFile("src/App/tavu-camera-upload"));  // as its timer does
        WaitFor("the photo in the attic", [&] {
            return std::ranges::any_of(attic_->Uploads()->Files(),
                                       [&](const auto& file) { return file.content == photo; });
        });
    }

    void SeeWhatIsNew() {
        desktop_.Run(BuiltFile("src/App/tavu-live-tile"));  // as its timer does
        QProcess& tile = desktop_.Start("tile", BuiltFile("src/App/tavu"), {"--tile"});
        WaitFor("a tile with something new", [&] {
            const QStringList names = jane_.Names();
            const qsizetype window = names.indexOf("New on Tavu");
            return window >= 0 && names.value(window + 1) != "Open Tavu";
        });
        tile.terminate();
    }

    void HearMusic() {
        jane_.Fill("Search", "glassh");
        jane_.Press("Glasshouse");
        jane_.Press("Play All");
        const auto hear = [&](const QString& what, double otherThan) {
            Desktop::Sound sound;
            WaitFor(what, [&] {
                sound = desktop_.Listen();
                return sound.loudness > Desktop::Silence && std::abs(sound.pitch - otherThan) > 10;
            });
            return sound.pitch;
        };
        hear("music", 0);
        CloseTavu();
        const double song = hear("music without a window", 0);
        PressMediaKey("Next", music);
        hear("the next song", song);
        PressMediaKey("Stop", music);
        WaitForSilence();
    }

    void WatchFilmWithoutNetwork() {
        network_.Disconnect();
        attic_.reset();
        account_.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        OpenTavu();
        jane_.Press("Attic");
        jane_.Press("This device");
        jane_.Press("Movies");
        jane_.Press(film);
        jane_.Press("Play");
        jane_.Press("Resume");
        jane_.WatchFilm();
        desktop_.Press("Escape");
        CloseTavu();
    }

    /// Saves the logs and a screenshot, to find out why a step has failed.
    void SaveLogs() {
        Write(SourceFile("build/pictures/evening.log"),
              Logs() + "==> output <==\n" + Read(desktop_.Folder("tavu.log")));
        std::fprintf(stderr, "In sight: %s\n", qPrintable(jane_.Names().join(" | ")));
        desktop_.TakeScreenshot().save(SourceFile("build/pictures/evening.png"));
    }

private:
    QByteArray Logs() const {
        QByteArray logs;
        const QDir folder(desktop_.Folder("state/tavu/Logs"));
        for (const QString& log : folder.entryList(QDir::Files, QDir::Time | QDir::Reversed))
            logs += "==> " + log.toUtf8() + " <==\n" + Read(folder.filePath(log));
        return logs;
    }
    /// Reads the port from the log, since the usual one may be in use.
    QUrl AddressOfTavu() const {
        static const QRegularExpression port(R"(Listening on port (\d+))");
        const auto match = port.match(QString::fromUtf8(Logs()));
        if (!match.hasMatch()) throw StepFailure("a port on which Tavu listens");
        return QUrl("http://127.0.0.1:" + match.captured(1));
    }

    static bool Resembles(const QImage& screen, const QImage& photo) {
        const QSize size = photo.size().scaled(screen.size(), Qt::KeepAspectRatio);
        QRect place({}, size);
        place.moveCenter(screen.rect().center());
        constexpr int points = 8;
        const QImage seen = screen.copy(place).scaled(points, points, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
                     meant = photo.scaled(points, points, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        int difference = 0;
        for (int i = 0; i < points * points; ++i)
            difference +=
                std::abs(qGray(seen.pixel(i % points, i / points)) - qGray(meant.pixel(i % points, i / points)));
        return difference < 5 * points * points;
    }

    void OpenTavu() { tavu_ = &desktop_.Start("tavu", BuiltFile("src/App/tavu")); }
    void CloseTavu() {
        jane_.Press("Close");
        WaitFor("the end of Tavu", [&] { return tavu_->state() == QProcess::NotRunning; });
        if (tavu_->exitStatus() != QProcess::NormalExit || tavu_->exitCode() != 0)
            throw StepFailure("a clean end of Tavu");
        for (const QByteArray& line : Read(desktop_.Folder("tavu.log")).split('\n'))
            if (line.contains(".qml:")) throw StepFailure("a window without faults: " + line);
    }

    void PressMediaKey(const QString& key, const QString& player = "tavu") {
        desktop_.Run("dbus-send", {"--session", "--print-reply", "--dest=org.mpris.MediaPlayer2." + player,
                                   "/org/mpris/MediaPlayer2", "org.mpris.MediaPlayer2.Player." + key});
    }
    void WaitForSilence() {
        WaitFor("silence", [&] { return desktop_.Listen().loudness < Desktop::Silence; });
    }

    Desktop desktop_;
    Network network_{desktop_.Bus()};
    ScreenReader reader_{desktop_.Bus()};
    Person jane_{desktop_, reader_};
    std::optional<StandIn::MediaServer> attic_{std::in_place, HttpServer::Place(),
                                               StandIn::Traits{.convertedFilm = 60 << 20}};  // a minute
    StandIn::AccountService account_;
    QProcess* tavu_ = nullptr;
};

constexpr std::pair<const char*, void (JanesEvening::*)()> steps[] = {
    {"Jane signs in", &JanesEvening::SignIn},
    {"lets her telephone control the player", &JanesEvening::LetTelephoneControl},
    {"finds a film, and watches it", &JanesEvening::WatchFilm},
    {"pauses it with a media key", &JanesEvening::PauseFilm},
    {"and with her telephone", &JanesEvening::PauseFilmWithTelephone},
    {"asks for another one in words", &JanesEvening::AskForFilm},
    {"looks at a photo", &JanesEvening::LookAtPhoto},
    {"takes the first film along", &JanesEvening::TakeFilmAlong},
    {"has her new photo uploaded", &JanesEvening::UploadPhoto},
    {"sees what is new on the desktop", &JanesEvening::SeeWhatIsNew},
    {"hears music, also after she has closed Tavu", &JanesEvening::HearMusic},
    {"goes on with the film without a network", &JanesEvening::WatchFilmWithoutNetwork},
};

}  // namespace

/// Runs all steps with the programs of the same build, and prints each one.
int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Platform::FollowTerminationSignals(&EndEvening);
    QElapsedTimer time;
    time.start();
    const auto say = [&](const char* words) {
        std::printf("%5.1f s  %s\n", double(time.elapsed()) / 1000, words);
        std::fflush(stdout);
    };
    const auto report = [](const StepFailure& failure) {
        std::fprintf(stderr, "Waited in vain for %s\n", failure.what());
        return EXIT_FAILURE;
    };
    try {
        JanesEvening evening;
        for (const auto& [words, step] : steps) {
            say(words);
            try {
                (evening.*step)();
            } catch (const StepFailure& failure) {
                report(failure);
                evening.SaveLogs();
                return EXIT_FAILURE;
            }
        }
    } catch (const StepFailure& failure) {
        return report(failure);
    }
    say("Good night");
}
