#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// Claims a server without an owner for the signed-in user: the account service issues a claim token, and the server
/// registers itself with it.
class MyTavuServerClaimingClient : public MyTavuClientBase {
public:
    using MyTavuClientBase::MyTavuClientBase;

    /// The token is valid for a few minutes. Empty when the service sent none.
    Async::Task<QString> GetServerClaimTokenAsync(QString accessToken, std::stop_token token = {}) const;
    /// Takes no stop token: after a cancellation, the caller would not know to whom the server belongs.
    Async::Task<TavuClient::Container> ClaimServerAsync(std::shared_ptr<TavuServer> server, QString claimToken) const;
};

}  // namespace TavuNet
