#include "ModelessMessage.h"

namespace Tavu {

std::shared_ptr<ModelessMessageDataSource> ModelessMessageDataSource::CreateToast(MessageType type,
                                                                                  const QString& message,
                                                                                  std::chrono::milliseconds timeout,
                                                                                  const std::shared_ptr<List>& owner,
                                                                                  Async::Clock& clock) {
    while (owner->Count() >= MostToasts) owner->Remove(0);
    auto toast = Async::Make<ModelessMessageDataSource>(type, message);
    toast->owner_ = owner;
    owner->Append(toast);
    static_cast<void>(toast->CloseAfterAsync(clock.DelayAsync(timeout, toast->Token())));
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

Async::Task<> ModelessMessageDataSource::CloseAfterAsync(Async::Task<> time) {
    co_await time;
    Close();
}

}  // namespace Tavu
