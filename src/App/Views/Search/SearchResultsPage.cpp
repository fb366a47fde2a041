#include "SearchResultsPage.h"

#include "QuickSearchFlyoutDataSource.h"

#include <App/Pages/Facets/ProgressBarFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void SearchResultsPage::Show(const QString& queryText) {
    const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (page) LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<SearchResultsPage>(*page, queryText));
}

SearchResultsPage::SearchResultsPage() {
    AddStandardAppBar(StandardAppBarButton::Default);
    AddFacet(Async::Make<ProgressBarFacet>());
}

bool SearchResultsPage::IsOpenedWith(const NavigationParameter& parameter) const {
    const auto* text = std::any_cast<QString>(&parameter);
    return text && text->trimmed() == DataSource().QueryText();
}

void SearchResultsPage::Open(BindableBase* tile) {
    const auto* shown = dynamic_cast<SearchResultsItemDataSource*>(tile);
    if (!shown) return;
    const auto& item = shown->Item();
    DataSource().StayInCategory();
    if (item->IsMusicItem() || item->IsPhotoItem()) {
        LogExceptionIfFaulted(PlaySelectedMediaAsync(*this, MakePlayableList(*item), tile, "search"));
    } else if (shown->IsTag()) {
        SetSelectedItem(tile);
        LogExceptionIfFaulted(QuickSearchFlyoutDataSource::OpenResultAsync(item, shown->HubIdentifier(), ProgressBar(),
                                                                           opening_.Begin()));
    } else {
        LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, TavuItemPageNavigationParams{item, "search"}));
    }
}

void SearchResultsPage::Play(BindableBase* tile) {
    const auto* shown = dynamic_cast<SearchResultsItemDataSource*>(tile);
    if (!shown) return;
    DataSource().StayInCategory();
    LogExceptionIfFaulted(PlayOnDeckVideoAsync(*this, shown->Item(), "search"));
}

std::shared_ptr<TavuContainer> SearchResultsPage::MakePlayableList(const TavuItem& selected) const {
    auto list = std::make_shared<TavuContainer>(TavuClient::FromItem(selected), TavuItemType::SearchDirectory,
                                                selected.containerAddress);
    list->isArtificial = true;
    for (const auto& tile : DataSource().ActiveCategory()->Items())
        if (tile->Item()->ServerId() == selected.ServerId() && tile->Item()->Type() == selected.Type())
            list->Children().push_back(tile->Item());
    return list;
}

}  // namespace Tavu
