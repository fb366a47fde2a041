#pragma once

#include <Async/Task.h>

#include <concepts>
#include <source_location>

namespace TavuNet {

namespace Detail {

void LogUnobserved(const std::exception_ptr& exception, const std::source_location& caller);

}  // namespace Detail

/// For a task that nobody awaits: `LogExceptionIfFaulted(LoadAsync(section));` Its failure is logged and reported; a
/// cancellation is not.
template <class T>
void LogExceptionIfFaulted(Async::Task<T> task, std::source_location caller = std::source_location::current()) {
    const auto observe = [](Async::Task<T> task, std::source_location caller) -> Async::Task<> {
        try {
            static_cast<void>(co_await task);
        } catch (...) {
            Detail::LogUnobserved(std::current_exception(), caller);
        }
    };
    static_cast<void>(observe(std::move(task), caller));
}

/// The same for a function that returns at once, so that one failure does not keep the caller from calling the next:
/// `LogExceptionIfThrown([&] { facet->OnPageActivated(); });`
template <std::invocable Function>
void LogExceptionIfThrown(const Function& function, std::source_location caller = std::source_location::current()) {
    try {
        function();
    } catch (...) {
        Detail::LogUnobserved(std::current_exception(), caller);
    }
}

}  // namespace TavuNet
