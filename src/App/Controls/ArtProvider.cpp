#include "ArtProvider.h"

#include "Artwork.h"

namespace Tavu {

QImage ArtProvider::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    // "soft/defaults/3": one of our own pictures for pages without art of their own.
    const QString number = id.section('/', -1);
    const QImage art(":/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-" + number + ".png");
    *size = art.size();
    if (art.isNull() || requestedSize.isEmpty()) return art;
    return Artwork::Toned(Artwork::Cropped(art, requestedSize));
}

}  // namespace Tavu
