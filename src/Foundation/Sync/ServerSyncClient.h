#pragma once

#include "TavuSyncItem.h"

#include <Async/Task.h>
#include <Foundation/Requests/Timeouts.h>

namespace Tavu {

/// Asks a server how far it has prepared the sync items of a device. Main thread only. The requests fail with a
/// `TavuException`.
class ServerSyncClient {
public:
    explicit ServerSyncClient(QString serverId, std::chrono::milliseconds timeout = Timeouts::SyncServerDefault)
        : serverId_(std::move(serverId)), timeout_(timeout) {}

    /// All sync items of a device whose content is on this server.
    Async::Task<TavuSyncList> GetSyncListStatusAsync(QString deviceId, std::stop_token token) const;
    Async::Task<TavuSyncItem> GetSyncItemStatusAsync(qint64 id, std::stop_token token) const;

private:
    QString serverId_;
    std::chrono::milliseconds timeout_;
};

}  // namespace Tavu
