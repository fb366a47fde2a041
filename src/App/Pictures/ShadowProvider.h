#pragma once

#include "Artwork.h"

#include <QQuickImageProvider>

namespace Tavu {

/// Answers `image://shadow/<corner>/<reach>` for `Shadow.qml`.
class ShadowProvider : public QQuickImageProvider {
public:
    ShadowProvider() : QQuickImageProvider(Image) {}

    QImage requestImage(const QString& id, QSize* size, const QSize& /*requestedSize*/) override {
        const QImage shadow = Artwork::Shadow(id.section('/', 0, 0).toInt(), id.section('/', 1, 1).toInt());
        if (size) *size = shadow.size();
        return shadow;
    }
};

}  // namespace Tavu
