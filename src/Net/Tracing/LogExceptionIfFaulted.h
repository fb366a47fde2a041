#pragma once

#include <Async/Task.h>

#include <concepts>
#include <source_location>

namespace TavuNet {

namespace Detail {

void LogUnobserved(const std::exception_ptr& exception, const std::source_location& caller);

}  // namespace Detail

/// For work that is started and left: `LogExceptionIfFaulted(LoadAsync(section));` What goes wrong in it is logged and
/// reported; a cancellation is not.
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

/// The same for what is over at once, so that whoever calls many is stopped by none:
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
