#pragma once

#include <Async/Task.h>

#include <QString>

#include <atomic>
#include <functional>

namespace TavuNet {

enum class BinaryTransferOutcome {
    Success,
    Cancelled,
    NetworkError,
    ServerError,
    DiskError,
    Paused,  ///< because of a `BinaryTransferPause`
};

/// Downloads one large file, and continues where an earlier attempt has ended. A plain value: set what differs and run
/// it on a service thread, since it writes to the disk itself. It never fails with an exception; the log says what went
/// wrong.
struct HttpBinaryTransfer {
    QString address;           ///< complete, with its access token
    QString file;              ///< where to save it; may already hold the beginning
    qint64 size = 0;           ///< expected size of the whole file, or 0 if unknown; another size is refused
    bool allowMetered = true;  ///< also over a network that costs money
    /// Called when the server has begun to send the file, before anything is written.
    std::function<void()> begun = {};
    /// Called with the number of bytes in the file so far, and with its final size.
    std::function<void(qint64 progress, qint64 size)> progressed = {};

    Async::Task<BinaryTransferOutcome> RunAsync(std::stop_token token) const;
};

/// While one of these exists, all transfers of this process end as paused, so that something more urgent gets the whole
/// line. Any thread.
class BinaryTransferPause {
public:
    BinaryTransferPause() { ++count_; }
    BinaryTransferPause(const BinaryTransferPause&) = delete;
    ~BinaryTransferPause() { --count_; }

    static bool IsWanted() { return count_ > 0; }
    /// Completes when none exists. Hours may have passed by then, so the next transfer needs a new address: another
    /// device may have the old one, and must not get the access token.
    static Async::Task<> WaitForEndAsync(std::stop_token token);

private:
    static inline std::atomic<int> count_ = 0;
};

}  // namespace TavuNet
