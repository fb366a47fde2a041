#include <Async/Cancellation.h>
#include <Async/Thread.h>

#include <benchmark/benchmark.h>

#include <malloc.h>

using namespace Async;

namespace {

Task<int> AnswerAsync(int answer) { co_return answer; }
Task<> WaitAsync(Task<> end) { co_await end; }

// The measured loops stand inside coroutines, so that nothing counts but what they await.

Task<> EndAtOnceAsync(benchmark::State* state) {
    for (auto _ : *state) benchmark::DoNotOptimize(co_await AnswerAsync(42));
}

Task<> WaitForAnEventAsync(benchmark::State* state) {
    for (auto _ : *state) {
        const Completion<> end;
        const auto waiting = WaitAsync(end.Awaited());
        end.Set();
        co_await waiting;
    }
}

Task<> HopToThePoolAndBackAsync(benchmark::State* state) {
    for (auto _ : *state) co_await RunInBackground([] {});
}

Task<> AskAnotherThreadAsync(benchmark::State* state) {
    const ServiceThread other("asked");
    for (auto _ : *state) co_await RunAt(other.Place(), [] {});
}

void Run(benchmark::State& state, Task<> (*loop)(benchmark::State*)) {
    const auto running = loop(&state);
    while (!running.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}
BENCHMARK_CAPTURE(Run, EndAtOnce, EndAtOnceAsync);
BENCHMARK_CAPTURE(Run, WaitForAnEvent, WaitForAnEventAsync);
BENCHMARK_CAPTURE(Run, HopToThePoolAndBack, HopToThePoolAndBackAsync)->UseRealTime();
BENCHMARK_CAPTURE(Run, AskAnotherThread, AskAnotherThreadAsync)->UseRealTime();

void WaitingTasks(benchmark::State& state) {
    constexpr int count = 10000;
    for (auto _ : state) {
        const Completion<> end;
        std::vector<Task<>> waiting;
        waiting.reserve(count);
        const auto before = mallinfo2().uordblks;
        for (int i = 0; i < count; ++i) waiting.push_back(WaitAsync(end.Awaited()));
        state.counters["bytes each"] = static_cast<double>(mallinfo2().uordblks - before) / count;
        end.Set();
        while (!waiting.back().IsDone()) QCoreApplication::processEvents();
    }
}
BENCHMARK(WaitingTasks)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Home::Declare();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Home::Leave(std::chrono::seconds(1)).empty() ? 0 : 1;
}
