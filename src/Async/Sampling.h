#pragma once

#include "Scope.h"

namespace Async {

namespace Detail {

/// What a signal triggers after a pause. The slot owns it, so it ends with the connection.
struct Reaction {
    std::function<void()> react;
    Latest pause{{}};
    bool isDue = false;

    static Task<> Follow(Task<> pause, std::weak_ptr<Reaction> reaction) {
        co_await pause;
        if (const auto due = reaction.lock()) {
            due->isDue = false;
            due->react();
        }
    }
};

}  // namespace Detail

/// A slot for a signal that is emitted in bursts: calls `react` once for all emissions of a period, at its end. Like
/// every receiver of a signal, `react` reads the present value.
///
///     connect(manager, &ServerManager::changed, this, Sampled(250ms, clock, [this] { Save(); }));
inline auto Sampled(std::chrono::milliseconds period, Clock& clock, std::function<void()> react) {
    return [period, &clock, reaction = std::make_shared<Detail::Reaction>(std::move(react))] {
        if (std::exchange(reaction->isDue, true)) return;
        static_cast<void>(Detail::Reaction::Follow(clock.DelayAsync(period, reaction->pause.Begin()), reaction));
    };
}

/// The same for a signal of which only the last emission counts: calls `react` when `pause` has passed without another
/// one.
///
///     connect(searchBox, &SearchBox::textChanged, this, Throttled(750ms, clock, [this] { Search(); }));
inline auto Throttled(std::chrono::milliseconds pause, Clock& clock, std::function<void()> react) {
    return [pause, &clock, reaction = std::make_shared<Detail::Reaction>(std::move(react))] {
        static_cast<void>(Detail::Reaction::Follow(clock.DelayAsync(pause, reaction->pause.Begin()), reaction));
    };
}

}  // namespace Async
