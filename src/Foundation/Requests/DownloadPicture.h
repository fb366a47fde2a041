#pragma once

#include <Async/Task.h>

#include <QUrl>

namespace Tavu {

/// Whether a picture may come from what listens on this machine.
enum class ThisMachine { Allowed, Refused };

/// The file of a picture. Its address may lead anywhere, so nobody there learns who asks. Fails with a `TavuException`.
/// Any thread with an event loop.
Async::Task<QByteArray> DownloadPictureAsync(QUrl address, ThisMachine thisMachine, std::stop_token token);

}  // namespace Tavu
