#pragma once

#include "IPageBase.h"

#include <QStringList>

/// Which page the user is on. Main thread only.
namespace Tavu::PageNavigation {

/// Null before the first page.
IPageBase* Current();

/// `pages` are the names of those that the user can go back to, his present one behind them. Crash reports have them.
void SetCurrentPage(IPageBase* page, QStringList pages);

}  // namespace Tavu::PageNavigation
