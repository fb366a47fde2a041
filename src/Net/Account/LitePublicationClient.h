#pragma once

#include <Async/Task.h>

#include <QString>

#include <stop_token>

namespace TavuNet {

/// Tells the account service where this device listens, so that controllers of the same account find it.
struct LitePublicationClient {
    /// Fails with a `TavuException`, also while our own server does not listen.
    Async::Task<> PublishAsync(QString accessToken, std::stop_token token = {}) const;
};

}  // namespace TavuNet
