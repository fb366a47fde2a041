#include "GenericContainerPageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/PlayQueueCreation.h>
#include <Foundation/Sync/TavuSyncItem.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// A container with more items is not saved for the next start of the program, but loaded from the server again.
constexpr std::size_t mostSavedItems = 200;

using Children = TavuContainer::Items;
using GenericViewMode = GenericContainerPageDataSource::GenericViewMode;

/// The address of the item's picture. Items without a picture have the same address.
QString ImageAddress(const TavuItem& item) { return item.MakeFullPath(item.GetFirstOf({"thumb", "art", "banner"})); }

QString ThumbnailKey(const TavuItem& track) {
    const QString thumb = track.Get("thumb");
    return thumb.isEmpty() && !track.Thumbs().empty() ? track.Thumbs().front().Get("key") : thumb;
}

/// Tracks that share artist and picture, as those of one album, are listed without pictures. A single track is shown
/// with its picture.
GenericViewMode ToTrackList(const Children& tracks) {
    QString artist;
    QString thumbnail;
    const auto isOther = [](QString& reference, const QString& value) {
        if (reference.isEmpty()) reference = value;
        return reference != value;
    };
    const bool isMixed = tracks.size() == 1 || std::ranges::any_of(tracks, [&](const auto& track) {
                             return isOther(artist, track->Get("artist")) || isOther(thumbnail, ThumbnailKey(*track));
                         });
    return isMixed ? GenericViewMode::MixedTrackList : GenericViewMode::SimpleTrackList;
}

/// False for containers whose title is only the name of an attribute of their items. The title of the item that led to
/// such a container is the better one.
bool HasTitleOfItsOwn(const TavuContainer& container) {
    switch (container.type) {
        case TavuItemType::AlbumDirectory:
        case TavuItemType::MovieDirectory:
        case TavuItemType::MovieSection:
        case TavuItemType::ShowDirectory:
        case TavuItemType::ShowSection:
        case TavuItemType::SeasonDirectory: return false;
        default: return true;
    }
}

}  // namespace

QString GenericContainerItemDataSource::Runtime() const {
    const auto duration = Item()->Duration();
    return duration.count() > 0 ? ToRuntimeString(duration) : QString();
}

QString GenericContainerItemDataSource::Image() const { return ToTranscodedImageSource(*Item()).Key(); }

QString GenericContainerItemDataSource::Glyph() const { return ToIconGlyph(Item()->Type()); }

GenericViewMode GenericContainerPageDataSource::ComputeGenericViewType(const Children& children) {
    using enum GenericViewMode;
    if (children.empty()) return SimpleList;
    const TavuItem& first = *children.front();
    if (first.IsMusicItem()) return ToTrackList(children);
    if (first.IsMediaItem() && GetQueueType(children) == MediaType::Photo) return PhotoGrid;
    if (first.Type() == TavuItemType::ArtistDirectory) return SimpleList;
    if (children.size() == 1) return ToMediaType(ToLeafType(first.Type())) == MediaType::Photo ? PhotoGrid : SimpleList;

    const QString image = ImageAddress(first);
    if (image == ImageAddress(*children[1])) return SimpleList;  // all have the same symbol, or no picture at all
    // The pictures in a channel's own resources are symbols for its menus, too.
    return first.IsDirectory() && image.contains("/:/resources") ? SimpleList : PhotoGrid;
}

GenericContainerPageState GenericContainerPageDataSource::SaveState() const {
    State state;
    if (!container_ || container_->Children().size() > mostSavedItems) return state;
    state.container = ToState(*container_);
    state.item = ToState(*item_);
    return state;
}

bool GenericContainerPageDataSource::RestoreState(const State& state) {
    const auto container = ToContainer(state.container);
    item_ = ToItem(state.item);
    if (!container || !item_) return false;
    RefreshWhenShown();
    LogExceptionIfFaulted(ShowAsync(container, Token()));
    return true;
}

Async::Task<> GenericContainerPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    const auto item = GetItem(parameter);
    if (!item) throw std::invalid_argument("parameter");
    item_ = item;
    OnPropertiesChanged();
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    auto container = more ? more->container : nullptr;
    if (!container) container = co_await GetDocumentOfAsync(item, item->Address(), token);

    const bool isChannel = item->Type() == TavuItemType::Channel;
    if (isChannel) ReportChannelLaunch(item->Get("identifier"));
    Trace().Crumb("Entering {0} {1}", EnumName(item->Type()), item->Address());
    co_await ShowAsync(container, token);
    auto* events = EventManager::Current();
    if (isChannel) emit events->channelAccessed(item);
}

