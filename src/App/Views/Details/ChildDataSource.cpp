#include "ChildDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>

namespace Tavu {

using namespace TavuNet;

QString ChildDataSource::Subtitle() const {
    if (!Item()) return {};
    if (Item()->Type() == TavuItemType::AlbumDirectory) return Item()->Get("year");
    const QString number = FormatEpisodeNumber(*Item());
    return number == Title() ? QString() : number;
}

QString TrackDataSource::Duration() const {
    return Item()->Duration().count() > 0 ? ToRuntimeString(Item()->Duration()) : QString();
}

}  // namespace Tavu
