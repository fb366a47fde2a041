#include "LocalPlayQueues.h"

#include <Foundation/Library/StreamSelection.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/SavedItems.h>

#include <QRandomGenerator>

#include <algorithm>
#include <map>
#include <random>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::string_view seedName = "playQueueShuffleSeed";

/// Gets each key once, in the present order. Children with equal keys keep their order.
template <class GetKey>
void SortChildren(TavuContainer& queue, GetKey getKey) {
    std::multimap<int, std::shared_ptr<TavuItem>> sorted;
    for (const auto& child : queue.Children()) sorted.emplace(getKey(*child), child);
    std::ranges::transform(sorted, queue.Children().begin(), [](const auto& entry) { return entry.second; });
}

void BeginWithSelectedItem(TavuContainer& queue) {
    auto& items = queue.Children();
    const auto id = queue.Get<std::optional<int>>("playQueueSelectedItemID");
    const auto selected = std::ranges::find(items, id, &TavuItem::PlayQueueItemId);
    if (!id || selected == items.end() || selected == items.begin()) return;
    std::rotate(items.begin(), selected, selected + 1);
    queue.Delete(seedName);
}

/// Null for an item that we created ourselves and whose server is no longer known.
std::shared_ptr<TavuItem> CopyOf(const TavuItem& item) {
    if (!item.SourceDocument()) return ToItem(ToState(item));
    const auto copy = item.ReadItem(item.SourceElement());
    static_cast<PropertyContainer&>(*copy) = item;
    copy->addressParameters = item.addressParameters;
    copy->isDetailedItem = item.isDetailedItem;
    return copy;
}

std::shared_ptr<TavuContainer> NextVersion(const TavuContainer& queue, TavuContainer::Items items) {
    const auto next = std::make_shared<TavuContainer>(queue, std::move(items));
    if (const auto version = queue.Get<std::optional<int>>("playQueueVersion"))
        next->Set("playQueueVersion", *version + 1);
    return next;
}

}  // namespace

bool IsUnseenSpecial(const TavuItem& item) {
    return item.IsEpisodeItem() && item.Get("parentIndex") == "0" &&
           GetItemWatchedStatus(item) == ItemWatchedStatus::Unwatched;
}

std::shared_ptr<TavuContainer> CreateLocalPlayQueue(const TavuContainer& source,
                                                    const std::shared_ptr<TavuItem>& selectedItem,
                                                    LocalPlayQueueOrder order, const Async::Clock& clock) {
    TavuContainer::Items items;
    std::shared_ptr<TavuItem> selected;
    for (const auto& item : source.Children()) {
        const auto copy = item->IsMediaItem() ? CopyOf(*item) : nullptr;
        if (!copy) continue;
        items.push_back(copy);
        copy->Set("playQueueItemID", items.size());
        if (item != selectedItem) continue;
        selected = copy;
        // The original may be the only object that knows which streams the user has selected.
        for (const auto type : {TavuStreamType::Audio, TavuStreamType::Subtitle})
            CopySelectedStreams(*item, *copy, type);
    }

    const auto queue = std::make_shared<TavuContainer>(source, std::move(items));
    queue->Set("playQueueID", QRandomGenerator::global()->bounded(std::numeric_limits<int>::max()));
    queue->Set("playQueueVersion", 1);
    queue->Set("playQueueShuffled", order.isShuffled);
    if (order.isShuffled) ShuffleLocalPlayQueueChildren(*queue, clock);

    const auto select = [&, &children = queue->Children()](auto isIt) {
        if (selected) return;
        const auto found = std::ranges::find_if(children, isIt);
        if (found != children.end()) selected = *found;
    };
    if (selectedItem) select([&](const auto& item) { return item->Address() == selectedItem->Address(); });
    if (order.beginsUnwatched) {
        const auto isLeft = [](const auto& item) { return GetItemWatchedStatus(*item) != ItemWatchedStatus::Watched; };
        select([&](const auto& item) { return isLeft(item) && !IsUnseenSpecial(*item); });
        select(isLeft);
    }
    select([](const auto&) { return true; });
    if (selected) queue->Set("playQueueSelectedItemID", selected->Get("playQueueItemID"));
    if (order.isShuffled) BeginWithSelectedItem(*queue);
    return queue;
}

std::shared_ptr<TavuContainer> BeginLocalPlayQueue(const TavuContainer& source, const std::shared_ptr<TavuItem>& item) {
    const auto count = source.Get<int>("totalSize");
    const auto queue = CreateLocalPlayQueue(TavuContainer(source, {item}), item, {}, Async::Clock::Current());
    queue->Set("playQueueTotalCount", count);
    // The number of this entry has to stay the same when others are added before it.
    queue->Children().front()->Set("playQueueItemID", 2 * count);
    queue->Set("playQueueSelectedItemID", 2 * count);
    return queue;
}

