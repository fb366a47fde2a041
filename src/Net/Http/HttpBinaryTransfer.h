#pragma once

#include <Async/Task.h>

#include <QString>

#include <functional>

namespace TavuNet {

enum class BinaryTransferOutcome { Success, Cancelled, NetworkError, ServerError, DiskError };

/// Brings one large file to this device. What an earlier attempt has left of it stays, and only the rest is asked for.
/// A plain value: set what differs and run it on a service thread, since it writes to the disk itself. It never fails
/// with an exception; the log says what went wrong.
struct HttpBinaryTransfer {
    QString address;  ///< complete, with its token
    QString file;     ///< its first part may be there
    bool allowCellular = true;
    /// Hears how many bytes are in the file, and how many it will have.
    std::function<void(qint64 progress, qint64 size)> progressed = {};

    Async::Task<BinaryTransferOutcome> RunAsync(std::stop_token token) const;
};

}  // namespace TavuNet
