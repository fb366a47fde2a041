#include <Foundation/Storage/FileStorage.h>
#include <Platform/Storage/Folders.h>

#include <benchmark/benchmark.h>

#include <QFileInfo>
#include <QTemporaryDir>

using TavuNet::Saved;

namespace {

using Properties = std::vector<std::pair<QString, QString>>;

struct Part {
    Properties properties;
    void Members(Saved& saved) { saved("Properties", properties); }
};

struct Track {
    Properties properties;
    std::vector<Part> parts;

    void Members(Saved& saved) {
        saved("Properties", properties);
        saved("Parts", parts);
    }
};

struct PlayQueue {
    std::vector<std::shared_ptr<Track>> tracks;
    QString title;

    void Members(Saved& saved) {
        saved("Tracks", tracks);
        saved("Title", title);
    }
};

/// Tracks with as many properties as servers send.
PlayQueue MakeQueue(int size) {
    PlayQueue queue{.title = "All tracks"};
    for (int i = 0; i < size; ++i) {
        const QString id = QString::number(100'000 + i);
        const auto track = std::make_shared<Track>();
        track->properties = {
            {"ratingKey", id},
            {"key", "/library/metadata/" + id},
            {"parentRatingKey", QString::number(i / 12)},
            {"grandparentRatingKey", QString::number(i / 120)},
            {"type", "track"},
            {"title", "Night Train to Varne, part " + id},
            {"grandparentKey", "/library/metadata/" + QString::number(i / 120)},
            {"parentKey", "/library/metadata/" + QString::number(i / 12)},
            {"grandparentTitle", "The Signalmen & Friends"},
            {"parentTitle", "Songs from the Blue Harbour"},
            {"summary", ""},
            {"index", QString::number(i % 12)},
            {"parentIndex", "1"},
            {"thumb", "/library/metadata/" + id + "/thumb/1486500000"},
            {"duration", QString::number(180'000 + i)},
            {"addedAt", "1486500000"},
            {"updatedAt", "1486500000"},
            {"playQueueItemID", QString::number(i)},
        };
        track->parts = {{{{"id", id}, {"key", "/library/parts/" + id + "/file.flac"}, {"size", "23456789"}}}};
        queue.tracks.push_back(track);
    }
    return queue;
}

template <class T>
T Await(Async::Task<T> task) {
    const auto here = [](Async::Task<T> task) -> Async::Task<T> { co_return co_await task; }(task);
    while (!here.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return here.Get();
}

const Tavu::FileStorage<PlayQueue> storage("MusicPlayQueue.xml");

void WritePlayQueue(benchmark::State& state) {
    const PlayQueue queue = MakeQueue(static_cast<int>(state.range()));
    for (auto _ : state) Await(storage.WriteAsync(queue));
    state.counters["MB"] = QFileInfo(Platform::DataFolder() + "/MusicPlayQueue.xml").size() / 1e6;
}
BENCHMARK(WritePlayQueue)->Arg(50'000)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

void ReadPlayQueue(benchmark::State& state) {
    for (auto _ : state)
        if (Await(storage.ReadAsync())->tracks.size() != 50'000) state.SkipWithError("not all tracks came back");
}
BENCHMARK(ReadPlayQueue)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("XDG_DATA_HOME", QFile::encodeName(home.path()));
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    Async::Home::Leave(std::chrono::seconds(1));
}
