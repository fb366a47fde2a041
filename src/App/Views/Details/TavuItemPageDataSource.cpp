#include "TavuItemPageDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Items/MediaFlags.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Sync/TavuSyncItem.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using TavuNet::TavuItem;

TavuItemPageDataSource::TavuItemPageDataSource(QString playOrigin)
    : playQueue_(Async::Make<PlayQueueableDataSource>(*this, std::move(playOrigin))) {}

void TavuItemPageDataSource::SetItem(std::shared_ptr<TavuItem> item) {
    item_ = std::move(item);
    watchedStatus_->SetItem(item_);
    OnPropertiesChanged();
}

void TavuItemPageDataSource::OnPropertiesChanged() {
    if (item_) ratings_->Show(*item_);
    playQueue_->OnPropertiesChanged();
    watchedStatus_->OnPropertiesChanged();
    PageDataSource::OnPropertiesChanged();
}

QString TavuItemPageDataSource::Title() const { return item_ ? GetTitleOrNumber(*item_) : QString(); }
QString TavuItemPageDataSource::Image() const { return item_ ? ToTranscodedImageSource(*item_).Key() : QString(); }
QString TavuItemPageDataSource::Glyph() const { return item_ ? ToIconGlyph(item_->Type()) : QString(); }

QString TavuItemPageDataSource::Badge(std::string_view attribute, std::string_view flag) const {
    return item_ ? FlagForAttribute(*item_, attribute, flag) : QString();
}

void TavuItemPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    origin_ = GetOrigin(parameter);
    SetItem(GetItem(parameter));
    if (item_) ShowTrail({NavigationItem(QString()), NavigationItem(item_->GetTitle())});  // until the server answers
    ShowBackgroundArt();
}

Async::Task<> TavuItemPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    if (!GetItem(parameter)) throw std::invalid_argument("This page needs an item");
    MirrorDetails();
    co_await LoadItemAsync(token);
}

void TavuItemPageDataSource::OnResumedState() {
    PageDataSource::OnResumedState();
    ShowBackgroundArt();
    OfferForSync();
    // The copy may have been deleted since the user left this page.
    TavuNet::LogExceptionIfFaulted(LeaveDeletedCopyAsync(PageAndSubPageScope().Token()));
}

void TavuItemPageDataSource::ShowBackgroundArt() { SetBackgroundArt(item_, ArtAttributes()); }

void TavuItemPageDataSource::OfferForSync() const {
    if (item_ && Page())
        Page()->Chrome().SetSyncable(SyncableContent{.item = item_,
                                                     .path = item_->Address(),
                                                     .title = SyncItemTitle(),
                                                     .metadataType = ToTavuSyncItemMetadataType(item_->Type())});
}

void TavuItemPageDataSource::MirrorDetails() {
    if (item_) TavuNet::LogExceptionIfFaulted(TryMirrorDetailsAsync(item_));
}

void TavuItemPageDataSource::SaveState(TavuItemPageState& state) const {
    if (container_) state.container = ToState(*container_);
    state.origin = origin_;
}

}  // namespace Tavu
