#include "RichMediaPageDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Items/MediaFlags.h>
#include <App/Pages/BackgroundArtFacet.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

RichMediaPageDataSource::RichMediaPageDataSource(QString origin)
    : playQueue_(Async::Make<PlayQueueableDataSource>(*this, std::move(origin))) {}

void RichMediaPageDataSource::SetItem(std::shared_ptr<TavuItem> item) {
    item_ = std::move(item);
    watchedStatus_->SetItem(item_);
    OnPropertiesChanged();
}

void RichMediaPageDataSource::OnPropertiesChanged() {
    if (item_) ratings_->Show(*item_);
    playQueue_->OnPropertiesChanged();
    watchedStatus_->OnPropertiesChanged();
    ListDataSource::OnPropertiesChanged();
}

QString RichMediaPageDataSource::Title() const {
    if (container_) return container_->GetTitle();
    return item_ ? item_->GetTitle() : QString();
}

QString RichMediaPageDataSource::Summary() const { return ContainerAttribute("summary"); }

QString RichMediaPageDataSource::Image() const {
    if (!item_) return {};
    const QString image = container_ ? ToTranscodedImageSource(*container_).Key() : QString();
    return image.isEmpty() ? ToTranscodedImageSource(*item_).Key() : image;
}

QString RichMediaPageDataSource::Glyph() const { return item_ ? ToIconGlyph(item_->Type()) : QString(); }

QString RichMediaPageDataSource::ContainerAttribute(std::string_view name) const {
    return container_ ? container_->Get(name) : Attribute(name);
}

QString RichMediaPageDataSource::Badge(std::string_view attribute, std::string_view flag) const {
    return item_ ? FlagForAttribute(*item_, attribute, flag) : QString();
}

void RichMediaPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    origin_ = GetOrigin(parameter);
    SetItem(GetItem(parameter));
    if (item_) ShowTrail({NavigationItem(QString()), NavigationItem(item_->GetTitle())});  // until the server says more
    ShowBackgroundArt();
}

Async::Task<> RichMediaPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    if (!GetItem(parameter)) throw std::invalid_argument("This page needs an item");
    co_await RefreshStateAsync(token);
}

Async::Task<> RichMediaPageDataSource::RefreshStateAsync(std::stop_token token) {
    MirrorDetails();
    const QString address = ToFullUrl(item_->Address(), AdditionalQuery());
    SetContainer(co_await TavuClient::FromItem(*item_)->GetContainerAsync(address, token));
    SetBreadcrumbs();
    // TODO(sync): offer the item for syncing, and show what was watched of its copies without a network.
    const auto more = LoadMoreAsync(token);
    SetRichMediaContainer(co_await LoadRichMediaContainerAsync(token));
    co_await more;
    ShowBackgroundArt();
}

void RichMediaPageDataSource::SetContainer(Documents container) {
    container_ = std::move(container);
    const QString uuid = container_->Get("librarySectionUUID");
    if (!uuid.isEmpty() && !item_->Has("librarySectionUUID")) item_->Set("librarySectionUUID", uuid);
    watchedStatus_->SetDirectoryContainer(container_);
    ShowItems(container_->Children());
    OnPropertiesChanged();
}

Async::Task<RichMediaPageDataSource::Documents> RichMediaPageDataSource::LoadRichMediaContainerAsync(
    std::stop_token token) {
    const QueryStringBuilder query{{"checkFiles", "1"},          {"includeExtras", "0"}, {"includeRelated", "0"},
                                   {"includeRelatedCount", "5"}, {"includeOnDeck", "1"}, {"includePopularLeaves", "0"},
                                   {"includeConcerts", "0"}};
    const QString address = ToFullUrl("/library/metadata/" + container_->Get("key"), query);
    return TavuClient::FromItem(*container_)->GetContainerAsync(address, token);
}

void RichMediaPageDataSource::SetRichMediaContainer(Documents container) {
    richMediaContainer_ = std::move(container);
    if (!richMediaContainer_ || richMediaContainer_->Children().empty()) return;
    const auto item = richMediaContainer_->Children().front();
    onDeck_ =
        item->OnDeck() && item->OnDeck()->video ? item->ReadItem(item->OnDeck()->video->SourceElement()) : nullptr;
    // An object of our own: what the user does with it is noted here without changing the tile that led to the page.
    SetItem(item);
}

void RichMediaPageDataSource::OnResumedState() {
    ListDataSource::OnResumedState();
    ShowBackgroundArt();
}

void RichMediaPageDataSource::ShowBackgroundArt() {
    const auto art = Page() ? Page()->GetFacet<BackgroundArtFacet>() : nullptr;
    if (art) art->SetBackgroundArt(item_, {"art"});
}

void RichMediaPageDataSource::MirrorDetails() {
    if (item_) LogExceptionIfFaulted(TryMirrorDetailsAsync(item_));
}

RichMediaPageState RichMediaPageDataSource::SaveState() const {
    RichMediaPageState state;
    if (container_) state.container = ToState(*container_);
    if (richMediaContainer_) state.richMediaContainer = ToState(*richMediaContainer_);
    if (item_) state.item = ToState(*item_);
    state.origin = origin_;
    return state;
}

bool RichMediaPageDataSource::RestoreState(const State& state) {
    item_ = ToItem(state.item);
    auto container = ToContainer(state.container);
    if (!item_ || !container) return false;
    origin_ = state.origin;
    SetItem(item_);
    SetContainer(std::move(container));
    SetRichMediaContainer(ToContainer(state.richMediaContainer));
    return true;
}

}  // namespace Tavu
