#include "RichMediaPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemDetails.h>

namespace Tavu {

using namespace TavuNet;

QString RichMediaPageDataSource::Title() const {
    return Container() ? Container()->GetTitle() : TavuItemPageDataSource::Title();
}

QString RichMediaPageDataSource::Image() const {
    const QString image = Container() ? ToTranscodedImageSource(*Container(), {"thumb"}).Key() : QString();
    return image.isEmpty() ? TavuItemPageDataSource::Image() : image;
}

QString RichMediaPageDataSource::ContainerAttribute(std::string_view name) const {
    return Container() ? Container()->Get(name) : Attribute(name);
}

ImageAttributes RichMediaPageDataSource::ArtAttributes() const {
    static constexpr ImageAttributes attributes = {"art"};
    return attributes;
}

Async::Task<> RichMediaPageDataSource::LoadItemAsync(std::stop_token token) {
    const QString address = ToFullUrl(Item()->Address(), AdditionalQuery());
    const Documents container = co_await GetDocumentOfAsync(Item(), address, token);
    co_await ApplyDirtyViewStateAsync(container);
    ShowContainer(container);
    SetBreadcrumbs();
    const auto more = LoadMoreAsync(token);
    ShowRichMediaContainer(co_await LoadRichMediaContainerAsync(token));
    OfferForSync();
    co_await more;
    ShowBackgroundArt();
}

void RichMediaPageDataSource::ShowContainer(Documents container) {
    const QString uuid = container->Get("librarySectionUUID");
    if (!uuid.isEmpty() && !Item()->Has("librarySectionUUID")) Item()->Set("librarySectionUUID", uuid);
    WatchedStatus().SetDirectoryContainer(container);
    SetContainer(container);
    ShowItems(container->Children());
    OnPropertiesChanged();
}

void RichMediaPageDataSource::ShowItems(const TavuContainer::Items& children) {
    TavuContainer::Items shown;
    allItems_ = nullptr;
    for (const auto& child : children) {
        if (child->IsAllLeavesItem()) allItems_ = child;
        else shown.push_back(child);
    }
    if (!allItems_ && shown.size() == 1) allItems_ = shown.front();
    SmartRefresh(*items_, shown, MergeItems([](const auto& child) { return Async::Make<ChildDataSource>(child); }));
}

Async::Task<RichMediaPageDataSource::Documents> RichMediaPageDataSource::LoadRichMediaContainerAsync(
    std::stop_token token) {
    const QueryStringBuilder query{{"checkFiles", "1"},          {"includeExtras", "0"}, {"includeRelated", "0"},
                                   {"includeRelatedCount", "5"}, {"includeOnDeck", "1"}, {"includePopularLeaves", "0"},
                                   {"includeConcerts", "0"}};
    const QString path = ToPathBeside(Container()->address, "/library/metadata/" + Container()->Get("key"));
    const QString address = ToFullUrl(path, query);
    return TavuClient::FromItem(*Container())->GetContainerAsync(address, token);
}

void RichMediaPageDataSource::ShowRichMediaContainer(Documents container) {
    richMediaContainer_ = std::move(container);
    if (!richMediaContainer_ || richMediaContainer_->Children().empty()) return;
    const auto item = richMediaContainer_->Children().front();
    onDeck_ =
        item->OnDeck() && item->OnDeck()->video ? item->ReadItem(item->OnDeck()->video->SourceElement()) : nullptr;
    // From now on the page has an item object of its own. Changes to it do not affect the tile that led to the page.
    SetItem(item);
}

RichMediaPageState RichMediaPageDataSource::SaveState() const {
    RichMediaPageState state;
    TavuItemPageDataSource::SaveState(state);
    if (richMediaContainer_) state.richMediaContainer = ToState(*richMediaContainer_);
    if (Item()) state.item = ToState(*Item());
    return state;
}

bool RichMediaPageDataSource::RestoreState(const State& state) {
    TavuItemPageDataSource::RestoreState(state);
    const auto item = ToItem(state.item);
    const auto container = ToContainer(state.container);
    if (!item || !container) return false;
    SetItem(item);
    ShowContainer(container);
    ShowRichMediaContainer(ToContainer(state.richMediaContainer));
    return true;
}

}  // namespace Tavu
