#pragma once

#include <Async/Task.h>

#include <QUrl>

namespace Tavu {

/// Downloads a picture. Its address may lead anywhere, so the request does not say who asks. Fails with a
/// `TavuException`. Any thread with an event loop.
Async::Task<QByteArray> DownloadPictureAsync(QUrl address, std::stop_token token);

}  // namespace Tavu
