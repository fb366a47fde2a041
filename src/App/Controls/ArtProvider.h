#pragma once

#include <QQuickImageProvider>

namespace Tavu {

/// Answers `image://art/…` with artwork that is ready for the screen; `Theme.backdropArt` makes the names. Reads and
/// draws on a thread of its own.
class ArtProvider : public QQuickImageProvider {
public:
    ArtProvider() : QQuickImageProvider(Image, ForceAsynchronousImageLoading) {}

    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;
};

}  // namespace Tavu
