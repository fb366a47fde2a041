#pragma once

#include "IPageBase.h"

#include <QStringList>

/// Which page the user is on. Main thread only.
namespace Tavu::PageNavigation {

/// Null before the first page.
IPageBase* Current();

/// `backStack` are the names of the pages that the user can go back to, his present one behind them. Crash reports have
/// them.
void SetCurrentPage(IPageBase* page, const QStringList& backStack);

}  // namespace Tavu::PageNavigation
