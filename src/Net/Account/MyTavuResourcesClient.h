#pragma once

#include "MyTavuClientBase.h"

#include <Net/Model/TavuItem.h>

namespace TavuNet {

/// The devices of an account.
class MyTavuResourcesClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// The servers and players that the user of this token may use, without this application itself, in the service's
    /// order. `AccountDevices.h` reads their properties. Fails with a `TavuHttpException` like every request.
    Async::Task<std::vector<std::shared_ptr<TavuItem>>> GetServersAndPlayersAsync(QString accessToken,
                                                                                  std::stop_token token = {}) const;
};

}  // namespace TavuNet
