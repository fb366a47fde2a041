#include "PictureRequest.h"

#include "Artwork.h"
#include "PixelMemory.h"

#include <Platform/Media/PictureDecoding.h>

#include <QBuffer>

namespace Tavu {

namespace {

/// A very long and narrow picture would become gigantic when it is scaled to cover a tile.
constexpr qint64 mostPixels = 32 << 20;

/// The size in which to decode a file, before it is cropped. A picture that a server has scaled is right to within a
/// pixel: to scale it again would cost time and sharpness.
QSize DecodedSize(QSize file, QSize target, TavuNet::PhotoFit fit) {
    const bool covers = fit == TavuNet::PhotoFit::Covering;
    const QSize exact = file.scaled(target, covers ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    const QSize surplus = file - exact;
    const bool isRight = QRect(0, 0, 2, 2).contains(surplus.width(), surplus.height());
    const bool isSmall = !covers && surplus.width() < 0;
    return isRight || isSmall ? file : exact;
}

}  // namespace

TavuNet::MediaResolution PictureRequest::EvenSize() const {
    return TavuNet::Scale(size.width(), size.height(), 1, TavuNet::ScaledSizes::Even);
}

QImage PictureRequest::Draw(const QByteArray& file, const TavuNet::TranscodeFilterOptions& filters) const {
    QBuffer buffer;
    buffer.setData(file);
    buffer.open(QIODevice::ReadOnly);
    QSemaphoreReleaser turn;
    QImageReader reader(&buffer);
    if (reader.format().startsWith("svg")) return {};  // an SVG may refer to files of this machine

    // Servers rotate photos that were taken with the camera on its side. Files from this disk still need it.
    reader.setAutoTransform(true);
    const bool isLying = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const auto turned = [isLying](QSize size) { return isLying ? size.transposed() : size; };
    const QSize stored = reader.size();
    const QSize decoded = turned(DecodedSize(turned(stored), size, fit));
    if (qint64(decoded.width()) * decoded.height() > mostPixels) return {};
    if (decoded != stored) reader.setScaledSize(decoded);
    if (Platform::IsPictureMissing(reader)) return {};
    turn = Platform::WaitForTurnToDecode(reader);
    QImage picture;
    if (reader.format() == "jpeg") picture = MakeCanvas(decoded);
    if (!reader.read(&picture)) return {};
    picture = Artwork::Filtered(std::move(picture), filters);

    if (fit == TavuNet::PhotoFit::Covering) picture = Artwork::Middle(picture, size);
    if (isToned) picture = Artwork::Toned(std::move(picture));
    if (corner <= 0) return picture;
    // A picture that is smaller than its place is stretched on the screen, and its corners with it.
    const int shownWidth = picture.size().scaled(size, Qt::KeepAspectRatio).width();
    const qreal drawnCorner = qreal(corner) * picture.width() / std::max(1, shownWidth);
    return Artwork::Rounded(std::move(picture), drawnCorner);
}

}  // namespace Tavu
