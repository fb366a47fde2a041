#include "OnlinePageDataSource.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/SelectedItem.h>
#include <Foundation/Texts/Resources.h>

namespace Tavu {

using namespace TavuNet;

OnlinePageDataSource::OnlinePageDataSource(NavigationPage page, const char* emptyText)
    : page_(page), emptyText_(emptyText) {
    connect(this, &ListDataSource::itemsChanged, this,
            [this] { connect(Items(), &FetchedList::cameToRest, this, &OnlinePageDataSource::OnListAtRest); });
}

OnlinePageState OnlinePageDataSource::SaveState() const {
    State state;
    state.items = SaveItems();
    return state;
}

bool OnlinePageDataSource::RestoreState(const State& state) {
    RestoreItems(state.items);
    RefreshWhenShown();
    return ItemList() != nullptr;
}

Async::Task<> OnlinePageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    SetBreadcrumbs();
    SetModelessMessage(nullptr);
    return SimpleIncrementalLoadingPageDataSource::LoadStateAsync(parameter, token);
}

Async::Task<> OnlinePageDataSource::RefreshStateAsync(std::stop_token token) {
    SetModelessMessage(nullptr);
    return SimpleIncrementalLoadingPageDataSource::RefreshStateAsync(token);
}

/// Also called after each further window of a long list.
void OnlinePageDataSource::OnListAtRest() {
    using enum MessageType;
    if (Items()->HasGivenUp()) {
        SetModelessMessage(
            Async::Make<ModelessMessageDataSource>(Error, Resources::GetString("OnlinePage_Error_CannotReachMyTavu")));
        RefreshOnReturn();
    } else if (Items()->IsEmpty())
        SetModelessMessage(Async::Make<ModelessMessageDataSource>(Information, Resources::GetString(emptyText_)));
    else SetModelessMessage(nullptr);
}

void OnlinePageDataSource::SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message) {
    SetProperty(modelessMessage_, std::move(message), &OnlinePageDataSource::modelessMessageChanged);
}

std::shared_ptr<DetailedItemDataSourceBase> OnlinePageDataSource::CreateItem(const std::shared_ptr<TavuItem>& item) {
    return Async::Make<DetailedItemDataSourceBase>(item);
}

void OnlinePageDataSource::SetBreadcrumbs() {
    ShowTrail({NavigationItem(page_, NavigationHelper::ToStaticPageName(page_))});
}

void OnlinePageDataSource::Open(BindableBase* tile) {
    const auto* shown = dynamic_cast<DetailedItemDataSourceBase*>(tile);
    if (!shown || !Page()) return;
    Page()->ReportItemClick(*shown->Item());
    LogExceptionIfFaulted(NavigateBySelectedItemAsync(*Page(), tile, shown->Item()));
}

}  // namespace Tavu
