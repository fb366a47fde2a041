#include "Shuffling.h"

#include <algorithm>
#include <map>
#include <random>

namespace Tavu {

namespace {

constexpr std::string_view seedName = "playQueueShuffleSeed";

/// Asks for each key once, in the present order. Children with the same key stay in it.
template <class GetKey>
void SortChildren(TavuNet::TavuContainer& queue, GetKey getKey) {
    std::multimap<int, std::shared_ptr<TavuNet::TavuItem>> sorted;
    for (const auto& child : queue.Children()) sorted.emplace(getKey(*child), child);
    std::ranges::transform(sorted, queue.Children().begin(), [](const auto& entry) { return entry.second; });
}

}  // namespace

void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, const Async::Clock& clock) {
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
    const auto now = static_cast<int>(std::chrono::duration_cast<Ticks>(clock.Now().time_since_epoch()).count());
    const int seed = queue.Get<std::optional<int>>(seedName).value_or(now);
    queue.Set(seedName, seed);
    ShuffleLocalPlayQueueChildren(queue, seed);
}

void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, int seed) {
    std::mt19937 random(static_cast<std::uint32_t>(seed));  // the standard fixes its numbers
    SortChildren(queue, [&](const TavuNet::TavuItem&) { return static_cast<int>(random() >> 1); });
}

void UnshuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue) {
    queue.Delete(seedName);
    SortChildren(queue, [](const TavuNet::TavuItem& item) { return item.Get<int>("playQueueItemID"); });
}

}  // namespace Tavu
