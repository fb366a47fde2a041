#include "NavigateByItem.h"

#include "IPlaylistView.h"

#include <Foundation/Servers/LibrarySections.h>
#include <Net/Model/ItemTypes.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Invariant.h>
#include <Platform/Process/Format.h>

namespace Tavu {

using TavuNet::MetadataType, TavuNet::TavuItem, TavuNet::TavuItemType;

namespace {

/// A clip from a photo library, which is shown among the photos.
bool IsVideoFromPhotoLibrary(const TavuItem& item) {
    if (item.Type() != TavuItemType::ClipItem) return false;
    const auto section = LibrarySections::Find(item.LibrarySectionUuid());
    if (section && section->Type() == TavuItemType::PhotoSection) return true;
    const auto type = item.GetEnum<MetadataType>("libraryType");
    return type == MetadataType::Photo || type == MetadataType::PhotoAlbum;
}

std::optional<NavigationPage> PageFor(const TavuItem& item) {
    if (IsVideoFromPhotoLibrary(item)) return NavigationPage::PhotoGalleryPage;
    switch (item.Type()) {
        case TavuItemType::MovieItem:
        case TavuItemType::ClipItem:
        case TavuItemType::GenericVideoItem: return NavigationPage::MoviePage;
        case TavuItemType::EpisodeItem: return NavigationPage::EpisodePage;
        case TavuItemType::PhotoItem: return NavigationPage::PhotoGalleryPage;
        case TavuItemType::ShowDirectory: return NavigationPage::ShowPage;
        case TavuItemType::SeasonDirectory: return NavigationPage::SeasonPage;
        case TavuItemType::ArtistDirectory: return NavigationPage::ArtistPage;
        case TavuItemType::AlbumDirectory: return NavigationPage::AlbumPage;
        case TavuItemType::PlaylistDirectory: return {};
        case TavuItemType::MovieSection: return NavigationPage::MovieSectionPage;
        case TavuItemType::ShowSection: return NavigationPage::ShowSectionPage;
        case TavuItemType::MusicSection: return NavigationPage::MusicSectionPage;
        case TavuItemType::PhotoSection: return NavigationPage::PhotoSectionPage;
        default: break;
    }
    if (item.IsDirectory()) return NavigationPage::GenericContainerPage;
    TavuNet::Invariant::Assert(item.Type() == TavuItemType::None,
                               fmt::format("Unsupported item ({0})", TavuNet::EnumName(item.Type())));
    return {};
}

}  // namespace

std::shared_ptr<TavuItem> GetItem(const NavigationParameter& parameter) {
    if (const auto* item = std::any_cast<std::shared_ptr<TavuItem>>(&parameter)) return *item;
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    return more ? more->item : nullptr;
}

QString GetOrigin(const NavigationParameter& parameter) {
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    return more ? more->origin : QString();
}

Async::Task<bool> NavigateByItemAsync(IPageBase& page, const std::shared_ptr<TavuItem>& item,
                                      NavigationParameter parameter) {
    const auto kind = item ? PageFor(*item) : std::nullopt;
    if (kind) return page.NavigateSafelyAsync(*kind, std::move(parameter));
    auto* playlists = IPlaylistView::Current();
    if (item && item->Type() == TavuItemType::PlaylistDirectory && playlists) playlists->Open(page, item, {});
    const auto nowhere = []() -> Async::Task<bool> { co_return false; };
    return nowhere();
}

}  // namespace Tavu
