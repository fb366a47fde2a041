#include <Foundation/Operations/CancellableAsyncOperation.h>

#include <Support/Await.h>

using Tavu::CancellableAsyncOperation;
using Tavu::MostRecentlyCalledCancellableAsyncOperation;

namespace {

/// Work that ends when the test says so, whatever its token says.
struct Work {
    Async::Completion<QString> end;
    std::stop_token token;
    bool hasBegun = false;

    Async::Task<QString> Begin(std::stop_token stop = {}) {
        hasBegun = true;
        token = std::move(stop);
        return end.Awaited();
    }
};

template <class T>
bool IsCanceled(const Async::Task<T>& task) {
    try {
        Await(task);
        return false;
    } catch (const Async::OperationCanceled&) {
        return true;
    }
}

struct CancellableAsyncOperationTest : testing::Test {
    auto Call(Work& work) {
        return load.RunAsync([&work](std::stop_token token) { return work.Begin(std::move(token)); });
    }

    CancellableAsyncOperation load{std::stop_token()};
    Work a, b, c;
};

struct MostRecentlyCalledTest : testing::Test {
    auto Call(Work& work) {
        return shift.RunAsync([&work] { return work.Begin(); });
    }

    MostRecentlyCalledCancellableAsyncOperation shift{std::stop_token()};
    Work a, b, c;
};

}  // namespace

TEST_F(CancellableAsyncOperationTest, RunsTheNewestWhenTheLastHasStopped) {
    const auto callA = Call(a), callB = Call(b);
    EXPECT_TRUE(a.token.stop_requested());
    const auto callC = Call(c);
    QCoreApplication::processEvents();
    EXPECT_FALSE(b.hasBegun || c.hasBegun) << "the first still runs";

    a.end.Set("late");
    EXPECT_TRUE(Eventually([&] { return c.hasBegun; }));
    EXPECT_FALSE(b.hasBegun || c.token.stop_requested());
    c.end.Set("c");
    EXPECT_EQ(Await(callC), "c");
    EXPECT_TRUE(IsCanceled(callA) && IsCanceled(callB));
}

TEST_F(CancellableAsyncOperationTest, FailsWithTheLastWhenThatFailsInsteadOfStopping) {
    const auto callA = Call(a), callB = Call(b);
    a.end.Fail(std::make_exception_ptr(std::runtime_error("a")));
    EXPECT_THROW(Await(callB), std::runtime_error);
    EXPECT_TRUE(IsCanceled(callA));
    EXPECT_FALSE(b.hasBegun);

    const auto callC = Call(c);
    c.end.Fail(std::make_exception_ptr(std::runtime_error("c")));
    EXPECT_THROW(Await(callC), std::runtime_error);
    EXPECT_FALSE(Call(b).IsDone());
    EXPECT_TRUE(b.hasBegun) << "what is over harms nobody";
    b.end.Set("b");
}

TEST_F(MostRecentlyCalledTest, RunsTheLastOfThoseThatWaited) {
    EXPECT_FALSE(shift.IsRunning());
    const auto callA = Call(a), callB = Call(b), callC = Call(c);
    EXPECT_TRUE(IsCanceled(callB));
    EXPECT_FALSE(b.hasBegun || c.hasBegun);

    a.end.Fail(std::make_exception_ptr(std::runtime_error("a")));
    EXPECT_THROW(Await(callA), std::runtime_error);
    EXPECT_TRUE(Eventually([&] { return c.hasBegun; })) << "the failure is that of the first alone";
    EXPECT_TRUE(shift.IsRunning());
    c.end.Set("c");
    EXPECT_EQ(Await(callC), "c");
    EXPECT_FALSE(shift.IsRunning());
}

TEST_F(MostRecentlyCalledTest, NeverRunsAnOlderCallAfterANewerOne) {
    const auto callA = Call(a), callB = Call(b);
    a.end.Set("a");  // the turn is on its way to b when c comes
    const auto callC = Call(c);
    EXPECT_TRUE(IsCanceled(callB));
    EXPECT_FALSE(b.hasBegun);
    EXPECT_EQ(Await(callA), "a");
    EXPECT_TRUE(Eventually([&] { return c.hasBegun; }));
    c.end.Set("c");
    EXPECT_EQ(Await(callC), "c");
}
