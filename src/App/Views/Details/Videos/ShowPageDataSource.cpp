#include "ShowPageDataSource.h"

namespace Tavu {

void ShowPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Title().trimmed().isEmpty() ? tr("Show") : Title())});
}

}  // namespace Tavu
