#include "PlayQueueItemDataSource.h"

#include "FriendlyTexts.h"
#include "LibraryItems.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Model/ItemTypes.h>

namespace Tavu {

using namespace TavuNet;

QString PlayQueueItemDataSource::Title() const {
    if (!Item()) return {};
    if (Item()->IsEpisodeItem()) return Item()->Get("grandparentTitle");
    return ToTitleWithRelation(*Item());
}

QString PlayQueueItemDataSource::Subtitle() const {
    switch (Item() ? Item()->Type() : TavuItemType::None) {
        case TavuItemType::MovieItem: return Item()->Get("year");
        case TavuItemType::EpisodeItem: return ToEpisodeNumberString(*Item());
        case TavuItemType::TrackItem: return GetArtist(*Item());
        default: return {};
    }
}

QString PlayQueueItemDataSource::EpisodeTitle() const {
    const QString title = Item() && Item()->IsEpisodeItem() ? Item()->Get("title") : QString();
    return title.isEmpty() || Subtitle().isEmpty() ? title : QStringLiteral("(%1)").arg(title);
}

QString PlayQueueItemDataSource::Thumb() const {
    if (!Item()) return {};
    return ToTranscodedImageSource(*Item(), {Item()->IsEpisodeItem() ? "grandparentThumb" : "thumb"}).Key();
}

}  // namespace Tavu
