#include "GenericContainerPage.h"

#include "SearchMessagePopup.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/SelectedItem.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Pages/NavigateByItem.h>

namespace Tavu {

using namespace TavuNet;

GenericContainerPage::GenericContainerPage() {
    playQueueButton_->SetHidden(true);
    connect(playQueueButton_.get(), &Command::triggered, this,
            [this](const QRectF& button) { DataSource().PlayQueue().OpenMenu(button); });
    Chrome().Commands()->Add(playQueueButton_);
    AddStandardAppBar(StandardAppBarButton::Default | StandardAppBarButton::Sync);
    AddFacet(Async::Make<BackgroundArtFacet>());
}

MetricsRecord GenericContainerPage::GetMetricsPageProperties() const {
    const auto& item = DataSource().Item();
    if (!item) return {};
    if (item->Type() == TavuItemType::Channel) return {{"page", "channel"}, {"identifier", item->Get("identifier")}};
    if (item->Type() == TavuItemType::Directory)
        return {
            {"page", "channel"}, {"type", "directory"}, {"identifier", item->containerProperties.Get("identifier")}};
    const MetadataType type = ToMetadataType(item->Type());
    return {{"page", "generic"},
            {"type", type == MetadataType::Unknown ? ToMetricsType(item->Type()) : ToMetricsType(type)}};
}

void GenericContainerPage::OnLoadedState() {
    IncrementalLoadingPage::OnLoadedState();
    const auto* items = DataSource().Items();
    SetPlayQueueButtonVisibility();
    if (!items || items->IsEmpty()) LogExceptionIfFaulted(LeaveEmptyContainerAsync(PageScope().Token()));
}

void GenericContainerPage::OnResumedState() {
    IncrementalLoadingPage::OnResumedState();
    SetPlayQueueButtonVisibility();
}

void GenericContainerPage::RegisterPageScope(Async::Scope& scope) {
    IncrementalLoadingPage::RegisterPageScope(scope);
    connect(&DataSource().PlayQueue(), &BindableBase::propertiesChanged, scope.Context(),
            [this] { SetPlayQueueButtonVisibility(); });
}

void GenericContainerPage::SetPlayQueueButtonVisibility() {
    playQueueButton_->SetHidden(!DataSource().IsPlayable() || !DataSource().PlayQueue().IsPlayQueueButtonVisible());
}

Async::Task<> GenericContainerPage::LeaveEmptyContainerAsync(std::stop_token visit) {
    const auto container = DataSource().Container();
    const QString header = container->Get("header");
    const QString message = container->Get("message");
    if (header.isEmpty() || message.isEmpty()) co_return;  // the page itself says that it is empty
    co_await ShowSimpleDialogAsync(header, message);
    if (!visit.stop_requested()) GoBack();
}

void GenericContainerPage::Open(BindableBase* tile) {
    const auto* shown = dynamic_cast<GenericContainerItemDataSource*>(tile);
    if (!shown) return;
    const auto& item = shown->Item();
    if (item->IsMusicItem() || item->IsPhotoItem()) {
        LogExceptionIfFaulted(PlaySelectedMediaAsync(*this, DataSource().Container(), tile, "grid"));
    } else if (item->Type() == TavuItemType::SearchDirectory) {
        if (!CanShowPopup()) return;
        SetSelectedItem(tile);
        LogExceptionIfFaulted(SearchAsync(item, PageScope().Token()));
    } else {
        LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, item));
    }
}

Async::Task<> GenericContainerPage::SearchAsync(std::shared_ptr<TavuItem> directory, std::stop_token visit) {
    const auto popup = Async::Make<SearchMessagePopup>(directory);
    if (co_await popup->ShowAsync(visit) != SearchMessagePopupOutcome::Search) co_return;
    const TavuItemPageNavigationParams found{.item = directory, .container = popup->Result()};
    co_await NavigateSafelyAsync(NavigationPage::GenericContainerPage, found);
}

}  // namespace Tavu
