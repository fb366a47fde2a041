#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Tells the account service where this device listens, so that controllers of the same account find it.
class LitePublicationClient : public MyTavuClientBase {
public:
    /// Fails also when our own HTTP server is not listening.
    Async::Task<> PublishAsync(QString accessToken, std::stop_token token = {}) const;
};

}  // namespace TavuNet
