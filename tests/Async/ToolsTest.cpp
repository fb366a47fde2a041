#include <Async/Changes.h>
#include <Async/Sampling.h>
#include <Async/Thread.h>
#include <Async/Together.h>

#include <Support/Await.h>

#include <QScopeGuard>

#include <semaphore>

using namespace Async;
using namespace std::chrono_literals;

TEST(Deferral, LetsTheAnnouncerWaitForItsLastHolder) {
    const auto moveMusic = [](Deferral) -> Task<> { co_await Delay(5ms); };
    auto [deferral, over] = Defer();
    const auto first = moveMusic(deferral), second = moveMusic(std::move(deferral));
    EXPECT_FALSE(over.IsDone());
    Await(over);
    EXPECT_TRUE(first.IsDone() && second.IsDone());
}

TEST(Together, TellsWhoWasFirstAndWaitsForAll) {
    const auto fail = []() -> Task<> {
        co_await Delay(1ms);
        throw std::runtime_error("refused");
    };
    const Completion<> slow;
    EXPECT_EQ(Await(First(slow.Awaited(), fail())), 1);

    const auto failing = fail();
    const auto all = All(std::vector{failing, slow.Awaited()});
    EXPECT_TRUE(Eventually([&] { return failing.IsDone(); }));
    EXPECT_FALSE(all.IsDone());
    slow.Set();
    EXPECT_THROW(Await(all), std::runtime_error);
}

TEST(Together, TellsOfAnAbsentServerOnce) {
    int reports = 0;
    unobservedFailure = [&](const std::exception_ptr&) { ++reports; };
    const auto forget = qScopeGuard([] { unobservedFailure = nullptr; });
    const auto ask = [](int number) -> Task<int> {
        co_await Delay(1ms);
        if (number > 1) throw std::runtime_error("refused");
        co_return number;
    };
    EXPECT_THROW(Await(All(ask(1), ask(2), ask(3))), std::runtime_error);
    EXPECT_THROW(Await(All(std::vector{ask(1), ask(2), ask(3)})), std::runtime_error);
    Await(First(ask(2), ask(3)));
    EXPECT_EQ(reports, 0);
    const auto first = ask(0), second = ask(1);
    Await(All(first, second));
    EXPECT_EQ(first.Get() + second.Get(), 1);
}

TEST(Scope, EndsWithWhatIsAroundItAndAfterItsTime) {
    std::optional<Scope> page(std::in_place, std::stop_token());
    Scope visit(page->Token()), request(page->Token());
    ManualClock clock;
    for (int part = 0; part < 2; ++part) {  // the time begins anew
        request.EndAfter(10s, clock);
        clock.Advance(9s);
        EXPECT_FALSE(request.Token().stop_requested());
    }
    clock.Advance(1s);
    EXPECT_TRUE(request.Token().stop_requested());
    EXPECT_FALSE(visit.Token().stop_requested());
    page.reset();
    EXPECT_TRUE(visit.Token().stop_requested());
}

TEST(Scope, EndsByTheSystemsClock) {
    Scope request({});
    request.EndAfter(1h);
    request.EndAfter(1ms);
    EXPECT_THROW(Await(Delay(1min, request.Token())), OperationCanceled);
}

TEST(Clock, TurnsThroughAWeekInAMoment) {
    const auto report = [](Clock* clock, int* reports, std::stop_token token) -> Task<> {
        for (;; ++*reports) co_await clock->DelayAsync(24h, token);
    };
    ManualClock clock;
    Latest week({});
    int reports = 0;
    const auto reporting = report(&clock, &reports, week.Begin());
    clock.Advance(7 * 24h);
    EXPECT_EQ(reports, 7);
    week.End();
    EXPECT_THROW(Await(reporting), OperationCanceled);
}

TEST(Clock, LetsWhatItWokeGoThroughOtherThreads) {
    const auto save = [](Clock* clock, int* saved, std::stop_token token) -> Task<> {
        for (;; ++*saved) {
            co_await clock->DelayAsync(1h, token);
            co_await RunInBackground([] {});
            co_await RunAt(Home::Current(), [] {});
        }
    };
    ManualClock clock;
    Latest day({});
    int saved = 0;
    const auto saving = save(&clock, &saved, day.Begin());
    clock.Advance(24h);
    EXPECT_EQ(saved, 24);
    day.End();
    EXPECT_THROW(Await(saving), OperationCanceled);
}

TEST(Sampling, AnswersABurstOncePerPeriodOrWhenItHasComeToRest) {
    ManualClock clock;
    QObject box;
    auto page = std::make_unique<QObject>();
    QStringList sampled, throttled;
    const auto note = [&](QStringList& list) { return [&] { list << box.objectName(); }; };
    QObject::connect(&box, &QObject::objectNameChanged, page.get(), Sampled(250ms, clock, note(sampled)));
    QObject::connect(&box, &QObject::objectNameChanged, page.get(), Throttled(250ms, clock, note(throttled)));
    for (const char* text : {"n", "ni", "nig", "nigh", "night"}) {
        box.setObjectName(text);
        clock.Advance(100ms);
    }
    EXPECT_EQ(sampled, QStringList({"nig"}));
    EXPECT_TRUE(throttled.isEmpty());
    clock.Advance(1s);
    EXPECT_EQ(sampled, QStringList({"nig", "night"}));
    EXPECT_EQ(throttled, QStringList({"night"}));

    box.setObjectName("too late");
    page.reset();
    clock.Advance(1s);
    EXPECT_EQ(sampled.size() + throttled.size(), 3);
}

