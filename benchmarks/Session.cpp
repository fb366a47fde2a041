#include <Core/Session/SuspensionManager.h>
#include <Net/Model/SavedItems.h>
#include <Platform/Storage/Folders.h>

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QFileInfo>
#include <QTemporaryDir>

using namespace TavuNet;

namespace {

/// Films with as many attributes as servers send in a list.
std::shared_ptr<TavuContainer> MakeFilms(int count) {
    QByteArray xml =
        "<MediaContainer identifier='com.tavuapp.plugins.library' librarySectionID='1' "
        "librarySectionUUID='5d0b3c3e-1f2a-4b6c-8d7e-9f0a1b2c3d4e'>";
    for (int i = 0; i < count; ++i) {
        const QByteArray id = QByteArray::number(100'000 + i);
        xml += "<Video ratingKey='" + id + "' key='/library/metadata/" + id +
               "' type='movie' title='The Salt Lantern " + id +
               "' studio='Blue Harbour Pictures' contentRating='PG-13' summary='" +
               QByteArray("A lighthouse keeper &amp; her brother find a letter that the sea kept. ").repeated(5) +
               "' rating='7.4' year='2019' tagline='Nothing stays under' thumb='/library/metadata/" + id +
               "/thumb/1486500000' art='/library/metadata/" + id +
               "/art/1486500000' duration='7260000' originallyAvailableAt='2019-03-01' addedAt='1486500000' "
               "updatedAt='1486500000'><Media id='" +
               id +
               "' duration='7260000' bitrate='4211' width='1920' height='800' aspectRatio='2.35' audioChannels='6' "
               "audioCodec='ac3' videoCodec='h264' videoResolution='1080' container='mkv' videoFrameRate='24p'><Part "
               "id='" +
               id + "' key='/library/parts/" + id + "/file.mkv' duration='7260000' file='/films/" + id +
               ".mkv' size='3822222222' container='mkv'/></Media><Genre tag='Drama'/><Genre tag='Mystery'/>"
               "<Director tag='Ines Duarte'/><Country tag='Portugal'/><Role tag='Ana Reis'/></Video>";
    }
    return TavuContainer::FromXml(nullptr, "/library/sections/1/all", xml + "</MediaContainer>");
}

struct Grid {
    std::vector<TavuItemState> tiles;
    void Members(Saved& saved) { saved("Tiles", tiles); }
};

/// A page on which every tile has an item of its own, as on the home page.
struct Frame : Tavu::ISavedFrame {
    explicit Frame(int tiles) : films(MakeFilms(tiles)) {
        for (const auto& film : films->Children()) film->Media();  // a tile shows the resolution
    }

    SavedDictionary SaveState() const override {
        Grid grid;
        for (const auto& film : films->Children()) grid.tiles.push_back(ToState(*film));
        return {{"DataSource", SavedAny(std::move(grid))}};
    }
    void RestoreState(const SavedDictionary& state) override {
        restored = 0;
        for (const auto& tile : Find<Grid>(state, "DataSource")->tiles) restored += ToItem(tile) != nullptr;
    }

    std::shared_ptr<TavuContainer> films;
    int restored = 0;
};

void Await(Async::Task<> task) {
    const auto here = [](Async::Task<> task) -> Async::Task<> { co_await task; }(task);
    while (!here.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    here.Get();
}

/// The part of saving a session that runs on the main thread.
void TakeSnapshot(benchmark::State& state) {
    const Frame frame(int(state.range()));
    for (auto _ : state) benchmark::DoNotOptimize(frame.SaveState());
}
BENCHMARK(TakeSnapshot)->Arg(1000)->Unit(benchmark::kMillisecond);

void SaveSession(benchmark::State& state) {
    const auto manager = Async::Make<Tavu::SuspensionManager>();
    const auto frame = std::make_shared<Frame>(int(state.range()));
    manager->RegisterFrame(frame, "InnerFrame");
    for (auto _ : state) Await(manager->SaveAsync());
    state.counters["MB"] = double(QFileInfo(Platform::DataFolder() + "/_sessionState.xml").size()) / 1e6;
}
BENCHMARK(SaveSession)->Arg(1000)->UseRealTime()->Unit(benchmark::kMillisecond);

void RestoreSession(benchmark::State& state) {
    SavedAny::Register<Grid>();
    for (auto _ : state) {
        const auto manager = Async::Make<Tavu::SuspensionManager>();
        const auto frame = std::make_shared<Frame>(0);
        Await(manager->RestoreStateAsync());
        manager->RegisterFrame(frame, "InnerFrame");
        if (frame->restored != 1000) state.SkipWithError("not all tiles came back");
    }
}
BENCHMARK(RestoreSession)->UseRealTime()->Unit(benchmark::kMillisecond);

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
