#include "MyTavuSocialNetworkClient.h"

#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Library/ExpectSuccess.h>

namespace TavuNet {

namespace {

Async::Task<> Share(MyTavuClientBase service, QString path) {
    const auto client = service.MakeClient(TavuServerManager::Published()->MyTavuAccount().accessToken);
    co_await ExpectSuccess(client->PostAsync(path), {});
}

}  // namespace

Async::Task<TavuClient::Container> MyTavuSocialNetworkClient::GetSocialNetworksAsync(std::stop_token token) const {
    return GetOwnContainerAsync(TavuServerManager::Published()->MyTavuAccount().accessToken, "/tms/social/networks",
                                std::move(token));
}

Async::Task<> MyTavuSocialNetworkClient::ShareAsync(const QString& socialNetworkKey, const QString& url,
                                                    const QString& message) const {
    QueryStringBuilder query{{"url", url}};
    if (!message.isEmpty()) query.Set("message", message);
    return Share(*this, "/tms/social/networks/" + ToPathSegment(socialNetworkKey) + "/share" + query.ToString());
}

}  // namespace TavuNet
