#pragma once

#include "TavuSyncItem.h"

#include <Net/Account/MyTavuClientBase.h>

namespace Tavu {

/// Reads and changes the sync list of one device, which the account service keeps for the signed-in user. The requests
/// fail like those of all clients of the service, and with a `TavuException` for an answer that cannot be read.
class MyTavuSyncClient : public TavuNet::MyTavuClientBase {
public:
    explicit MyTavuSyncClient(QString deviceId, std::chrono::milliseconds timeout = TavuNet::Timeouts::MyTavuDefault)
        : MyTavuClientBase(timeout), deviceId_(std::move(deviceId)) {}

    Async::Task<TavuSyncList> GetSyncListAsync(std::stop_token token = {}) const;
    /// Adds a new item, or changes an existing one. Returns the item as the service has stored it.
    Async::Task<TavuSyncItem> AddOrUpdateSyncItemAsync(TavuSyncItem item) const;
    Async::Task<> DeleteSyncItemAsync(qint64 id) const;

private:
    QString deviceId_;
};

}  // namespace Tavu
