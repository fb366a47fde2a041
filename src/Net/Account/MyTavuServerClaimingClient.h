#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Makes a server that belongs to nobody one of the signed-in user's: the account service gives out a token, and the
/// server registers itself with that.
class MyTavuServerClaimingClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// Good for a few minutes. Empty when the service gave none.
    Async::Task<QString> GetServerClaimTokenAsync(QString accessToken, std::stop_token token = {}) const;
    /// Goes on to its end: whoever stopped it would not know whose the server is.
    Async::Task<TavuClient::Container> ClaimServerAsync(std::shared_ptr<TavuServer> server, QString claimToken) const;
};

}  // namespace TavuNet
