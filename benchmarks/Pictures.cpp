// Loads pictures from a web server into 40 items, each of which loads the next picture as soon as it shows one, and
// prints how many are shown in a second:
//
//     PicturesBenchmark PREFIX COUNT [kept]
//     PicturesBenchmark PREFIX COUNT fetched|image
//
// PREFIX0.jpg to PREFIX499.jpg are posters of 300x450. "kept" loads them from the disk cache, which a first round
// fills. The other modes are yardsticks: "fetched" decodes them on four threads and shows nothing, "image" is the Image
// of Qt Quick.
#include <App/Pictures/BetterImage.h>
#include <App/Pictures/TranscodedImageSource.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QThreadPool>

#include <cstdio>

using Tavu::BetterImage;

namespace {

constexpr int posters = 500;

/// Shows `count` pictures. `name` returns the address of each.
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

void FetchAll(int count, const std::function<QString(int)>& name) {
    constexpr int atOnce = 12;
    QNetworkAccessManager network;
    QThreadPool decoders;
    decoders.setMaxThreadCount(4);
    int asked = 0, fetched = 0;
    const std::function<void()> take = [&] {
        if (asked == count) return;
        auto* reply = network.get(QNetworkRequest(QUrl(name(asked++))));
        QObject::connect(reply, &QNetworkReply::finished, reply, [&, reply] {
            decoders.start([bytes = reply->readAll()] {
                if (QImage::fromData(bytes).isNull()) qFatal("A picture is missing");
            });
            reply->deleteLater();
            ++fetched, take();
        });
    };
    for (int i = 0; i < atOnce; ++i) take();
    while (fetched < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    decoders.waitForDone();
}

constexpr auto imagesOfQt = R"(
import QtQuick
Grid {
    id: all
    required property string prefix
    required property int count
    property int asked: 0
    property int shown: 0
    function next() { return asked < count ? prefix + asked++ % 500 + ".jpg" : "" }
    columns: 10
    Repeater {
        model: 40
        Image {
            width: 120; height: 180; asynchronous: true; cache: false
            Component.onCompleted: source = all.next()
            onStatusChanged: if (status === Image.Ready) { ++all.shown; Qt.callLater(() => source = all.next()) }
        }
    }
})";

void ShowAllAsQtDoes(QQuickWindow& window, int count, const QString& prefix) {
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData(imagesOfQt, {});
    const std::unique_ptr<QObject> all(component.createWithInitialProperties({{"prefix", prefix}, {"count", count}}));
    auto* const grid = qobject_cast<QQuickItem*>(all.get());
    if (!grid) qFatal("%s", qPrintable(component.errorString()));
    grid->setParentItem(window.contentItem());
    while (grid->property("shown").toInt() < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) return std::fprintf(stderr, "PicturesBenchmark PREFIX COUNT [kept|fetched|image]\n"), 2;
    QGuiApplication application(argc, argv);
    Async::Home::Declare();
    const QString prefix = QString::fromLocal8Bit(argv[1]);
    const int count = QByteArray(argv[2]).toInt();
    const std::string_view mode = argc > 3 ? argv[3] : "";
    const bool areKept = mode == "kept";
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
        if (mode == "fetched") FetchAll(1, poster);  // the first request of a process takes much longer
        QElapsedTimer clock;
        clock.start();
        if (mode == "fetched") FetchAll(count, poster);
        else if (mode == "image") ShowAllAsQtDoes(window, count, prefix);
        else ShowAll(window, count, [&](int i) { return areKept ? poster(i) : poster(i) + '?' + QString::number(i); });
        seconds = double(clock.nsecsElapsed()) / 1e9;
    }
    std::printf("%8.0f pictures/s, %.2f ms each\n", count / seconds, seconds * 1000 / count);
    Async::Home::Leave(std::chrono::seconds(5));
}