bool IsOnlyBegun(const TavuContainer& queue) {
    return queue.Children().size() == 1 && queue.Get<int>("playQueueTotalCount") > 1;
}

LocalPlayQueueBeginning::LocalPlayQueueBeginning(const TavuContainer& queue)
    : id(queue.Get<int>("playQueueID")),
      version(queue.Get<int>("playQueueVersion")),
      itemId(queue.Children().front()->Get<int>("playQueueItemID")),
      itemAddress(queue.Children().front()->Address()) {}

std::shared_ptr<TavuContainer> CompleteLocalPlayQueue(const LocalPlayQueueBeginning& beginning,
                                                      const TavuContainer& list) {
    const auto queue = CreateLocalPlayQueue(list, nullptr, {}, Async::Clock::Current());
    const auto& items = queue->Children();
    const auto place = std::ranges::find(items, beginning.itemAddress, &TavuItem::Address);
    int number = beginning.itemId - (place == items.end() ? 0 : int(place - items.begin()));
    for (const auto& item : items) item->Set("playQueueItemID", number++);
    queue->Set("playQueueID", beginning.id);
    queue->Set("playQueueVersion", beginning.version + 1);
    queue->Set("playQueueSelectedItemID", beginning.itemId);
    return queue;
}

std::shared_ptr<TavuContainer> AdoptPlayQueue(const TavuContainer& queue) {
    const auto adopted = std::make_shared<TavuContainer>(queue, queue.Children());
    adopted->Delete("playQueueTotalCount");  // of a long queue, only this part is left
    adopted->isArtificial = true;
    return adopted;
}

std::shared_ptr<TavuContainer> MoveInLocalPlayQueue(const TavuContainer& queue, int playQueueItemId,
                                                    std::optional<int> afterItemId) {
    auto items = queue.Children();
    const auto entry = std::ranges::find(items, playQueueItemId, &TavuItem::PlayQueueItemId);
    if (entry == items.end()) return std::make_shared<TavuContainer>(queue, std::move(items));
    const auto item = *entry;
    items.erase(entry);
    const auto above = afterItemId ? std::ranges::find(items, afterItemId, &TavuItem::PlayQueueItemId) : items.end();
    items.insert(above == items.end() ? items.begin() : above + 1, item);
    return NextVersion(queue, std::move(items));
}

std::shared_ptr<TavuContainer> DeleteFromLocalPlayQueue(const TavuContainer& queue, int playQueueItemId) {
    auto items = queue.Children();
    const auto entry =
        std::ranges::find_if(items, [&](const auto& item) { return item->PlayQueueItemId() == playQueueItemId; });
    if (entry == items.end()) return std::make_shared<TavuContainer>(queue, std::move(items));
    const auto behind = items.erase(entry);
    const auto heir = behind != items.end() ? *behind : items.empty() ? nullptr : items.back();
    const auto rest = NextVersion(queue, std::move(items));
    if (heir && queue.Get<std::optional<int>>("playQueueSelectedItemID") == playQueueItemId)
        rest->Set("playQueueSelectedItemID", heir->Get("playQueueItemID"));
    return rest;
}

std::shared_ptr<TavuContainer> ShuffleLocalPlayQueue(const TavuContainer& queue, bool shuffle,
                                                     const Async::Clock& clock) {
    const auto next = NextVersion(queue, queue.Children());
    if (shuffle) ShuffleBehindSelectedItem(*next, clock);
    else UnshuffleLocalPlayQueueChildren(*next);
    next->Set("playQueueShuffled", shuffle);
    return next;
}

void ShuffleBehindSelectedItem(TavuContainer& queue, const Async::Clock& clock) {
    ShuffleLocalPlayQueueChildren(queue, clock);
    BeginWithSelectedItem(queue);
}

void ShuffleLocalPlayQueueChildren(TavuContainer& queue, const Async::Clock& clock) {
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
    const auto now = static_cast<int>(std::chrono::duration_cast<Ticks>(clock.Now().time_since_epoch()).count());
    const int seed = queue.Get<std::optional<int>>(seedName).value_or(now);
    queue.Set(seedName, seed);
    ShuffleLocalPlayQueueChildren(queue, seed);
}

void ShuffleLocalPlayQueueChildren(TavuContainer& queue, int seed) {
    // Its numbers are defined by the standard, and so the same everywhere.
    std::mt19937 random(static_cast<std::uint32_t>(seed));
    SortChildren(queue, [&](const TavuItem&) { return static_cast<int>(random() >> 1); });
}

void UnshuffleLocalPlayQueueChildren(TavuContainer& queue) {
    queue.Delete(seedName);
    SortChildren(queue, [](const TavuItem& item) { return item.Get<int>("playQueueItemID"); });
}

}  // namespace Tavu
