#pragma once

#include "PageBase.h"

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// What item pages are opened with, when there is more to say than which item.
struct TavuItemPageNavigationParams {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString origin;                                          ///< where the user opened it: "grid", "search"
    std::shared_ptr<TavuNet::TavuContainer> container = {};  ///< the list that it was opened from; null for none
    std::any additionalContext = {};
};

/// The item of either kind of parameter; null for anything else.
std::shared_ptr<TavuNet::TavuItem> GetItem(const NavigationParameter& parameter);
/// Empty when nobody said.
QString GetOrigin(const NavigationParameter& parameter);

/// Opens the page for what the item is. False when there is none (yet), and for items that have no page.
Async::Task<bool> NavigateByItemAsync(PageBase& page, const std::shared_ptr<TavuNet::TavuItem>& item,
                                      NavigationParameter parameter);

}  // namespace Tavu
