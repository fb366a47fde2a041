#include <Async/Changes.h>
#include <Async/Scope.h>
#include <Async/Thread.h>
#include <Async/Together.h>

#include <Support/Await.h>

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
    const auto fail = []() -> Task<> { co_await Delay(1ms); throw std::runtime_error("refused"); };
    const auto slow = Delay(10ms);
    EXPECT_EQ(Await(First(slow, fail())), 1);
    EXPECT_THROW(Await(All(std::vector{fail(), slow})), std::runtime_error);
    EXPECT_TRUE(slow.IsDone());
}

TEST(Scope, EndsWithWhatIsAroundItAndAfterItsTime) {
    std::optional<Scope> page(std::in_place, std::stop_token());
    Scope visit(page->Token()), request(page->Token());
    TurnedClock clock;
    request.EndAfter(10s, clock);
    clock.Turn(9s);
    EXPECT_FALSE(request.Token().stop_requested());
    clock.Turn(1s);
    EXPECT_TRUE(request.Token().stop_requested());
    EXPECT_FALSE(visit.Token().stop_requested());
    page.reset();
    EXPECT_TRUE(visit.Token().stop_requested());
}

TEST(Clock, TurnsThroughAWeekInAMoment) {
    const auto report = [](Clock* clock, int* reports, std::stop_token token) -> Task<> {
        for (;; ++*reports) co_await clock->DelayAsync(24h, token);
    };
    TurnedClock clock;
    Latest week({});
    int reports = 0;
    const auto reporting = report(&clock, &reports, week.Begin());
    clock.Turn(7 * 24h);
    EXPECT_EQ(reports, 7);
    week.End();
    EXPECT_THROW(Await(reporting), OperationCanceled);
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

TEST(Home, NamesWhoWaitsForEver) {
    struct Player {
        static Task<> StoppedAsync(Task<> end) { co_await end; }
    };
    const Completion<> end;
    const auto wait = Player::StoppedAsync(end.Awaited());
    const auto left = Home::Leave(10ms);
    Home::Declare();
    end.Set();
    Await(wait);
    ASSERT_EQ(left.size(), 1);
    EXPECT_NE(left.front().find("Player::StoppedAsync"), std::string::npos);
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
