#pragma once

#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>

namespace Tavu {

/// Items that were deleted from the libraries while the music queue still has songs of them. The queue's server may be
/// away or slow, so each item stays here until the queue is rid of its songs. Main thread only.
class DeletedSongs : public Async::Object {
public:
    using Item = EventManager::Item;

    /// `queues` lives longer.
    explicit DeletedSongs(ApplicationPlayQueueManager& queues) : queues_(queues) {}

    /// `item` is a song, an album or an artist.
    void Add(Item item) { items_.push_back(std::move(item)); }
    bool IsEmpty() const { return items_.empty(); }
    /// False for null.
    bool Contains(const Item& song) const;
    /// Takes the deleted songs out of the queue. If `heard`, the song that plays, is one of them, they stay until it
    /// has ended.
    void Forget(const Item& heard);

private:
    Async::Task<> ForgetAsync(Item item);

    ApplicationPlayQueueManager& queues_;
    const std::shared_ptr<const void> queuesLife_ = queues_.KeepAlive();  ///< at Tavu's end they would be deleted first
    std::vector<Item> items_;
};

}  // namespace Tavu
