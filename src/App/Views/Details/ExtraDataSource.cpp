#include "ExtraDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

QString ExtraDataSource::Subtitle() const { return ToRelationString(*Item()); }

QString ExtraDataSource::Image() const { return ToTranscodedImageSource(*Item()).Key(); }

}  // namespace Tavu
