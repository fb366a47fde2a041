#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Async/Thread.h>

#include <Support/Await.h>

#include <QPointer>
#include <QStringList>

#include <semaphore>

using namespace Async;
using namespace std::chrono_literals;

namespace {

Task<int> SquareAsync(int number) {
    co_return co_await RunInBackground([number] {
        if (number == 13) throw std::runtime_error("unlucky");
        return number * number;
    });
}

class Page : public QObject, public Object {
public:
    static inline int alive = 0;
    Page() { ++alive; }
    ~Page() override { --alive; }

    Task<int> LoadAsync(int items) {
        co_await Delay(1ms);
        co_return loaded += items;
    }
    Task<> RefreshForEverAsync(std::stop_token token) {
        for (;;) co_await Delay(1ms, token);
    }

    int loaded = 0;
    Latest refresh{Token()};
};

/// Remembers on which thread the last object of each kind was destroyed.
template <class Base>
struct Trace : Base, Object {
    static inline std::atomic<QThread*> end = nullptr;
    ~Trace() { end = QThread::currentThread(); }
};
struct Plain {};

}  // namespace

TEST(Task, ContinuesOnTheThreadThatAwaits) {
    const auto trip = [](QThread* home) -> Task<bool> {
        for (int i = 0; i < 1000; ++i) {
            co_await SquareAsync(2);
            if (QThread::currentThread() != home) co_return false;
        }
        co_return true;
    };
    EXPECT_TRUE(Await(trip(QThread::currentThread())));
}

TEST(Task, CanBeAwaitedByMany) {
    const auto plusOne = [](Task<int> task) -> Task<int> { co_return co_await task + 1; };
    const auto shared = SquareAsync(7);
    const auto first = plusOne(shared), second = plusOne(shared);
    EXPECT_EQ(Await(first), 50);
    EXPECT_EQ(Await(second), 50);
}

TEST(Task, HandsOnWhatCannotBeCopied) {
    const auto make = []() -> Task<std::unique_ptr<int>> {
        co_return co_await RunInBackground([] { return std::make_unique<int>(42); });
    };
    EXPECT_EQ(*Await(make()), 42);
    static_assert(!std::is_copy_constructible_v<Task<std::unique_ptr<int>>>, "two would await one result");
}

TEST(Task, DoesNotFillTheStackWhenThousandsEndOneAfterTheOther) {
    const auto after = [](Task<> before) -> Task<> { co_await before; };
    const Completion<> start;
    Task<> last = start.Awaited();
    for (int i = 0; i < 100000; ++i) last = after(last);
    start.Set();
    Await(last);
}

TEST(Task, OfThePoolKeepsOffTheThreadItAsked) {
    const auto ask = [](Home main, Completion<QThread*> place) -> Task<> {
        co_await RunAt(main, [] {});
        place.Set(QThread::currentThread());
    };
    const Completion<QThread*> place;
    Await(RunInBackground([=, main = Home::Current()] { static_cast<void>(ask(main, place)); }));
    EXPECT_NE(Await(place.Awaited()), QThread::currentThread());
}

TEST(Task, ReportsAFailureThatNobodyAwaited) {
    std::atomic<int> reports = 0;
    unobservedFailure = [&](auto) { ++reports; };
    EXPECT_THROW(Await(SquareAsync(13)), std::runtime_error);
    EXPECT_EQ(reports, 0);
    {
        const auto forgotten = SquareAsync(13);
        while (!forgotten.IsDone()) QCoreApplication::processEvents();
    }
    QThreadPool::globalInstance()->waitForDone();
    unobservedFailure = {};
    EXPECT_EQ(reports, 1);
}

TEST(Object, LivesUntilItsCoroutinesHaveFinished) {
    auto page = Make<Page>();
    const auto load = page->LoadAsync(3);
    page.reset();
    EXPECT_EQ(Await(load), 3);
    EXPECT_TRUE(Eventually([] { return Page::alive == 0; }));
}

TEST(Object, EndsItsWorkWhenTheLastOwnerLetsGo) {
    auto page = Make<Page>();
    const auto refresh = page->RefreshForEverAsync(page->refresh.Begin());
    page.reset();
    EXPECT_THROW(Await(refresh), OperationCanceled);
    EXPECT_TRUE(Eventually([] { return Page::alive == 0; }));
}

TEST(Object, BeginsNothingMoreWhenItIsAboutToGo) {
    auto page = Make<Page>();
    const QPointer listener = page.get();  // signals still reach it
    page.reset();
    ASSERT_TRUE(listener);
    const auto load = listener->LoadAsync(3);
    EXPECT_TRUE(Eventually([] { return Page::alive == 0; }));
    EXPECT_THROW(Await(load), OperationCanceled);
}

TEST(Object, GoesOnItsOwnThreadWhoeverLetsGoLast) {
    const auto letGo = [](auto object) { return RunInBackground([object = std::move(object)] {}); };
    Await(letGo(Make<Trace<Plain>>()));
    Await(letGo(Make<Trace<QObject>>()));
    EXPECT_TRUE(Eventually([] { return Trace<Plain>::end && Trace<QObject>::end; }));
    EXPECT_EQ(Trace<Plain>::end, QThread::currentThread());
    EXPECT_EQ(Trace<QObject>::end, QThread::currentThread());
}

TEST(Object, MayOutliveItsThread) {
    auto thread = std::make_unique<ServiceThread>("short");
    auto page = Await(RunAt(thread->Place(), [] { return Make<Page>(); }));
    thread.reset();
    page.reset();
    EXPECT_EQ(Page::alive, 0);
}

