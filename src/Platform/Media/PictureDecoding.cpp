#include "PictureDecoding.h"

#include <QThreadPool>

namespace Platform {

namespace {

qint64 CountPixels(QSize size) { return qint64(size.width()) * size.height(); }

}  // namespace

bool IsPictureMissing(const QImageReader& reader) {
    // JPEG needs at least one bit for each block of 8 by 8 pixels.
    return reader.format() == "jpeg" && reader.device()->size() < CountPixels(reader.size()) / 64 / 8;
}

QSemaphoreReleaser WaitForTurnToDecode(const QImageReader& reader) {
    constexpr int mostMegapixels = 100;  // several photos of a good camera, or half a gigabyte at the worst
    static QSemaphore room(mostMegapixels);
    // Files in other formats may contain more than the size that they name.
    const bool isSizeKnown = reader.format() == "jpeg" || reader.format() == "png";
    const qint64 pixels = std::max(CountPixels(reader.size()), CountPixels(reader.scaledSize()));
    const int megapixels = isSizeKnown ? int(std::min<qint64>(pixels >> 20, mostMegapixels)) : mostMegapixels / 2;
    if (!room.tryAcquire(megapixels)) {
        QThreadPool::globalInstance()->releaseThread();
        room.acquire(megapixels);
        QThreadPool::globalInstance()->reserveThread();
    }
    return QSemaphoreReleaser(room, megapixels);
}

}  // namespace Platform
