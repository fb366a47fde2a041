#include "AdvancedFilteringPopup.h"

#include "SectionPageDataSource.h"

#include <App/Pages/PageBase.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void AdvancedFilteringPopup::Open(PageBase& page, const QRectF& button, const SectionPageDataSource& section) {
    if (!page.CanShowPopup()) return;
    const auto popup = Async::Make<AdvancedFilteringPopup>(section.MediaFilters(), section.Subtitle());
    popup->FollowSummary(section);
    popup->buttonOriginPoint = PageBase::GetDialogLocation(button);
    popup->horizontalPosition = HorizontalPosition::LeftOfButton;
    TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

void AdvancedFilteringPopup::FollowSummary(const SectionPageDataSource& section) {
    connect(&section, &SectionPageDataSource::propertiesChanged, this, [this, &section] {
        const QString summary = section.Subtitle();
        if (summary.isEmpty()) return;  // keeps the old count until the filtered list is loaded
        summary_ = summary;
        emit summaryChanged();
    });
}

}  // namespace Tavu
