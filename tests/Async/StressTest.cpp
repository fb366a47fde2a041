#include <Async/Changes.h>
#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Async/Thread.h>
#include <Async/Together.h>

#include <Support/Await.h>

#include <random>

// Threads that call, cancel and end each other at random. After a change in src/Async, run it longer by hand:
// TAVU_STRESS_SECONDS=300.
using namespace Async;
using namespace std::chrono_literals;

namespace {

int Random(int below) {
    static thread_local std::mt19937 random(std::random_device{}());
    return static_cast<int>(random() % below);
}

/// Invariants of the whole run. All counters are 0 again at its end.
struct Watch {
    std::atomic<int> running = 0, objects = 0, insideLock = 0, telling = 0, dropped = 0;
    std::atomic<int> mistakes = 0;

    /// Counts what is in `place`; more than `most` at a time is a mistake.
    struct Stay {
        Stay(Watch& watch, std::atomic<int>& place, int most) : place(place) { watch.mistakes += ++place > most; }
        ~Stay() { --place; }
        std::atomic<int>& place;
    };
} watch;

class Worker : public QObject, public Object {
public:
    ~Worker() override { watch.mistakes += QThread::currentThread() != thread(); }

    Task<> WorkAsync(std::stop_token token) {
        for (int i = Random(4); i > 0; --i) co_await Delay(std::chrono::milliseconds(Random(2)), token);
        setObjectName("done");
    }
    Task<> WatchAsync(std::stop_token token) { co_await Emitted(this, &QObject::objectNameChanged, token); }

private:
    Watch::Stay stay_{watch, watch.objects, 1 << 30};
};

struct Helper : Object {
    ~Helper() { watch.mistakes += QThread::currentThread() != thread; }
    QThread* const thread = QThread::currentThread();
};

struct World {
    Home AnyHome() const { return homes[Random(static_cast<int>(homes.size()))]; }

    std::vector<Home> homes{Home::Current()};
    Lock lock;
    Changes changes;
    int state = 0, told = 0;
};

Task<> UseLockAsync(World* world, std::stop_token token) {
    const auto turn = co_await world->lock.Obtain(token);
    const Watch::Stay stay(watch, watch.insideLock, 1);
    co_await RunInBackground([] {});
}

void Change(World* world) {
    Changes::Change change(world->changes);
    change.Tell([world, now = ++world->state] {
        const Watch::Stay stay(watch, watch.telling, 1);
        watch.mistakes += ++world->told != now;
    });
}

Task<> UseObjectAsync(World* world, std::stop_token token) {
    auto worker = Make<Worker>();
    const auto work = worker->WorkAsync(token);
    static_cast<void>(worker->WatchAsync(worker->Token()));
    static_cast<void>(RunInBackground([worker, helper = Make<Helper>()] {}));  // any of the three may release it last
    static_cast<void>(RunAt(world->AnyHome(), [worker = std::move(worker)] {}));
    co_await work;
}

Task<> UseCompletionAsync(World* world, std::stop_token token) {
    const Completion<int> number;
    const auto own = number.Awaited(token);
    for (int i = 0; i < 2; ++i) static_cast<void>(RunInBackground([number, i] { number.Set(i); }));
    static_cast<void>(RunAt(world->AnyHome(), [number] { number.Cancel(); }));
    co_await number.Awaited().Ended();
    co_await own;
}

Task<> AnythingAsync(World* world, int depth, std::stop_token token) {
    const Watch::Stay stay(watch, watch.running, 1 << 30);
    QThread* const here = QThread::currentThread();
    const auto again = [=] { return AnythingAsync(world, depth + 1, token); };
    const auto fail = [] { throw std::runtime_error("meant"); };
    switch (Random(depth < 4 ? 9 : 6)) {
        case 0: co_await Delay(1ms, token); break;
        case 1: co_await UseLockAsync(world, token); break;
        case 2: co_await UseObjectAsync(world, token); break;
        case 3: co_await UseCompletionAsync(world, token); break;
        case 4: Change(world); break;
        case 5: ++watch.dropped, static_cast<void>(RunInBackground(fail)); break;
        case 6: co_await First(again(), again()); break;
        case 7: co_await All(std::vector{again(), again()}); break;
        case 8: co_await RunAt(world->AnyHome(), again); break;
    }
    watch.mistakes += QThread::currentThread() != here;
}

Task<> StartAsync(World* world) {
    Latest latest({});
    const auto anything = AnythingAsync(world, 0, latest.Begin());
    if (Random(2)) co_await Delay(1ms);
    else co_await anything.Ended();
}

}  // namespace

TEST(Stress, ThreadsAskCancelAndLeaveEachOther) {
    unobservedFailure = [](const auto&) { --watch.dropped; };
    const QDeadlineTimer end(std::max(1, qEnvironmentVariableIntValue("TAVU_STRESS_SECONDS")) * 1000);
    while (!end.hasExpired()) {
        World world;
        std::vector<std::unique_ptr<ServiceThread>> threads;
        for (const char* name : {"one", "two", "three"}) {
            threads.push_back(std::make_unique<ServiceThread>(name));
            world.homes.push_back(threads.back()->Place());
        }
        for (int i = 0; i < 500; ++i) {
            static_cast<void>(RunAt(world.AnyHome(), [&world] { return StartAsync(&world); }));
            QCoreApplication::processEvents();
        }
        while (!threads.empty()) threads.erase(threads.begin() + Random(static_cast<int>(threads.size())));
        ASSERT_TRUE(Eventually([] { return watch.running + watch.objects + watch.dropped == 0; }));
        ASSERT_EQ(world.told, world.state);
        ASSERT_EQ(watch.mistakes, 0);
    }
    unobservedFailure = {};
}
