#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Metrics/TavuMetricsClient.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <benchmark/benchmark.h>

#include <QCoreApplication>

using namespace Tavu;

namespace {

/// What it costs the main thread to report a click. Nothing is sent: the queue is emptied before it is full.
void ReportedClick(benchmark::State& state) {
    const auto client = Async::Make<TavuMetricsClient>(std::make_shared<DisplayInfoService>(), Async::Clock::Current());
    client->SetEnabled(true);
    for (int events = 1; auto _ : state) {
        ReportClick({.action = "play", .page = "preplay", .type = "movie"});
        if (++events % TavuMetricsBackingStore::MaxJsonPayloadQueueCount != 0) continue;
        state.PauseTiming();
        client->SetEnabled(false);
        client->SetEnabled(true);
        Async::Home::Settle();
        state.ResumeTiming();
    }
}
BENCHMARK(ReportedClick);

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    TavuNet::MyTavuHosts::Initialize({.metricsServices = {"http://127.0.0.5:9"}});
    TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "client", .clientPlatform = "Linux"});
    const TavuNet::TavuServerManager manager;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    Async::Home::Leave(std::chrono::seconds(1));
}
