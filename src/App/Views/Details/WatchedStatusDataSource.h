#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Whether the user has watched what a page is about, be it a film or all episodes of a show, and how to say so. Main
/// thread only.
class WatchedStatusDataSource : public BindableBase {
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    void SetItem(Item item);
    /// What the server lists below a show or season.
    void SetDirectoryContainer(Container container);

    /// There is something to mark. Of a show or season that was begun, both is possible.
    bool CanMark(bool isWatched) const;
    /// Everything that is not marked so already, unless that is being done. Fails with a `TavuException`; what was
    /// marked until then stays so.
    Async::Task<> MarkWatchedAsync(bool isWatched);

private:
    using Items = TavuNet::TavuContainer::Items;

    /// What is played in the end. Null where only the server knows.
    Async::Task<Items> GetLeafItemsAsync();

    Item item_;
    Container directoryContainer_;
    bool isMarking_ = false;
};

}  // namespace Tavu