TEST(ServiceThread, StopsItsWorkWhichMayStillAskThisThread) {
    struct Listener {
        static Task<> ServeAsync(Home owner, QThread* ownersThread, bool* wasAnswered, std::stop_token token) {
            const auto serving = Delay(1h, token);
            co_await serving.Ended();
            *wasAnswered = co_await RunAt(owner, [ownersThread] { return QThread::currentThread() == ownersThread; });
        }
    };
    bool wasAnswered = false;
    {
        ServiceThread thread("listener");
        static_cast<void>(RunAt(thread.Place(), [&, owner = Home::Current(), here = QThread::currentThread()] {
            return Listener::ServeAsync(owner, here, &wasAnswered, thread.Token());
        }));
    }
    EXPECT_TRUE(wasAnswered);
}

TEST(ServiceThread, WaitsForTheQuestionsThatItStillHas) {
    std::optional<ServiceThread> thread(std::in_place, "asked");
    const Home place = thread->Place();
    const Completion<int> answer;
    const auto question = RunAt(place, [answer] { return answer.Awaited(); });
    Await(RunAt(place, [] {}));
    const auto answering =
        RunAt(Home::Current(), [answer] { answer.Set(42); });  // while this thread waits for the other
    thread.reset();
    EXPECT_EQ(Await(question), 42);
    EXPECT_THROW(Await(RunAt(place, [] {})), OperationCanceled);
}

TEST(ServiceThread, GetsTheAnswerOfACoroutineWhoseObjectOwnsIt) {
    struct Server : Object {
        Task<int> AnswerAsync(Completion<> asked, Task<int> answer) {
            asked.Set();
            co_return co_await answer;
        }
        static Task<> AskAsync(Home main, Server* server, Completion<> asked, Task<int> answer,
                               std::atomic<int>* heard) {
            *heard = co_await RunAt(main, [=] { return server->AnswerAsync(asked, answer); });
        }
        ServiceThread thread{"server"};
    };
    const Completion<> asked;
    const Completion<int> answer;
    std::atomic<int> heard = 0;
    auto server = Make<Server>();
    static_cast<void>(RunAt(server->thread.Place(), [=, main = Home::Current(), server = server.get(), heard = &heard] {
        return Server::AskAsync(main, server, asked, answer.Awaited(), heard);
    }));
    Await(asked.Awaited());
    server.reset();
    answer.Set(42);  // ends the last coroutine of the server, which then waits for its thread
    EXPECT_TRUE(Eventually([&] { return heard == 42; }));
}

TEST(Home, NamesWhoWaitsForEver) {
    struct Player {
        static Task<> StoppedAsync(Task<> end) { co_await end; }
    };
    static const auto* const end = new Completion<>;  // keeps the coroutine, which never continues, from being a leak
    static_cast<void>(Player::StoppedAsync(end->Awaited()));
    const auto left = Home::Leave(10ms);
    Home::Declare();
    ASSERT_EQ(left.size(), 1);
    EXPECT_NE(left.front().find("ToolsTest.cpp"), std::string::npos);
    EXPECT_NE(left.front().find("Player::StoppedAsync"), std::string::npos);
}

TEST(Home, IsLeftAfterWhatItsWorkHeld) {
    struct Held {
        ~Held() { *isGone = left->try_acquire_for(50ms) ? -1 : 1; }
        std::binary_semaphore* left;
        std::atomic<int>* isGone;
    };
    std::binary_semaphore left(0);
    std::atomic<int> isGone = 0;
    static_cast<void>(RunInBackground([held = std::make_shared<Held>(&left, &isGone)] {}));
    Home::Leave(2s);
    left.release();
    Home::Declare();
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_EQ(isGone, 1);
}

TEST(Changes, AreToldInOrderAndOutsideTheLock) {
    Changes changes;
    QStringList told;
    const std::function<void(QString)> rename = [&](QString name) {
        Changes::Change change(changes);
        change.Tell([&, name] {
            if (name == "first") rename("third");  // a handler that causes a change of its own
            told << name;
            std::thread([&] { Changes::Change free(changes); }).join();
        });
    };
    {
        Changes::Change change(changes);
        rename("first"), rename("second");
        EXPECT_TRUE(told.isEmpty());
    }
    EXPECT_EQ(told, QStringList({"first", "second", "third"}));
}

TEST(Changes, AreToldAlsoAfterOneThatFailed) {
    Changes changes;
    int failures = 0;
    bool isTold = false, wasFree = false;
    unobservedFailure = [&](const auto&) { ++failures; };
    {
        const auto look = [&](void*) {
            wasFree = std::async(std::launch::async, [&] { Changes::Change change(changes); }).wait_for(1s) ==
                      std::future_status::ready;
        };
        Changes::Change change(changes);
        change.Tell([held = std::shared_ptr<void>(&changes, look)] { throw std::runtime_error("refused"); });
        change.Tell([&] { isTold = true; });
    }
    unobservedFailure = {};
    EXPECT_TRUE(isTold);
    EXPECT_TRUE(wasFree) << "what an announcement held went under the lock";
    EXPECT_EQ(failures, 1);
}
