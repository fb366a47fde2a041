#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuContainer.h>

#include <QSet>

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
    /// Marks the item or its episodes, except those that are marked already. Does nothing while another call is
    /// running, nor for a moment after a show or season was marked: the opposite command has taken the place of the
    /// first one by then, and a second click may have been meant for that. For half a minute, the opposite command
    /// takes the first one back: only the episodes that it has marked change, so that nobody loses track of what he has
    /// seen. Fails with a `TavuException`; episodes that were marked before the failure stay marked, and the next call
    /// goes on with the others or takes them back.
    Async::Task<> MarkWatchedAsync(bool isWatched);

private:
    using Items = TavuNet::TavuContainer::Items;

    /// What a call has done with a show or season. The following ones change only these episodes, either way, while any
    /// of them is left to change.
    struct Marked {
        QSet<QString> episodes = {};          ///< their rating keys
        std::chrono::milliseconds time = {};  ///< by the clock's `Uptime`
    };

    /// The film, or the episodes of a show or season; empty before its children are loaded.
    Async::Task<Items> GetLeafItemsAsync();

    Item item_;
    Container directoryContainer_;
    std::optional<bool> marking_;  ///< the command that is running
    Async::Latest run_{Token()};
    std::optional<Marked> marked_;
};

}  // namespace Tavu
