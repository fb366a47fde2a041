#pragma once

#include "IPageBase.h"

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// The parameters of a page for an item, when the item alone is not enough.
struct TavuItemPageNavigationParams {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString origin;                                          ///< where the user opened it: "grid", "search"
    std::shared_ptr<TavuNet::TavuContainer> container = {};  ///< the list that it was opened from; null for none
    std::any additionalContext = {};
};

/// Opens the page of a section with this filter alone, when the user has chosen a tag somewhere else. Passed in
/// `additionalContext`.
struct NavigationParamsFilterContext {
    QString filterName;  ///< "genre"
    QString filterId;
    QString filterTitle;  ///< "Drama"
};

/// The item in a parameter of either kind; null for any other parameter.
std::shared_ptr<TavuNet::TavuItem> GetItem(const NavigationParameter& parameter);
/// Empty when the parameter names none.
QString GetOrigin(const NavigationParameter& parameter);

/// Opens the page for this type of item, starting from `page`. Callers without a page, like players and links, pass
/// `PageNavigation::Current()`. False when the page does not exist yet, for items without a page, and without an item.
Async::Task<bool> NavigateByItemAsync(IPageBase& page, const std::shared_ptr<TavuNet::TavuItem>& item,
                                      NavigationParameter parameter);
inline Async::Task<bool> NavigateByItemAsync(IPageBase& page, const std::shared_ptr<TavuNet::TavuItem>& item) {
    return NavigateByItemAsync(page, item, item);
}

}  // namespace Tavu
