#include "PhotoGalleryItemDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

using namespace TavuNet;

QString PhotoGalleryItemDataSource::Image() const {
    const auto& media = Item()->Media();
    if (media.empty() || media.front()->Parts().empty()) return {};
    if (IsVideo()) return ToTranscodedImageSource(*Item()).Key();
    // TODO(sync): the copy on this device, for who prefers that.
    const auto client = TavuClient::FromItem(*Item());
    return client ? ToTranscodedImageSource(*client, media.front()->Parts().front()->Address()).Key() : QString();
}

}  // namespace Tavu
