#include <Net/Tracing/LogIdentifier.h>
#include <Net/Tracing/TavuTrace.h>

#include <benchmark/benchmark.h>

#include <QTemporaryDir>

using TavuNet::TavuEventLevel;
using TavuNet::TavuTrace;

namespace {

const QString server = QStringLiteral("http://attic:32400/library/sections?X-Tavu-Token=abcdefghij0123456789&type=1");

void SuppressedCall(benchmark::State& state) {
    for (auto _ : state) TavuTrace::Debug("[{0}] - Asking {1}", "Trace", server);
}
BENCHMARK(SuppressedCall);

/// Threads that write as fast as they can: the rate, and how long one call took at most.
void WrittenLine(benchmark::State& state) {
    using Clock = std::chrono::steady_clock;
    static std::atomic<double> longest;
    if (state.thread_index() == 0) longest = 0;
    for (auto _ : state) {
        const auto start = Clock::now();
        TavuTrace::Info("[{0}] - Asking {1}", "Trace", server);
        const double took = std::chrono::duration<double, std::milli>(Clock::now() - start).count();
        for (double before = longest; took > before && !longest.compare_exchange_weak(before, took);) {
        }
    }
    state.SetItemsProcessed(state.iterations());
    if (state.thread_index() == 0) state.counters["longest_ms"] = longest.load();
}
BENCHMARK(WrittenLine)->Threads(1)->Threads(8)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("XDG_STATE_HOME", QFile::encodeName(home.path()));
    TavuTrace::Initialize(TavuNet::LogIdentifier::Tavu, TavuEventLevel::Info);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    TavuTrace::Close();
}
