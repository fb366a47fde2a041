#pragma once

#include <Async/Task.h>

#include <QObject>

#include <concepts>
#include <functional>

namespace Platform {

/// Connects like `QObject::connect`, but keeps listeners independent of each other: an exception in `function` is
/// reported as a failure that nobody awaited, and the other listeners still receive the signal.
///
///     Listen(EventManager::Current(), &EventManager::itemRated, this, &HomePageDataSource::OnItemRated);
template <class Sender, class Signal, class Context, class Function>
QMetaObject::Connection Listen(const Sender* sender, Signal signal, Context* context, Function function,
                               Qt::ConnectionType type = Qt::AutoConnection) {
    if constexpr (std::is_member_function_pointer_v<Function>) {
        return Listen(sender, signal, context, std::bind_front(function, context), type);
    } else {
        // Qt leaves out the signal's last arguments until `requires` accepts the rest.
        auto independent = [function = std::move(function)]<class... Arguments>(Arguments&&... arguments) mutable
            requires std::invocable<Function&, Arguments...>
        {
            try {
                function(std::forward<Arguments>(arguments)...);
            } catch (...) {
                Async::unobservedFailure(std::current_exception());
            }
        };
        return QObject::connect(sender, signal, context, std::move(independent), type);
    }
}

}  // namespace Platform
