#include "SeasonPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>

namespace Tavu {

void SeasonPageDataSource::ShowItems(const TavuNet::TavuContainer::Items& children) {
    SmartRefresh(*episodes_, children,
                 MergeItems([](const auto& episode) { return Async::Make<ChildDataSource>(episode); }));
}

void SeasonPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    const auto orElse = [](const QString& title, const QString& other) {
        return title.trimmed().isEmpty() ? other : title;
    };
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Item(), orElse(Title(), tr("Show")), Attribute("parentKey")),
               NavigationItem(orElse(Season(), tr("Season")))});
}

}  // namespace Tavu
