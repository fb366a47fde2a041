#pragma once

#include "IPageBase.h"

#include <QStringList>

/// The page that the user is on. Main thread only.
namespace Tavu::PageNavigation {

/// Null before the first page.
IPageBase* Current();

/// `pages` are the names of the pages that the user can go back to, followed by the present one. Crash reports contain
/// them.
void SetCurrentPage(IPageBase* page, QStringList pages);

}  // namespace Tavu::PageNavigation
