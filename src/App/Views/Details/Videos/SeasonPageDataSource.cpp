#include "SeasonPageDataSource.h"

namespace Tavu {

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
