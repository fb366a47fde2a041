#include "ModelessMessage.h"

#include "Dialogs.h"

#include <Async/Scope.h>
#include <Async/Together.h>

#include <algorithm>

namespace Tavu {

std::shared_ptr<ModelessMessageDataSource> ModelessMessageDataSource::CreateToast(MessageType type,
                                                                                  const QString& message,
                                                                                  std::chrono::milliseconds timeout,
                                                                                  const std::shared_ptr<List>& owner,
                                                                                  Async::Clock& clock) {
    if (owner->Count() == MostToasts) {
        const auto oldest = std::ranges::find_if_not(*owner, [](const auto& shown) { return shown->IsError(); });
        owner->Remove(oldest == owner->end() ? 0 : int(oldest - owner->begin()));
    }
    auto toast = Async::Make<ModelessMessageDataSource>(type, message);
    toast->owner_ = owner;
    owner->Append(toast);
    static_cast<void>(toast->CloseAfterAsync(timeout, &clock, toast->Token()));
    return toast;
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

Async::Task<> ModelessMessageDataSource::CloseAfterAsync(std::chrono::milliseconds time, Async::Clock* clock,
                                                         std::stop_token token) {
    for (bool isOver = false; !isOver;) {
        const Async::Scope wait(token);
        const auto delay = clock->DelayAsync(time, wait.Token());
        if (auto* dialogs = Dialogs::Current())
            co_await Async::First(delay, Async::Emitted(dialogs, &Dialogs::currentChanged, wait.Token()));
        else co_await delay;
        isOver = delay.IsDone() && !(Dialogs::Current() && Dialogs::Current()->Shown());
    }
    Close();
}

}  // namespace Tavu
