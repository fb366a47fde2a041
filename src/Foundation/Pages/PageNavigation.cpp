#include "PageNavigation.h"

#include <Net/Tracing/CrashReportHelper.h>

namespace Tavu {

namespace {

IPageBase* currentPage = nullptr;

}  // namespace

IPageBase* PageNavigation::Current() { return currentPage; }

void PageNavigation::SetCurrentPage(IPageBase* page, const QStringList& backStack) {
    if (page == currentPage) return;
    currentPage = page;
    if (!page) return;
    TavuNet::CrashReportHelper::SetDefaultExtraData("Tavu Source Page Back Stack", backStack.join(" > "));
    TavuNet::CrashReportHelper::SetDefaultTagValue("Tavu Source Page", backStack.value(backStack.size() - 1));
}

}  // namespace Tavu
