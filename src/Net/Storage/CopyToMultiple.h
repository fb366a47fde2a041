#pragma once

#include <Async/Task.h>

#include <QIODevice>

namespace TavuNet {

/// Gives the next bytes of a source, at most `size`; none at its end.
using ReadBlock = std::function<Async::Task<QByteArray>(qint64 size)>;

/// Copies a source once into several files or buffers, and reads on while they are written. When it has ended, also
/// with a failure, it uses none of them any more; the caller flushes and closes them.
Async::Task<> CopyToMultipleAsync(ReadBlock read, std::vector<QIODevice*> destinations, qint64 bufferSize = 65536);

}  // namespace TavuNet
