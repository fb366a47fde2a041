#pragma once

#include <Net/Http/PhotoTranscode.h>

#include <QImage>
#include <QSize>

namespace Tavu {

/// A picture as it shall appear on the screen. A plain value for any thread.
struct PictureRequest {
    QString source = {};  ///< the key of a `TranscodedImageSource`
    QSize size = {};      ///< in pixels of the screen
    /// Covering fills the size and loses what is too much; within keeps its shape, and is never made larger.
    TavuNet::PhotoFit fit = TavuNet::PhotoFit::Covering;
    int corner = 0;        ///< the radius, in pixels of the screen
    bool isToned = false;  ///< for behind a page, so that texts stay readable

    /// Servers are asked for even numbers.
    TavuNet::MediaResolution EvenSize() const;

    /// Null when the bytes are no picture. `filters` is for what no server has filtered. It takes its time.
    QImage Draw(const QByteArray& file, const TavuNet::TranscodeFilterOptions& filters = {}) const;

    bool operator==(const PictureRequest&) const = default;
};

inline std::size_t qHash(const PictureRequest& request, std::size_t seed = 0) {
    return qHashMulti(seed, request.source, request.size.width(), request.size.height());
}

}  // namespace Tavu
