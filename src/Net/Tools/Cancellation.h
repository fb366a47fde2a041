#pragma once

#include <Async/Task.h>

namespace TavuNet {

/// Whether `exception` is a cancellation, or a `TavuException` with a cancellation among its inner exceptions.
bool IsOperationCanceledException(const std::exception_ptr& exception);

/// Whether `exception` is a `TavuException` around a `TimeoutException`.
bool IsTimeoutException(const std::exception_ptr& exception);

/// Waits for `task` and treats its cancellation as a normal end.
template <class T>
Async::Task<> AwaitAndIgnoreCancellation(Async::Task<T> task) {
    try {
        co_await task;
    } catch (...) {
        if (!IsOperationCanceledException(std::current_exception())) throw;
    }
}

}  // namespace TavuNet
