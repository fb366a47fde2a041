#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// An entry of the queue, which is the account's list of videos to watch later.
struct TavuQueueItem {
    std::optional<qint64> id;
    QString name;
};

/// Adds videos to the queue.
class MyTavuQueueClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// Adds a film, an episode or a video of a channel. Fails for an item that has no address on the web.
    Async::Task<TavuQueueItem> QueueAsync(std::shared_ptr<TavuItem> item, QString accessToken,
                                          std::stop_token token = {}) const;
    /// The service looks for a video at this address; fails when it finds none.
    Async::Task<TavuQueueItem> QueueAsync(QString url, QString accessToken, std::stop_token token = {}) const;
};

}  // namespace TavuNet
