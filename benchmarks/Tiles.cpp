// Moves a grid of 50,000 films by so many pixels a frame, sixty times a second, and prints what a frame costs; or makes
// a thousand tiles and prints what one of them costs:
//
//     TilesBenchmark fling PREFIX [PIXELS] [FRAMES]
//     TilesBenchmark section LIST [PIXELS] [FRAMES]
//     TilesBenchmark create
//
// PREFIX0.jpg to PREFIX499.jpg on a web server are the posters. LIST is the address of a list of films on a media
// server, which is loaded in parts while the grid moves, as on the page of a section.
#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Model/Lists/WindowedItems.h>
#include <App/Pictures/PictureStore.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <QTemporaryDir>
#include <QTimer>

#include <malloc.h>
#include <sys/resource.h>
#include <cstdio>

using Tavu::DetailedItemDataSourceBase;
using Films = Tavu::ObservableCollection<DetailedItemDataSourceBase>;

namespace {

bool IsBegun(int film) { return film % 5 == 0; }

std::shared_ptr<Films> MakeFilms(int count, const QByteArray& posters) {
    QByteArray text = "<MediaContainer>";
    for (int i = 0; i < count; ++i) {
        const QByteArray number = QByteArray::number(i);
        text +=
            "<Video type=\"movie\" title=\"The harbour lights of " + number + "\" year=\"1999\" duration=\"6000000\"";
        if (IsBegun(i)) text += " viewOffset=\"2400000\"";
        if (!posters.isEmpty()) text += " thumb=\"" + posters + QByteArray::number(i % 500) + ".jpg\"";
        text += " key=\"/library/metadata/" + number + "\"/>";
    }
    // Items without a server show no pictures.
    const auto client = posters.isEmpty() ? nullptr : TavuNet::TavuClient::FromAbsoluteUrl(posters);
    const auto container =
        TavuNet::TavuContainer::FromXml(client, "/library/sections/1/all", text + "</MediaContainer>");
    std::vector<Films::Pointer> rows;
    for (const auto& item : container->Children()) rows.push_back(Async::Make<DetailedItemDataSourceBase>(item));
    const auto films = Async::Make<Films>();
    films->Append(std::move(rows));
    return films;
}

std::shared_ptr<Tavu::ListModel> ReadFilms(const QString& address) {
    const auto films = Async::Make<Tavu::WindowedItems>(
        TavuNet::TavuClient::FromAbsoluteUrl(address),
        QUrl(address).toString(QUrl::RemoveScheme | QUrl::RemoveAuthority),
        [](const auto& item) { return Async::Make<DetailedItemDataSourceBase>(item); });
    const auto first = films->LoadMoreItemsAsync();
    while (!first.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return films;
}

double CpuMilliseconds() {
    rusage use;
    getrusage(RUSAGE_SELF, &use);
    const auto milliseconds = [](const timeval& time) {
        return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3;
    };
    return milliseconds(use.ru_utime) + milliseconds(use.ru_stime);
}

double Megabytes() {
    std::FILE* file = std::fopen("/proc/self/statm", "r");
    long pages = 0;
    if (std::fscanf(file, "%*d %ld", &pages) != 1) pages = 0;
    std::fclose(file);
    return double(pages) * 4096 / 1e6;
}

void Fling(QQuickView& view, int pixels, int frames) {
    constexpr int warmUp = 60;
    std::vector<double> times;
    double cpu = 0;
    int frame = 0;
    QElapsedTimer clock;
    clock.start();
    QEventLoop loop;
    const auto move = [&] {
        clock.restart();
        view.rootObject()->setProperty("contentY", double(frame) * pixels);
        view.update();
    };
    QObject::connect(&view, &QQuickWindow::frameSwapped, &loop, [&] {
        if (frame == warmUp) cpu = CpuMilliseconds();
        if (frame > warmUp) times.push_back(double(clock.nsecsElapsed()) / 1e6);
        if (++frame > warmUp + frames) return loop.quit();
        QTimer::singleShot(std::max(0, 16 - int(clock.elapsed())), Qt::PreciseTimer, &loop, move);
    });
    view.update();
    loop.exec();
    cpu = (CpuMilliseconds() - cpu) / frames;
    std::ranges::sort(times);
    const auto late = times.end() - std::ranges::upper_bound(times, 16.7);
    std::printf("frame ms: median %6.2f  p99 %6.2f  cpu ms/frame %6.2f  over 16.7 ms %4.1f %%  rss %4.0f MB\n",
                times[times.size() / 2], times[times.size() * 99 / 100], cpu, 100.0 * double(late) / frames,
                Megabytes());
}

struct Costs {
    double median = 0;       ///< microseconds
    double medianBegun = 0;  ///< of the tiles that have a progress bar and a play button
    double bytes = 0;        ///< on average
};

double Median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

Costs CreateTiles(QQuickView& view) {
    constexpr int warmUp = 20;
    constexpr int count = 1000;
    const auto films = MakeFilms(warmUp + count, "http://127.0.0.1:1/");
    QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Tavu/App/Controls/Tiles/ItemTile.qml"));
    std::vector<std::unique_ptr<QObject>> tiles;
    std::vector<double> times;
    std::vector<double> timesBegun;
    std::size_t heap = 0;
    for (int i = 0; i < warmUp + count; ++i) {
        if (i == warmUp) heap = mallinfo2().uordblks;
        QElapsedTimer clock;
        clock.start();
        tiles.emplace_back(component.createWithInitialProperties({{"item", QVariant::fromValue((*films)[i].get())}}));
        times.push_back(double(clock.nsecsElapsed()) / 1e3);
        if (IsBegun(i)) timesBegun.push_back(times.back());
        qobject_cast<QQuickItem*>(tiles.back().get())->setParentItem(view.contentItem());
    }
    QCoreApplication::processEvents();  // creates the deferred parts of the tiles
    return {Median(times), Median(timesBegun), double(mallinfo2().uordblks - heap) / count};
}

/// On a virtual machine, touching fresh pages takes twice as long as making the tile, so the time is that of a second
/// round. The yardstick runs mostly in memory that other objects had before; in a second round of its own it would be
/// another quarter faster. Bytes are counted in the first round, where nothing old is freed meanwhile.
void Create(QQuickView& view) {
    const Costs fresh = CreateTiles(view);
    const Costs costs = CreateTiles(view);
    std::printf("create a tile  %7.1f us  %6.0f bytes   begun %5.1f us   in fresh memory %5.1f us\n", costs.median,
                fresh.bytes, costs.medianBegun, fresh.median);
}

}  // namespace

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    Async::Home::Declare();
    const QStringList arguments = QGuiApplication::arguments();
    const QTemporaryDir folder;
    {
        const TavuNet::TavuServerManager serverManager;
        const Async::ServiceThread thread("Pictures");
        const auto store = Async::Make<Tavu::PictureStore>(thread, Tavu::PictureFiles(folder.path()));
        QQuickView view;
        view.engine()->addImportPath(":/qt/qml");
        view.setColor("#0B0D10");
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.resize(1280, 720);
        if (arguments.value(1) == "create") {
            Create(view);
        } else {
            const std::shared_ptr<Tavu::ListModel> films = arguments.value(1) == "section"
                                                               ? ReadFilms(arguments.value(2))
                                                               : MakeFilms(50'000, arguments.value(2).toUtf8());
            QQmlComponent grid(view.engine());
            grid.setData("import Tavu.App\nTileGrid { delegate: ItemTile {} }", {});
            view.setContent({}, &grid, grid.createWithInitialProperties({{"model", QVariant::fromValue(films.get())}}));
            view.show();
            Fling(view, arguments.value(3, "120").toInt(), arguments.value(4, "300").toInt());
        }
    }
    Async::Home::Leave(std::chrono::seconds(5));
}
