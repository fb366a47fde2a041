#include "AdvancedFilteringPopup.h"

#include <App/Pages/PageBase.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void AdvancedFilteringPopup::Open(PageBase& page, const QRectF& button, std::shared_ptr<MediaFiltersDataSource> filters,
                                  const QString& summary) {
    if (!page.CanShowPopup()) return;
    const auto popup = Async::Make<AdvancedFilteringPopup>(std::move(filters), summary);
    popup->buttonOriginPoint = PageBase::GetDialogLocation(button);
    popup->horizontalPosition = HorizontalPosition::LeftOfButton;
    TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

}  // namespace Tavu
