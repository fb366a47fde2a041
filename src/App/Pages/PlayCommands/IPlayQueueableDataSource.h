#pragma once

#include <App/Model/Items/LibraryViewType.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// The data of a page whose items can be played and queued: what there is to play. `PlayQueueableDataSource` does it.
class IPlayQueueableDataSource {
public:
    virtual ~IPlayQueueableDataSource() = default;

    /// What the page is about: the section, show, album. Null before the first load.
    virtual const std::shared_ptr<TavuNet::TavuItem>& Item() const = 0;
    /// What the page lists, as it is filtered and sorted now. Null as long as it lists nothing.
    virtual std::shared_ptr<TavuNet::TavuContainer> Container() const = 0;

    /// Leads to everything on the page where the container lists something else, as a show does its seasons.
    virtual std::shared_ptr<TavuNet::TavuItem> AllItems() const { return nullptr; }
    /// Where to go on with it.
    virtual std::shared_ptr<TavuNet::TavuItem> OnDeck() const { return nullptr; }

    // For the section of a library.

    virtual LibraryViewType ViewType() const { return LibraryViewType::None; }
    virtual TavuNet::TavuItemType LibraryType() const { return TavuNet::TavuItemType::None; }
    /// The page shows only what lies on this device.
    virtual bool IsSyncFilterEnabled() const { return false; }
    virtual bool IsUnwatchedFilterEnabled() const { return false; }
};

}  // namespace Tavu
