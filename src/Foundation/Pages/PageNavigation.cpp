#include "PageNavigation.h"

#include <Net/Tracing/CrashReportHelper.h>

namespace Tavu {

namespace {

IPageBase* currentPage = nullptr;

}  // namespace

IPageBase* PageNavigation::Current() { return currentPage; }

void PageNavigation::SetCurrentPage(IPageBase* page, QStringList pages) {
    if (page == currentPage) return;
    currentPage = page;
    if (!page) return;
    TavuNet::CrashReportHelper::SetDefaultTagValue("Tavu Source Page", pages.isEmpty() ? QString() : pages.takeLast());
    TavuNet::CrashReportHelper::SetDefaultExtraData("Tavu Source Page Back Stack", pages.join(" > "));
}

}  // namespace Tavu
