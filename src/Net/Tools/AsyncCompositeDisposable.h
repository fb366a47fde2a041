#pragma once

#include <Async/Task.h>

#include <functional>
#include <map>
#include <optional>

namespace TavuNet {

/// The steps that take something down, in the order in which they were added. One that returns a task is over before
/// the next begins. For one thread.
class AsyncCompositeDisposable : public Async::Object {
public:
    enum class Entry : int {};

    template <class Step>
    Entry Add(Step step) {
        const auto entry = Entry(added_++);
        steps_[entry] = [step]() mutable -> std::optional<Async::Task<>> {
            if constexpr (!std::is_void_v<std::invoke_result_t<Step&>>) return step();
            else return step(), std::nullopt;
        };
        return entry;
    }

    /// Takes a step out without running it; false when it is gone already.
    bool Remove(Entry entry) { return steps_.erase(entry) > 0; }

    /// Runs the steps and forgets them. One that fails ends this, and those behind it stay for the next time.
    Async::Task<> ClearAsync() {
        while (!steps_.empty()) {
            const auto step = steps_.extract(steps_.begin());
            if (const auto task = step.mapped()()) co_await *task;
        }
    }

private:
    std::map<Entry, std::function<std::optional<Async::Task<>>()>> steps_;
    int added_ = 0;
};

}  // namespace TavuNet
