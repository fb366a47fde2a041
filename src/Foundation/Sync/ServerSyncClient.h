#pragma once

#include "TavuSyncItem.h"

#include <Async/Task.h>
#include <Foundation/Requests/Timeouts.h>

namespace Tavu {

/// How far a server is with what a device is to have of it. Main thread only. The requests fail with a `TavuException`.
class ServerSyncClient {
public:
    explicit ServerSyncClient(QString serverId, std::chrono::milliseconds timeout = Timeouts::SyncServerDefault)
        : serverId_(std::move(serverId)), timeout_(timeout) {}

    /// All items of a device that this server has a part in.
    Async::Task<TavuSyncList> GetSyncListStatusAsync(QString deviceId, std::stop_token token) const;
    Async::Task<TavuSyncItem> GetSyncItemStatusAsync(qint64 id, std::stop_token token) const;

private:
    QString serverId_;
    std::chrono::milliseconds timeout_;
};

}  // namespace Tavu
