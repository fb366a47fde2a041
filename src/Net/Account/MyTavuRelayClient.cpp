#include "MyTavuRelayClient.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

namespace {

Async::Task<> RequestRelay(MyTavuRelayClient relays, QString ownerId, QString serverId, QString accessToken,
                           std::stop_token token) {
    const QString path = QStringLiteral("/devices/%1/%2/relay").arg(ToPathSegment(ownerId), ToPathSegment(serverId));
    const auto response = co_await relays.MakeClient(accessToken)->PostAsync(path, {}, token);
    if (response->StatusCode() == 503) throw TavuHttpException(503, Resources::GetString("MyTavuServiceUnavailable"));
    co_await response->ThrowIfUnsuccessfulAsync(token);
}

}  // namespace

Async::Task<> MyTavuRelayClient::RequestRelayForServerAsync(QString ownerId, QString serverId, QString accessToken,
                                                            std::stop_token token) const {
    return RequestRelay(*this, ownerId, serverId, accessToken, token);
}

}  // namespace TavuNet
