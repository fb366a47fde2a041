// What a server's answer costs until its items are rows, and what a refresh of such rows costs:
//
//     ListsBenchmark window window.xml [times]    reads it, and shows its items in an empty list
//     ListsBenchmark long films.xml               in windows of 50: the time for each, and the memory for a row
//     ListsBenchmark merge films.xml [times]      1,000 rows: nothing new, one moved, all in another order
#include <App/Model/Lists/IncrementalLoadingCollection.h>
#include <App/Model/Lists/ItemRows.h>

#include <QFile>
#include <QGuiApplication>

#include <malloc.h>
#include <chrono>
#include <cstdio>
#include <random>

using namespace Tavu;

namespace {

using Tiles = IncrementalLoadingCollection<TavuItemDataSource>;

double HeapKilobytes() {
    const auto heap = ::mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e3;
}

template <class Work>
double Milliseconds(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void Print(const char* what, std::vector<double> milliseconds) {
    std::ranges::sort(milliseconds);
    std::printf("%-22s median %9.3f ms  worst %9.3f ms\n", what, milliseconds[milliseconds.size() / 2],
                milliseconds.back());
}

QByteArray ReadFile(const char* path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) qFatal("Cannot read %s", path);
    return file.readAll();
}

Listing::Container ReadContainer(QByteArray text) {
    return TavuNet::TavuContainer::FromXml({}, "/library/sections/1/all", std::move(text));
}

/// A server that has answered already.
struct Answers : Listing {
    explicit Answers(std::vector<QByteArray> answers) : Listing(answers.empty()), answers(std::move(answers)) {}
    Async::Task<Container> ReadAsync(int, std::stop_token) override {
        const auto container = ReadContainer(std::move(answers[next++]));
        isComplete_ = next == answers.size();
        co_return container;
    }
    std::vector<QByteArray> answers;
    std::size_t next = 0;
};

std::shared_ptr<Tiles> MakeTiles() {
    return Async::Make<Tiles>([](const auto& item) { return Async::Make<TavuItemDataSource>(item); });
}

void LoadMore(Tiles& tiles) {
    const auto load = tiles.LoadMoreItemsAsync();
    while (!load.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void ShowWindow(const QByteArray& text, int times) {
    std::vector<double> milliseconds;
    for (int i = 0; i < times; ++i) {
        const auto tiles = MakeTiles();
        tiles->Show(Async::Make<Answers>(std::vector{text}));
        milliseconds.push_back(Milliseconds([&] { LoadMore(*tiles); }));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    Print("window", std::move(milliseconds));
}

/// The document in windows of 50 items, each a document of its own.
std::vector<QByteArray> Divide(const QByteArray& text) {
    std::vector<QByteArray> windows;
    for (qsizetype begin = text.indexOf("<Video"), end = 0; begin >= 0; begin = text.indexOf("<Video", end)) {
        end = begin;
        for (int i = 0; i < 50 && end >= 0; ++i) end = text.indexOf("</Video>", end) + 8;
        windows.push_back("<MediaContainer totalSize=\"50000\">" + text.mid(begin, end - begin) + "</MediaContainer>");
    }
    return windows;
}

void ShowLongList(const QByteArray& text) {
    const auto tiles = MakeTiles();
    std::vector<double> milliseconds;
    const double before = HeapKilobytes();
    for (auto& window : Divide(text)) {
        const auto container = ReadContainer(std::move(window));
        milliseconds.push_back(Milliseconds([&] {
            std::vector<std::shared_ptr<TavuItemDataSource>> rows;
            for (const auto& item : container->Children()) rows.push_back(Async::Make<TavuItemDataSource>(item));
            tiles->Append(std::move(rows));
        }));
    }
    const std::size_t windows = milliseconds.size();
    Print("window into the list", std::move(milliseconds));
    std::printf("%d rows in %zu windows, %.2f KB each\n", tiles->Count(), windows,
                (HeapKilobytes() - before) / tiles->Count());
}

void Refresh(const QByteArray& text, int times) {
    const auto asTiles = MergeItems([](const auto& item) { return Async::Make<TavuItemDataSource>(item); });
    std::vector<double> same, moved, shuffled;
    std::mt19937 random(7);
    for (int i = 0; i < times; ++i) {
        const auto tiles = Async::Make<ObservableCollection<TavuItemDataSource>>();
        const auto merge = [&](auto& milliseconds, const auto& arrange) {
            auto items = ReadContainer(text)->Children();
            items.resize(1'000);
            arrange(items);
            milliseconds.push_back(Milliseconds([&] { SmartRefresh(*tiles, items, asTiles); }));
        };
        std::vector<double> filled;
        merge(filled, [](auto&) {});
        merge(same, [](auto&) {});
        merge(moved, [](auto& items) { std::ranges::rotate(items, items.begin() + 1); });
        merge(shuffled, [&](auto& items) { std::ranges::shuffle(items, random); });
    }
    Print("nothing new", std::move(same));
    Print("one moved", std::move(moved));
    Print("another order", std::move(shuffled));
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) return std::fprintf(stderr, "ListsBenchmark window|long|merge FILE [TIMES]\n"), 2;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    Async::Home::Declare();
    const std::string_view mode = argv[1];
    const int times = argc > 3 ? std::atoi(argv[3]) : 1;
    const QByteArray text = ReadFile(argv[2]);
    if (mode == "window") ShowWindow(text, times);
    if (mode == "long") ShowLongList(text);
    if (mode == "merge") Refresh(text, times);
    Async::Home::Leave(std::chrono::seconds(1));
}
