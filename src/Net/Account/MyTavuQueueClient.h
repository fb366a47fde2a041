#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// An entry of the list of what the user wants to watch later.
struct TavuQueueItem {
    std::optional<qint64> id;
    QString name;
};

/// Adds to that list.
class MyTavuQueueClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// A film, an episode or a video of a channel. Fails for what cannot be found again in the web.
    Async::Task<TavuQueueItem> QueueAsync(std::shared_ptr<TavuItem> item, QString accessToken,
                                          std::stop_token token = {}) const;
    /// The service looks for a video at this address; it is a failure when it finds none.
    Async::Task<TavuQueueItem> QueueAsync(QString url, QString accessToken, std::stop_token token = {}) const;
};

}  // namespace TavuNet
