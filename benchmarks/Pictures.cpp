// Shows pictures of a web server in 40 places, each of which takes the next one as soon as it shows one, and prints how
// many come to the screen:
//
//     PicturesBenchmark PREFIX COUNT [kept]
//
// PREFIX0.jpg to PREFIX499.jpg are posters of 300x450. "kept" takes them from the disk, after a first round.
#include <App/Pictures/BetterImage.h>
#include <App/Pictures/TranscodedImageSource.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQuickWindow>
#include <QTemporaryDir>

#include <cstdio>

using Tavu::BetterImage;

namespace {

constexpr int posters = 500;

/// Asks for `count` pictures and calls `next` for the name of each.
void ShowAll(QQuickWindow& window, int count, const std::function<QString(int)>& name) {
    int asked = 0, shown = 0;
    std::vector<std::unique_ptr<BetterImage>> places(40);
    const auto take = [&](BetterImage& place) {
        if (asked < count) place.SetSource(Tavu::TranscodedImageSource{.address = name(asked++)}.Key());
    };
    for (std::size_t i = 0; i < places.size(); ++i) {
        auto& place = *(places[i] = std::make_unique<BetterImage>());
        place.setParentItem(window.contentItem());
        place.setPosition(QPointF(int(i % 10) * 128, int(i / 10) * 180));
        place.setSize({120, 180});
        place.setProperty("fixedSize", QSizeF(300, 450));
        place.setProperty("radius", 10);
        const auto goOn = [&, &place = place] { ++shown, take(place); };
        QObject::connect(&place, &BetterImage::imageOpened, &place, goOn, Qt::QueuedConnection);
        QObject::connect(&place, &BetterImage::hasFailedChanged, &place, [] { qFatal("A picture is missing"); });
        take(place);
    }
    while (shown < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) return std::fprintf(stderr, "PicturesBenchmark PREFIX COUNT [kept]\n"), 2;
    QGuiApplication application(argc, argv);
    Async::Home::Declare();
    const QString prefix = QString::fromLocal8Bit(argv[1]);
    const int count = QByteArray(argv[2]).toInt();
    const bool areKept = argc > 3;
    const QTemporaryDir folder;
    double seconds = 0;
    {
        const TavuNet::TavuServerManager serverManager;
        const Async::ServiceThread thread("Pictures");
        const auto store = Async::Make<Tavu::PictureStore>(thread, Tavu::PictureFiles(folder.path()));
        QQuickWindow window;
        window.resize(1280, 720);
        window.show();
        const auto poster = [&](int i) { return prefix + QString::number(i % posters) + ".jpg"; };
        if (areKept) ShowAll(window, posters, poster);
        QElapsedTimer clock;
        clock.start();
        ShowAll(window, count, [&](int i) { return areKept ? poster(i) : poster(i) + '?' + QString::number(i); });
        seconds = double(clock.nsecsElapsed()) / 1e9;
    }
    std::printf("%8.0f pictures/s\n", count / seconds);
    Async::Home::Leave(std::chrono::seconds(5));
}
