#include "MediaTypeDataSource.h"

#include "LibraryItems.h"

#include <App/Pictures/TranscodedImageSource.h>

#include <stdexcept>

namespace Tavu {

using namespace TavuNet;

MediaTypeDataSource::MediaTypeDataSource(TavuNet::MediaType mediaType, std::shared_ptr<TavuItem> item)
    : TavuItemDataSource(std::move(item)), mediaType_(mediaType) {
    if (!Item()) throw std::invalid_argument("item");
}

QString MediaTypeDataSource::Title() const {
    const bool standsAlone = Item()->Type() == TavuItemType::MovieItem || Item()->IsPhotoItem();
    return standsAlone ? Item()->GetTitle() : Item()->GetFirstOf({"grandparentTitle", "parentTitle"});
}

QString MediaTypeDataSource::Subtitle() const {
    if (Item()->Type() == TavuItemType::MovieItem) return Item()->Get("year");
    if (Item()->IsVideoItem()) return ToEpisodeNumberString(*Item());
    return Item()->IsMediaItem() ? Item()->Get("parentTitle") : QString();
}

QString MediaTypeDataSource::ItemTitle() const {
    return Item()->Type() == TavuItemType::MovieItem ? QString() : Item()->Get("title");
}

QString MediaTypeDataSource::Image() const { return ToTranscodedImageSource(*Item()).Key(); }

QString MediaTypeDataSource::ShowImage() const {
    return ToTranscodedImageSource(*Item(), {Item()->IsEpisodeItem() ? "grandparentThumb" : "thumb"}).Key();
}

QString MediaTypeDataSource::Glyph() const { return ToIconGlyph(Item()->Type()); }

}  // namespace Tavu
