#include "MyTavuSyncClient.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<QByteArray> Exchange(MyTavuClientBase service, HttpVerb verb, QString path, std::stop_token token = {}) {
    const auto client = service.MakeClient(TavuServerManager::Published()->MyTavuAccount().accessToken);
    RequestOptions options;
    const QString profile = TavuDefaultHttpHeaders::Current().clientProfileName;
    if (!profile.isEmpty()) options.headers.Add(TavuHeaders::XTavuClientProfileName, profile.toUtf8());
    const auto response = co_await client->SendAsync(verb, path, options, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
    co_return co_await ReadMyTavuAnswerAsync(response, service.Timeout(), token);
}

/// "/devices/<device>/sync_items"
QString ItemsOf(const QString& deviceId) { return "/devices/" + ToPathSegment(deviceId) + "/sync_items"; }
QString PathOf(const QString& deviceId, qint64 id) { return ItemsOf(deviceId) + '/' + QString::number(id); }

}  // namespace

Async::Task<TavuSyncList> MyTavuSyncClient::GetSyncListAsync(std::stop_token token) const {
    return ReadSyncAnswerAsync<TavuSyncList>(Exchange(*this, HttpVerb::Get, ItemsOf(deviceId_), token));
}

Async::Task<TavuSyncItem> MyTavuSyncClient::AddOrUpdateSyncItemAsync(TavuSyncItem item) const {
    const bool isNew = !item.HasValidId();
    const QString path = isNew ? ItemsOf(deviceId_) : PathOf(deviceId_, item.id);
    return ReadSyncAnswerAsync<TavuSyncItem>(
        Exchange(*this, isNew ? HttpVerb::Post : HttpVerb::Put, path + item.ToQueryString()));
}

Async::Task<> MyTavuSyncClient::DeleteSyncItemAsync(qint64 id) const {
    const auto discard = [](Async::Task<QByteArray> answer) -> Async::Task<> { co_await answer; };
    return discard(Exchange(*this, HttpVerb::Delete, PathOf(deviceId_, id)));
}

}  // namespace Tavu
