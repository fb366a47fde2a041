#include "QueueNeighbours.h"

#include "VideoPlayback.h"

#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The indexes of the previous and the next item. An item that was removed from the queue keeps playing, while the
/// queue has already selected the one after it. Then the neighbours are those in the last version of the queue that
/// contains the item.
std::optional<std::pair<std::ptrdiff_t, std::ptrdiff_t>> FindNeighbours(const VideoPlayerPageDataSource& data,
                                                                        const PlayQueue& queue) {
    if (!data.GetItem()) return std::nullopt;  // the page has just opened, and its item is yet to be loaded
    const auto& items = queue.GetContainer()->Children();
    const auto find = [&](std::optional<int> id) {
        return std::ranges::find(items, id, &TavuItem::PlayQueueItemId) - items.begin();
    };
    const auto playing = data.GetItem()->PlayQueueItemId();
    const auto& known = data.GetPlayQueue();
    if (playing && known && known->IsSameAs(queue) && find(playing) == std::ssize(items)) {
        std::ptrdiff_t before = -1;
        for (const auto& item : known->GetContainer()->Children()) {
            if (item->PlayQueueItemId() == playing) return std::pair(before, before + 1);
            if (const auto place = find(item->PlayQueueItemId()); place < std::ssize(items)) before = place;
        }
    }
    const auto id = queue.SelectedItemId();
    if (!id || find(id) == std::ssize(items)) return std::nullopt;  // entries without ids cannot be told apart
    return std::pair(find(id) - 1, find(id) + 1);
}

}  // namespace

std::shared_ptr<PlayQueue> GetCurrentQueue(const VideoPlayerPageDataSource& data) {
    auto* manager = ApplicationPlayQueueManager::Current();  // gone when the application ends while a film opens
    return manager ? manager->GetPlayQueue(data.ContextualMediaType()) : nullptr;
}

PlayQueue::Item GetNeighbour(const VideoPlayerPageDataSource& data, const std::shared_ptr<PlayQueue>& queue,
                             int distance) {
    const auto neighbours = queue ? FindNeighbours(data, *queue) : std::nullopt;
    if (!neighbours) return nullptr;
    const auto& items = queue->GetContainer()->Children();
    if (distance < 0 ? neighbours->first < 0 : neighbours->second >= std::ssize(items)) return nullptr;
    const auto place = distance < 0 ? neighbours->first + distance + 1 : neighbours->second + distance - 1;
    return items[std::size_t(std::clamp<std::ptrdiff_t>(place, 0, std::ssize(items) - 1))];
}

bool CanSkip(const VideoPlayerPageDataSource& data, int direction) {
    const auto& skip = direction > 0 ? data.Options().skipNext : data.Options().skipPrevious;
    return skip ? skip->isPossible() : GetNeighbour(data, GetCurrentQueue(data), direction) != nullptr;
}

Async::Task<TavuContainer::Items> GetPostPlaySuggestionsAsync(PlayQueue::Item next, std::stop_token token) {
    try {
        const QString address = QStringLiteral("/hubs/metadata/%1/postplay").arg(next->Get("ratingKey"));
        const auto container = co_await TavuClient::FromItem(*next)->GetContainerAsync(address, token);
        TavuContainer::Items items;
        for (const auto& hub : container->Children()) {
            if (hub->Get<int>("more") != 1) continue;
            for (const auto& entry : hub->HubItems())
                if (entry.item) items.push_back(entry.item);
            break;
        }
        co_return items;
    } catch (const TavuException&) {
        videoLog.Failed("getting post-play suggestions");
        co_return {};
    }
}

}  // namespace Tavu
