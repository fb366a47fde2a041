#include "PictureRequest.h"

#include <App/Controls/Artwork.h>

#include <QBuffer>
#include <QImageReader>

namespace Tavu {

namespace {

/// In which size to decode a file, before the surplus is cut off. What a server scaled is right but for a pixel: to
/// scale that again would cost time and sharpness.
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

QImage PictureRequest::Draw(const QByteArray& file) const {
    QBuffer buffer;
    buffer.setData(file);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    if (reader.format().startsWith("svg")) return {};  // it may name files of this machine

    const QSize decoded = DecodedSize(reader.size(), size, fit);
    if (decoded != reader.size()) reader.setScaledSize(decoded);
    QImage picture = reader.read();
    if (picture.isNull()) return picture;

    if (fit == TavuNet::PhotoFit::Covering) picture = Artwork::Middle(picture, size);
    if (isToned) picture = Artwork::Toned(picture);
    return corner > 0 ? Artwork::Rounded(picture, corner) : picture;
}

}  // namespace Tavu
