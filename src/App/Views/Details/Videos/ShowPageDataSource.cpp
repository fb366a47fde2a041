#include "ShowPageDataSource.h"

namespace Tavu {

void ShowPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()), NavigationItem(TitleOr(Title(), tr("Show")))});
}

}  // namespace Tavu
