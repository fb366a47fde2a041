// tavu-play ADDRESS               plays a film or a file in a window, and prints how soon it began and the CPU time
// tavu-play … --from 90           begins after so many seconds
// tavu-play … --for 10            ends after so many seconds of the film
// tavu-play … --times 100         opens and closes it so often, each time after another delay; prints the memory in use
#include <App/Views/Video/Playback/MpvVideoPlayer.h>
#include <App/Views/Video/Playback/VideoPicture.h>
#include <Async/Cancellation.h>

#include <sys/resource.h>
#include <QCommandLineParser>
#include <QFile>
#include <QGuiApplication>
#include <QQuickWindow>

#include <clocale>
#include <cstdio>

using namespace std::chrono_literals;
using namespace Tavu;

namespace {

double UsedSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

long KeptMegabytes() {
    QFile status("/proc/self/statm");
    if (!status.open(QIODevice::ReadOnly)) return 0;
    return status.readAll().split(' ').value(1).toLong() * 4096 / 1'000'000;
}

/// A window that shows nothing but the film. It opens before the player is made.
struct FilmWindow {
    FilmWindow() {
        window.resize(1280, 720);
        picture.setSize(window.size());
        QObject::connect(&window, &QWindow::widthChanged, [this] { picture.setSize(window.size()); });
        QObject::connect(&window, &QWindow::heightChanged, [this] { picture.setSize(window.size()); });
        window.show();
    }
    void Begin() {
        player = MpvVideoPlayer::Make();
        picture.SetPlayer(player.get());
    }

    std::shared_ptr<MpvVideoPlayer> player;
    QQuickWindow window;
    VideoPicture picture{window.contentItem()};
};

Async::Task<> PlayAsync(VideoPlayer::Source source, std::chrono::milliseconds length) {
    FilmWindow filmWindow;
    co_await Async::Emitted(&filmWindow.window, &QQuickWindow::frameSwapped);
    QElapsedTimer time;
    time.start();
    filmWindow.Begin();
    VideoPlayer& player = *filmWindow.player;
    const Async::Completion<QString> end;
    QObject::connect(&player, &VideoPlayer::failed, &player,
                     [end](const PlayerError& error) { end.Set(error.Message()); });
    QObject::connect(&player, &VideoPlayer::ended, &player, [end] { end.Set("ended"); });
    QObject::connect(&player, &VideoPlayer::positionChanged, &player, [&, end] {
        if (length > 0ms && player.Position() > source.startPosition + length) end.Set("enough");
    });
    double used = 0;
    QObject::connect(&player, &VideoPlayer::started, &player, [&] {
        std::printf("first picture after %lld ms\n", time.elapsed());
        used = UsedSeconds();
        player.Play();
    });
    player.Open(source);
    const QString result = co_await end.Awaited();
    std::printf("%s at %.1f s, %.2f s of CPU since the first picture\n", qPrintable(result),
                double(player.Position().count()) / 1000, UsedSeconds() - used);
}

Async::Task<> LeaveAgainAndAgainAsync(VideoPlayer::Source source, int times) {
    for (int i = 1; i <= times; ++i) {
        {
            FilmWindow filmWindow;
            filmWindow.Begin();
            filmWindow.player->Open(source);
            filmWindow.player->Play();
            co_await Async::Delay(std::chrono::milliseconds(i * 37 % 1500));
        }
        if (i % 10 == 0) std::printf("%d times, %ld MB\n", i, KeptMegabytes());
        std::fflush(stdout);
    }
}

Async::Task<> RunAsync(Async::Task<> run) {
    co_await run;
    co_await Async::Delay(500ms);  // players shut down in the background
    QGuiApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    QGuiApplication::setQuitOnLastWindowClosed(false);
    std::setlocale(LC_NUMERIC, "C");
    Async::Home::Declare();
    Platform::MpvLibrary::Get();  // Tavu, too, has loaded it before somebody presses Play

    QCommandLineParser parser;
    parser.addOptions({{"from", "", "seconds", "0"}, {"for", "", "seconds", "0"}, {"times", "", "count", "0"}});
    parser.addPositionalArgument("address", "");
    parser.process(application);
    const auto number = [&](const char* name) { return parser.value(name).toDouble(); };
    const auto time = [&](const char* name) { return std::chrono::milliseconds(qint64(number(name) * 1000)); };
    const VideoPlayer::Source source{
        .address = QUrl::fromUserInput(parser.positionalArguments().value(0), QDir::currentPath()),
        .startPosition = time("from")};
    static_cast<void>(RunAsync(number("times") > 0 ? LeaveAgainAndAgainAsync(source, int(number("times")))
                                                   : PlayAsync(source, time("for"))));
    return QGuiApplication::exec();
}
