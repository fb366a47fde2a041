#include <Async/Completion.h>
#include <Net/TavuException.h>
#include <Net/Tools/Cancellation.h>

#include <Support/Await.h>

using namespace TavuNet;

namespace {

const auto canceled = std::make_exception_ptr(Async::OperationCanceled());
const auto refused = std::make_exception_ptr(std::runtime_error("refused"));

std::exception_ptr Wrapped(const std::exception_ptr& inner) {
    return std::make_exception_ptr(TavuException("The request failed", inner));
}

/// What is left of the failure.
template <class Ignore>
std::exception_ptr Left(const std::exception_ptr& failure, Ignore ignore) {
    const Async::Completion<> task;
    task.Fail(failure);
    try {
        Await(ignore(task.Awaited()));
    } catch (...) {
        return std::current_exception();
    }
    return nullptr;
}

}  // namespace

TEST(Cancellation, IsRecognisedInsideOurErrors) {
    const auto timedOut = Wrapped(std::make_exception_ptr(TimeoutException()));
    const auto ignoreCancellation = [](auto task) { return AwaitAndIgnoreCancellation(task); };
    const auto ignoreBoth = [](auto task) { return AwaitAndIgnoreCancellationOrTimeout(task); };
    for (const auto& failure : {canceled, Wrapped(canceled), Wrapped(Wrapped(canceled))}) {
        EXPECT_FALSE(Left(failure, ignoreCancellation));
        EXPECT_FALSE(Left(failure, ignoreBoth));
    }
    EXPECT_EQ(Left(timedOut, ignoreCancellation), timedOut);
    EXPECT_FALSE(Left(timedOut, ignoreBoth));
    for (const auto& failure : {refused, Wrapped(refused), Wrapped(timedOut), Wrapped(nullptr)}) {
        EXPECT_EQ(Left(failure, ignoreCancellation), failure);
        EXPECT_EQ(Left(failure, ignoreBoth), failure);
    }
}
