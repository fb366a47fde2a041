#pragma once

#include <App/Model/Items/LibraryViewType.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Implemented by the data of a page whose items can be played and queued. `PlayQueueableDataSource` plays them.
class IPlayQueueableDataSource {
public:
    virtual ~IPlayQueueableDataSource() = default;

    /// What the page is about: the section, show, album. Null before the first load.
    virtual const std::shared_ptr<TavuNet::TavuItem>& Item() const = 0;
    /// What the page lists, as it is filtered and sorted now. Null as long as it lists nothing.
    virtual std::shared_ptr<TavuNet::TavuContainer> Container() const = 0;

    /// An item that lists everything to play, when the container lists something else, as a show does its seasons.
    virtual std::shared_ptr<TavuNet::TavuItem> AllItems() const { return nullptr; }
    /// The item with which the user would continue, such as the next episode.
    virtual std::shared_ptr<TavuNet::TavuItem> OnDeck() const { return nullptr; }

    // For the section of a library.

    virtual LibraryViewType ViewType() const { return LibraryViewType::None; }
    virtual TavuNet::TavuItemType LibraryType() const { return TavuNet::TavuItemType::None; }
    virtual bool IsUnwatchedFilterEnabled() const { return false; }
};

}  // namespace Tavu
