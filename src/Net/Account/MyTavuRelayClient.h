#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Asks the account service to lead the way to a server that cannot be reached directly.
class MyTavuRelayClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// The way stands among the account's resources afterwards.
    Async::Task<> RequestRelayForServerAsync(QString ownerId, QString serverId, QString accessToken,
                                             std::stop_token token = {}) const;
};

}  // namespace TavuNet
