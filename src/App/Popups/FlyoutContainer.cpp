#include "FlyoutContainer.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

FlyoutContainer::FlyoutContainer(std::shared_ptr<FlyoutDataSource> dataSource, Opening opening)
    : dataSource_(std::move(dataSource)), opening_(std::move(opening)) {
    connect(this, &ModalDialogBase::opened, this, [this] { dataSource_->OnFlyoutLoaded(); });
    connect(this, &ModalDialogBase::closed, this, [this] { dataSource_->OnFlyoutUnloaded(); });
}

FlyoutContainer* FlyoutContainer::Shown() {
    const auto* host = PopupHost::Current();  // null once the window is gone; what a page has started may end later
    return host ? host->Find<FlyoutContainer>() : nullptr;
}

void FlyoutContainer::CloseFlyouts() {
    if (auto* flyout = Shown()) flyout->Close();
}

Async::Task<bool> FlyoutContainer::DisplayFlyoutAsync(std::shared_ptr<FlyoutDataSource> dataSource, Opening opening,
                                                      std::stop_token visit) {
    const FlyoutContainer* open = Shown();
    const bool isOpen = open && open->DataSource()->metaObject() == dataSource->metaObject();
    CloseFlyouts();
    if (isOpen) co_return false;

    const auto flyout = Async::Make<FlyoutContainer>(dataSource, opening);
    co_return co_await flyout->ShowUntilClosedAsync(visit);
}

void FlyoutContainer::OnPopupOpening() {
    TavuNet::LogExceptionIfFaulted(dataSource_->LoadStateAsync(opening_.parameter, Token()));
}

}  // namespace Tavu
