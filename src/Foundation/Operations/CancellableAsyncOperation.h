#pragma once

#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Net/Tools/Cancellation.h>

namespace Tavu {

/// For loads of which the newest counts and no two may run at once: a call ends the one before, waits until that has
/// stopped, and begins. Where they may overlap, `Async::Latest` is enough.
///
///     co_await load_.RunAsync([this, section](std::stop_token token) { return LoadAsync(section, token); });
class CancellableAsyncOperation {
public:
    /// The end of `around` ends the operation, too.
    explicit CancellableAsyncOperation(std::stop_token around) : newest_(std::move(around)) {}

    /// Ends as its operation does, or with a cancellation as soon as a newer call has come. When the operation before
    /// fails instead of stopping, this call fails with it and begins nothing.
    template <class Begin>
    std::invoke_result_t<Begin, std::stop_token> RunAsync(Begin begin) {
        const std::stop_token token = newest_.Begin();
        const Failure before = std::exchange(failure_, std::make_shared<std::exception_ptr>());
        return Run(lock_.Obtain(token), before, std::move(begin), failure_, token);
    }

private:
    /// Why an operation failed that was asked to stop.
    using Failure = std::shared_ptr<std::exception_ptr>;

    template <class Begin>
    static std::invoke_result_t<Begin, std::stop_token> Run(Async::Task<Async::Lock::Turn> turn, Failure before,
                                                            Begin begin, Failure failure, std::stop_token token) {
        const auto held = co_await std::move(turn);
        if (*before) std::rethrow_exception(*before);
        auto operation = begin(token);
        co_await operation.Ended();
        if (token.stop_requested()) *failure = FailureOf(operation);
        Async::ThrowIfCanceled(token);
        co_return co_await std::move(operation);
    }

    /// None for a cancellation.
    template <class T>
    static std::exception_ptr FailureOf(const Async::Task<T>& task) {
        try {
            static_cast<void>(task.Get());
        } catch (...) {
            const auto failure = std::current_exception();
            return TavuNet::IsOperationCanceledException(failure) ? nullptr : failure;
        }
        return nullptr;
    }

    Async::Latest newest_;
    Async::Lock lock_;
    Failure failure_ = std::make_shared<std::exception_ptr>();
};

/// For changes that must run to their end, one at a time, of which only the last one asked for is worth making: of the
/// calls that come while one runs, the newest waits and all others are cancelled.
class MostRecentlyCalledCancellableAsyncOperation {
public:
    /// The end of `around` cancels the call that waits.
    explicit MostRecentlyCalledCancellableAsyncOperation(std::stop_token around) : waiting_(std::move(around)) {}

    template <class Begin>
    std::invoke_result_t<Begin> RunAsync(Begin begin) {
        return Run(lock_.Obtain(waiting_.Begin()), std::move(begin), calls_);
    }

    /// Whether a call runs or waits.
    bool IsRunning() const { return calls_.use_count() > 1; }

private:
    template <class Begin>
    static std::invoke_result_t<Begin> Run(Async::Task<Async::Lock::Turn> turn, Begin begin, std::shared_ptr<int>) {
        const auto held = co_await std::move(turn);
        co_return co_await begin();
    }

    Async::Latest waiting_;
    Async::Lock lock_;
    std::shared_ptr<int> calls_ = std::make_shared<int>();  ///< each call keeps it
};

}  // namespace Tavu