TEST(Cancellation, EndsAWaitFromAnotherThread) {
    std::stop_source stop;
    const auto wait = Delay(1h, stop.get_token()), end = Stopped(stop.get_token());
    Await(Delay(1ms));
    EXPECT_FALSE(end.IsDone());
    const auto stopping = RunInBackground([stop]() mutable { return stop.request_stop(); });
    EXPECT_THROW(Await(wait), OperationCanceled);
    EXPECT_THROW(Await(end), OperationCanceled);
    EXPECT_TRUE(Await(stopping));
}

TEST(Cancellation, EndsAWaitWhoseSenderIsGone) {
    auto sender = std::make_unique<QObject>();
    const auto wait = Emitted(sender.get(), &QObject::objectNameChanged);
    sender.reset();
    EXPECT_THROW(Await(wait), OperationCanceled);
}

TEST(Cancellation, DropsAnAnswerThatWasGivenUp) {
    std::binary_semaphore answer(0);
    QStringList shown;
    const auto search = [](QStringList* shown, QString text, std::binary_semaphore* answer, std::stop_token) -> Task<> {
        *shown << co_await RunInBackground([text, answer] {
            answer->acquire();
            return text;
        });
    };
    Latest latest({});
    const auto old = search(&shown, "old", &answer, latest.Begin());
    answer.release();
    QThreadPool::globalInstance()->waitForDone();  // the old answer is on its way to this thread
    answer.release();
    Await(search(&shown, "new", &answer, latest.Begin()));
    EXPECT_THROW(Await(old), OperationCanceled);
    EXPECT_EQ(shown, QStringList("new"));
}

TEST(Cancellation, DropsAFailureThatWasGivenUp) {
    const auto search = [](Task<int> request, bool* isShown, std::stop_token) -> Task<> {
        try {
            co_await request;
        } catch (const std::runtime_error&) {
            *isShown = true;
        }
    };
    std::binary_semaphore answer(0);
    const auto request = RunInBackground([answer = &answer]() -> int {
        answer->acquire();
        throw std::runtime_error("13");
    });
    Latest latest({});
    bool isShown = false;
    const auto old = search(request, &isShown, latest.Begin());
    latest.End();
    answer.release();
    EXPECT_THROW(Await(old), OperationCanceled);
    EXPECT_FALSE(isShown);
}

TEST(Cancellation, LeavesTheCleanUpUndisturbed) {
    const auto play = [](QStringList* log, std::stop_token token) -> Task<> {
        const auto playing = Delay(1h, token);
        co_await playing.Ended();
        co_await Delay(1ms);
        *log << "last position sent";
        co_await Delay(1ms);
        *log << "session closed";
        co_await playing;
    };
    Latest player({});
    QStringList log;
    const auto playing = play(&log, player.Begin());
    player.End();
    EXPECT_THROW(Await(playing), OperationCanceled);
    EXPECT_EQ(log, QStringList({"last position sent", "session closed"}));
}

TEST(Delay, EndsNeitherEarlyNorNever) {
    QElapsedTimer time;
    time.start();
    Await(Delay(777ms));  // a coarse timer takes off up to 5 %
    EXPECT_GE(time.elapsed(), 777);
    Await(Delay(-5ms));

    std::stop_source stop;
    const auto long_ = Delay(4294967300ms, stop.get_token());  // 4 ms more than 32 bits hold
    Await(Delay(20ms));
    EXPECT_FALSE(long_.IsDone());
    stop.request_stop();
    EXPECT_THROW(Await(long_), OperationCanceled);
}

TEST(Emitted, ContinuesAfterTheSignalSoThatItsSenderCanGo) {
    auto* sender = new QObject;
    const QPointer alive(sender);
    const auto use = [](QObject* raw) -> Task<> {
        const std::unique_ptr<QObject> sender(raw);
        co_await Emitted(sender.get(), &QObject::objectNameChanged);
    };
    const auto using_ = use(sender);
    sender->setObjectName("ready");
    EXPECT_TRUE(alive);
    Await(using_);
    EXPECT_FALSE(alive);
}

TEST(Lock, LetsOneAtATimeThroughInOrder) {
    Lock lock;
    QString order;
    std::stop_source impatient;
    const auto pass = [](Lock* lock, QString* order, QChar name, std::stop_token token) -> Task<> {
        const auto turn = co_await lock->Obtain(token);
        *order += name;
        co_await Delay(1ms);
        *order += name;
    };
    const auto first = pass(&lock, &order, 'a', {}), second = pass(&lock, &order, 'b', impatient.get_token()),
               third = pass(&lock, &order, 'c', {});
    impatient.request_stop();
    EXPECT_THROW(Await(second), OperationCanceled);
    Await(first), Await(third);
    EXPECT_EQ(order, "aacc");
}

TEST(Lock, PassesOverThousandsWhoGaveUp) {
    Lock lock;
    std::stop_source impatient;
    auto turn = Await(lock.Obtain());
    std::vector<Task<Lock::Turn>> waiting;
    for (int i = 0; i < 10000; ++i) waiting.push_back(lock.Obtain(impatient.get_token()));
    auto last = lock.Obtain();
    impatient.request_stop();
    turn.reset();
    turn = Await(std::move(last));
    turn.reset();
    EXPECT_THROW(Await(lock.Obtain(impatient.get_token())), OperationCanceled);  // free, but given up before
    EXPECT_TRUE(Eventually([&] { return waiting.back().IsDone(); }));
}
