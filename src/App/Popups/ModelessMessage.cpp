#include "ModelessMessage.h"

#include <algorithm>

namespace Tavu {

std::shared_ptr<ModelessMessageDataSource> ModelessMessageDataSource::CreateToast(MessageType type,
                                                                                  const QString& message,
                                                                                  std::chrono::milliseconds timeout,
                                                                                  const std::shared_ptr<List>& owner,
                                                                                  Async::Clock& clock) {
    const auto isError = [](const auto& waiting) { return waiting->IsError(); };
    const auto same = std::ranges::find(*owner, message, &ModelessMessageDataSource::Message);
    auto toast = same == owner->end() ? Async::Make<ModelessMessageDataSource>(type, message) : *same;
    if (same == owner->end()) {
        while (owner->Count() >= MostToasts) {  // the first one is being read
            const auto dropped = std::find_if_not(owner->begin() + 1, owner->end(), isError);
            owner->Remove(dropped == owner->end() ? 1 : int(dropped - owner->begin()));
        }
        toast->owner_ = owner;
        const auto next = std::find_if_not(owner->begin() + std::min(1, owner->Count()), owner->end(), isError);
        owner->Insert(type == MessageType::Error ? int(next - owner->begin()) : owner->Count(), {toast});
    }
    const auto now = clock.Uptime();
    toast->timeout_ = timeout;
    toast->begin_ = now;
    auto turn = now;
    const std::vector<std::shared_ptr<ModelessMessageDataSource>> toasts(owner->begin(), owner->end());
    for (const auto& shown : toasts) {  // all of them, since the user may have closed some
        shown->begin_ = shown == toasts.front() ? std::min(shown->begin_, now) : turn;
        turn = std::max<std::chrono::milliseconds>(now, shown->begin_ + ReadingTime);
        shown->CloseAfter((shown == toasts.back() ? shown->begin_ + shown->timeout_ : turn) - now, clock);
    }
    return toast;
}

/// Replaces the time that was set before.
void ModelessMessageDataSource::CloseAfter(std::chrono::milliseconds time, Async::Clock& clock) {
    static_cast<void>(CloseAfterAsync(clock.DelayAsync(time, closing_.Begin())));
}

void ModelessMessageDataSource::Close() {
    const auto owner = owner_.lock();
    if (!owner) {
        SetProperty(message_, {}, &ModelessMessageDataSource::messageChanged);
        return;
    }
    for (int row = owner->Count() - 1; row >= 0; --row)
        if ((*owner)[row].get() == this) owner->Remove(row);
}

Async::Task<> ModelessMessageDataSource::CloseAfterAsync(Async::Task<> time) {
    co_await time;
    Close();
}

}  // namespace Tavu