Async::Task<> GenericContainerPageDataSource::RefreshStateAsync(std::stop_token token) {
    if (!container_) co_return;
    // The address of the container may differ from that of the item, for example when it was opened from a store.
    const auto container = co_await GetDocumentOfAsync(item_, container_->address, token);
    co_await LoadStateAsync(TavuItemPageNavigationParams{.item = item_, .container = container}, token);
}

Async::Task<> GenericContainerPageDataSource::ShowAsync(std::shared_ptr<TavuContainer> container,
                                                        std::stop_token token) {
    const bool isNew = viewMode_ != ComputeGenericViewType(container->Children()) || !Items();
    container_ = container;
    viewMode_ = ComputeGenericViewType(container->Children());
    if (isNew)
        SetItems(Async::Make<IncrementalLoadingCollection<GenericContainerItemDataSource>>(
            [](const auto& item) { return Async::Make<GenericContainerItemDataSource>(item); }));
    const auto pages = Async::Make<IncrementalLoadingPagedContainer>(TavuClient::FromItem(*item_), container);
    if (isNew) Items()->Show(pages);
    else Items()->Refresh(pages);
    OnPropertiesChanged();
    SetBreadcrumbs();
    ShowBackgroundArt();
    OfferForSync();
    co_await Items()->LoadMoreItemsAsync(token);
    playQueue_->OnPropertiesChanged();
}

void GenericContainerPageDataSource::ShowBackgroundArt() const {
    if (container_->Get("art").isEmpty()) SetBackgroundArt(item_, {"art"});
    else SetBackgroundArt(container_, {"art"});
}

void GenericContainerPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    IncrementalLoadingCollectionDataSource::OnNavigatedFrom(mode);
    if (item_) Trace().Crumb("Leaving {0} {1}", EnumName(item_->Type()), item_->Address());
}

void GenericContainerPageDataSource::OnResumedState() {
    IncrementalLoadingCollectionDataSource::OnResumedState();
    if (!container_) return;
    ShowBackgroundArt();
    OfferForSync();
}

/// When neither the container nor the item that led to it has a kind of media, that of the first item which has one is
/// used.
void GenericContainerPageDataSource::OfferForSync() const {
    if (!Page()) return;
    auto type = ToTavuSyncItemMetadataType(container_->type);
    if (type == TavuSyncItemMetadataType::Unknown) type = ToTavuSyncItemMetadataType(item_->Type());
    for (const auto& child : container_->Children())
        if (type == TavuSyncItemMetadataType::Unknown) type = ToTavuSyncItemMetadataType(child->Type());
    Page()->Chrome().SetSyncable(
        SyncableContent{.item = item_, .path = item_->Address(), .title = item_->GetTitle(), .metadataType = type});
}

void GenericContainerPageDataSource::OnPropertiesChanged() {
    IncrementalLoadingCollectionDataSource::OnPropertiesChanged();
    playQueue_->OnPropertiesChanged();
}

bool GenericContainerPageDataSource::IsPlayable() const {
    return Items() && !Items()->IsEmpty() && (*Items())[0]->Item()->IsMediaItem();
}

GenericContainerPageDataSource::TileShape GenericContainerPageDataSource::GetTileShape() const {
    if (!container_ || container_->Children().empty()) return TileShape::Cover;
    const TavuItem& first = *container_->Children().front();
    if (first.Type() == TavuItemType::MovieItem) return TileShape::Poster;
    const bool isVideo = first.IsVideoItem() && GetQueueType(container_->Children()) == MediaType::Video;
    return isVideo ? TileShape::Scene : TileShape::Cover;
}

QString GenericContainerPageDataSource::Title() const {
    QString title;
    if (container_ && HasTitleOfItsOwn(*container_)) {
        title = container_->GetTitle();
        const QString count = container_->GetFirstOf({"totalSize", "size"});
        if (viewMode_ == GenericViewMode::PhotoGrid && !title.isEmpty() && count.toInt() > 1)
            title += " (" + count + ')';
    }
    return title.isEmpty() && item_ ? item_->GetTitle() : title;
}

void GenericContainerPageDataSource::SetBreadcrumbs() {
    if (!item_ || !container_) return;
    const bool isChannel = item_->Type() == TavuItemType::Channel;
    ShowTrail({isChannel ? NavigationItem(NavigationPage::ChannelsPage, tr("Channels"))
                         : NavigationItem::ForSectionOf(*container_),
               NavigationItem(Title(), item_)});
}

}  // namespace Tavu
