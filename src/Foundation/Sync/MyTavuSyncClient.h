#pragma once

#include "TavuSyncItem.h"

#include <Net/Account/MyTavuClientBase.h>

namespace Tavu {

/// What the signed-in user wants to have on one of his devices, as the account service keeps it. The requests fail like
/// those of all clients of the service, and with a `TavuException` for an answer that is something else.
class MyTavuSyncClient : public TavuNet::MyTavuClientBase {
public:
    explicit MyTavuSyncClient(QString deviceId, std::chrono::milliseconds timeout = TavuNet::Timeouts::MyTavuDefault)
        : MyTavuClientBase(timeout), deviceId_(std::move(deviceId)) {}

    Async::Task<TavuSyncList> GetSyncListAsync(std::stop_token token = {}) const;
    /// Adds an item that is new, changes any other. Returns what the service made of it.
    Async::Task<TavuSyncItem> AddOrUpdateSyncItemAsync(TavuSyncItem item) const;
    Async::Task<> DeleteSyncItemAsync(qint64 id) const;

private:
    QString deviceId_;
};

}  // namespace Tavu
