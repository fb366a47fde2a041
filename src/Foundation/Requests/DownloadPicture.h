#pragma once

#include <Async/Task.h>

#include <QUrl>

namespace Tavu {

/// The file of a picture. Its address may lead anywhere, so nobody there learns who asks. Fails with a `TavuException`.
/// Any thread with an event loop.
Async::Task<QByteArray> DownloadPictureAsync(QUrl address, std::stop_token token);

}  // namespace Tavu
