#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Whether the item of a page, which may be a film or a show with all its episodes, can be marked as watched or
/// unwatched, and how to do it. Main thread only.
class WatchedStatusDataSource : public BindableBase {
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    void SetItem(Item item);
    /// The children of a show or season.
    void SetDirectoryContainer(Container container);

    /// Whether anything is left to mark. A partly watched show or season can be marked either way.
    bool CanMark(bool isWatched) const;
    /// Marks the item or its episodes, except those that are marked already. While another call is running, the
    /// opposite command stops that, and the same one does nothing. For a show or season, no command does anything for a
    /// moment after the first one has begun or ended: the opposite command may have taken its place by then, and a
    /// second click would forget which episodes the user had seen. Fails with a `TavuException`; episodes that were
    /// marked before the failure stay marked.
    Async::Task<> MarkWatchedAsync(bool isWatched);

private:
    using Items = TavuNet::TavuContainer::Items;

    /// The film, or the episodes of a show or season; empty before its children are loaded.
    Async::Task<Items> GetLeafItemsAsync(std::stop_token token);

    Item item_;
    Container directoryContainer_;
    std::optional<bool> marking_;  ///< the command that is running
    Async::Latest run_{Token()};
    /// When a command has begun or ended, by the clock's `Uptime`; none for a single film or episode.
    std::optional<std::chrono::milliseconds> lastCommand_;
};

}  // namespace Tavu
