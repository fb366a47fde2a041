#include "SectionPage.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Pages/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

SectionPageState SectionPageDataSource::SaveState() const {
    State state;
    if (!section_) return state;
    state.section = ToState(*section_);
    state.items = SaveItems();
    return state;
}

bool SectionPageDataSource::RestoreState(const State& state) {
    auto section = ToItem(state.section);
    if (!section) return false;
    SetSection(std::move(section));
    RestoreItems(state.items);
    return true;
}

void SectionPageDataSource::SetSection(std::shared_ptr<TavuNet::TavuItem> section) {
    section_ = std::move(section);
    SetClient(TavuNet::TavuClient::FromItem(*section_));
}

Async::Task<> SectionPageDataSource::LoadStateAsync(NavigationParameter section, std::stop_token token) {
    if (auto item = GetItem(section)) SetSection(std::move(item));
    SetBreadcrumbs();
    return SimpleIncrementalLoadingPageDataSource::LoadStateAsync(section, token);
}

void SectionPageDataSource::SetBreadcrumbs() {
    if (!section_ || !Page()) return;
    ShowTrail({NavigationItem(ToLibrarySectionTitle(*section_), section_)});
    Page()->Wishes().SetSection(section_);
}

SectionPage::SectionPage() { AddStandardAppBar(StandardAppBarButton::Default | StandardAppBarButton::Refresh); }

void SectionPage::Open(BindableBase* tile) {
    if (const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile))
        TavuNet::LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, shown->Item()));
}

void SectionPage::Play(BindableBase* tile) {
    if (const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile))
        TavuNet::LogExceptionIfFaulted(PlayOnDeckVideoAsync(*this, shown->Item(), "grid"));
}

}  // namespace Tavu
