#include "SeasonPageDataSource.h"

namespace Tavu {

void SeasonPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Item(), TitleOr(Title(), tr("Show")), Attribute("parentKey")),
               NavigationItem(TitleOr(Season(), tr("Season")))});
}

}  // namespace Tavu
