#include "SectionItemDataSource.h"

#include <App/Model/Items/LibraryItems.h>

namespace Tavu {

using TavuNet::TavuItemType;

QString SectionItemDataSource::Title() const {
    if (!Item()) return {};
    if (tile_ != SectionTile::Episode) return GetTitleOrNumber(*Item());
    switch (Item()->Type()) {
        case TavuItemType::EpisodeItem: return Item()->Get("grandparentTitle");
        case TavuItemType::SeasonDirectory: return Item()->Get("parentTitle");
        default: return Item()->Get("title");
    }
}

QString SectionItemDataSource::Subtitle() const {
    if (!Item()) return {};
    const QString sorted = ToSortedValue(*Item(), sortKey_);
    switch (tile_) {
        case SectionTile::Video:
        case SectionTile::Photo: return sorted;
        case SectionTile::Show: return sorted.isEmpty() ? Item()->Get("year") : sorted;
        case SectionTile::Episode: return ToEpisodeNumberString(*Item());
        case SectionTile::Music: break;
    }
    return sortKey_ == "rating" ? sorted : GetShowOrArtist(*Item());
}

QString SectionItemDataSource::Image() const {
    if (!Item()) return {};
    switch (tile_) {
        case SectionTile::Music:
        case SectionTile::Photo: return Picture({"thumb"});
        case SectionTile::Episode:
            if (Item()->Type() != TavuItemType::SeasonDirectory) return DetailedItemDataSourceBase::Image();
            return Picture({"parentThumb", "thumb", "art", "banner"});
        default: return Picture(defaultImageAttributes);
    }
}

}  // namespace Tavu
