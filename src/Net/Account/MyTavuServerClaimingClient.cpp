#include "MyTavuServerClaimingClient.h"

#include <Net/Http/QueryString.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

namespace {

Async::Task<QString> GetClaimToken(MyTavuServerClaimingClient service, QString accessToken, std::stop_token token) {
    const auto answer = co_await service.GetOwnContainerAsync(std::move(accessToken), "/api/claim/token", token);
    co_return answer->Get("token");
}

Async::Task<TavuClient::Container> Claim(std::shared_ptr<TavuServer> server, QString claimToken) {
    if (claimToken.trimmed().isEmpty()) throw std::invalid_argument("token: Value cannot be null or whitespace.");
    const auto client = TavuClient::FromDevice(server);
    if (!client) throw TavuException(Resources::GetString("UserNotSignedIn"));
    co_return co_await client->PostContainerAsync("/mytavu/claim?token=" + EscapeDataString(claimToken));
}

}  // namespace

Async::Task<QString> MyTavuServerClaimingClient::GetServerClaimTokenAsync(QString accessToken,
                                                                          std::stop_token token) const {
    return GetClaimToken(*this, std::move(accessToken), std::move(token));
}

Async::Task<TavuClient::Container> MyTavuServerClaimingClient::ClaimServerAsync(std::shared_ptr<TavuServer> server,
                                                                                QString claimToken) const {
    return Claim(std::move(server), std::move(claimToken));
}

}  // namespace TavuNet
