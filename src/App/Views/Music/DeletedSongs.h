#pragma once

#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>

namespace Tavu {

/// What the user has deleted from his libraries, as long as the music queue has songs of it: its server may be away, or
/// take its time. Main thread only.
class DeletedSongs : public Async::Object {
public:
    using Item = EventManager::Item;

    /// `queues` lives longer.
    explicit DeletedSongs(ApplicationPlayQueueManager& queues) : queues_(queues) {}

    /// A song, an album or an artist.
    void Add(Item item) { items_.push_back(std::move(item)); }
    bool IsEmpty() const { return items_.empty(); }
    /// False for null.
    bool Contains(const Item& song) const;
    /// They leave the queue, unless one of them is `heard` just now: it goes on to its end.
    void Forget(const Item& heard);

private:
    Async::Task<> ForgetAsync(Item item);

    ApplicationPlayQueueManager& queues_;
    const std::shared_ptr<const void> queuesLife_ = queues_.KeepAlive();  ///< when Tavu ends, they would go before us
    std::vector<Item> items_;
};

}  // namespace Tavu
