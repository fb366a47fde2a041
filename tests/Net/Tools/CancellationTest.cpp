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

/// The exception that `AwaitAndIgnoreCancellation` still throws; null for a cancellation.
std::exception_ptr Left(const std::exception_ptr& failure) {
    const Async::Completion<> task;
    task.Fail(failure);
    try {
        Await(AwaitAndIgnoreCancellation(task.Awaited()));
    } catch (...) {
        return std::current_exception();
    }
    return nullptr;
}

}  // namespace

TEST(Cancellation, IsRecognisedInsideOurErrors) {
    const auto timedOut = Wrapped(std::make_exception_ptr(TimeoutException()));
    for (const auto& failure : {canceled, Wrapped(canceled), Wrapped(Wrapped(canceled))}) EXPECT_FALSE(Left(failure));
    for (const auto& failure : {refused, timedOut, Wrapped(refused), Wrapped(nullptr)})
        EXPECT_EQ(Left(failure), failure);
    EXPECT_TRUE(IsTimeoutException(timedOut));
    for (const auto& failure : {canceled, refused, Wrapped(refused), Wrapped(timedOut), Wrapped(nullptr)})
        EXPECT_FALSE(IsTimeoutException(failure));
}
