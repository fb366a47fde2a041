#pragma once

#include "IPageBase.h"

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// What item pages are opened with, when there is more to say than which item.
struct TavuItemPageNavigationParams {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString origin;                                          ///< where the user opened it: "grid", "search"
    std::shared_ptr<TavuNet::TavuContainer> container = {};  ///< the list that it was opened from; null for none
    std::any additionalContext = {};
};

/// A page of a section begins with this filter alone: the user chose a tag somewhere else. Stands in
/// `additionalContext`.
struct NavigationParamsFilterContext {
    QString filterName;  ///< "genre"
    QString filterId;
    QString filterTitle;  ///< "Drama"
};

/// The item of either kind of parameter; null for anything else.
std::shared_ptr<TavuNet::TavuItem> GetItem(const NavigationParameter& parameter);
/// Empty when nobody said.
QString GetOrigin(const NavigationParameter& parameter);

/// Opens the page for what the item is, where `page` is one: `PageNavigation::Current()` for whoever has none, like
/// players and links. False when there is no such page (yet), for items that have none, and without an item.
Async::Task<bool> NavigateByItemAsync(IPageBase& page, const std::shared_ptr<TavuNet::TavuItem>& item,
                                      NavigationParameter parameter);
inline Async::Task<bool> NavigateByItemAsync(IPageBase& page, const std::shared_ptr<TavuNet::TavuItem>& item) {
    return NavigateByItemAsync(page, item, item);
}

}  // namespace Tavu
