#include "FilteringPopup.h"

#include <App/Pages/PageBase.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

FilterCommand::FilterCommand(PageBase& page) : Command("filter", tr("Filter"), "funnel") {
    SetHidden(true);
    connect(this, &Command::triggered, &page, [this, &page](const QRectF& button) {
        if (!filters_ || !page.CanShowPopup()) return;
        const auto popup = Async::Make<FilteringPopup>(filters_);
        popup->buttonOriginPoint = PageBase::GetDialogLocation(button);
        popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
        TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
    });
}

void FilterCommand::SetFilters(const std::shared_ptr<FiltersDataSource>& filters) {
    if (filters == filters_) return;
    filters_ = filters;
    SetHidden(!filters_);
    if (!filters_) return;
    const auto show = [this] {
        const int current = filters_->Current();
        SetToggled(current != 0);
        SetToolTip(current ? tr("Filter: %1").arg(filters_->Titles().value(current)) : QString());
    };
    connect(filters_.get(), &FiltersDataSource::currentChanged, this, show);
    show();
}

}  // namespace Tavu
