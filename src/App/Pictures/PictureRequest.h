#pragma once

#include <Net/Http/PhotoTranscode.h>

#include <QImage>
#include <QSize>

namespace Tavu {

/// A picture as it shall appear on the screen. A plain value for any thread.
struct PictureRequest {
    QString source = {};  ///< the key of a `TranscodedImageSource`
    QSize size = {};      ///< in pixels of the screen
    /// `Covering` crops the picture to fill the size. `Within` fits the whole picture into it, and never enlarges it.
    TavuNet::PhotoFit fit = TavuNet::PhotoFit::Covering;
    int corner = 0;        ///< the radius, in pixels of the screen
    bool isToned = false;  ///< for the background of a page, so that texts stay readable

    /// The size to ask a server for, in even numbers.
    TavuNet::MediaResolution EvenSize() const;

    /// Decodes `file` and makes it look as requested; null when it is no picture. `filters` are for a picture that no
    /// server has filtered. Slow: a function for the thread pool.
    QImage Draw(const QByteArray& file, const TavuNet::TranscodeFilterOptions& filters = {}) const;

    bool operator==(const PictureRequest&) const = default;
};

inline std::size_t qHash(const PictureRequest& request, std::size_t seed = 0) {
    return qHashMulti(seed, request.source, request.size.width(), request.size.height());
}

}  // namespace Tavu
