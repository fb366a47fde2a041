#include "DeletedSongs.h"

#include <Foundation/Library/ItemKeys.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

bool DeletedSongs::Contains(const Item& song) const {
    return song && std::ranges::any_of(items_, [&](const Item& item) { return IsGoneWith(*song, *item); });
}

void DeletedSongs::Forget(const Item& heard) {
    if (Contains(heard)) return;
    for (const Item& item : std::vector(items_)) LogExceptionIfFaulted(ForgetAsync(item));
}

Async::Task<> DeletedSongs::ForgetAsync(Item item) {
    co_await queues_.ForgetAsync(MediaType::Music, item);
    const auto queue = queues_.GetPlayQueue(MediaType::Music);
    const auto isLeft = [&](const auto& song) { return IsGoneWith(*song, *item); };
    if (!queue || std::ranges::none_of(queue->GetContainer()->Children(), isLeft)) std::erase(items_, item);
}

}  // namespace Tavu
