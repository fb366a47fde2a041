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

/// Reads the answer with `read`, on the thread pool.
template <class Result>
Async::Task<Result> ReadAsync(Async::Task<QByteArray> answer, Result (*read)(const QByteArray& text)) {
    const QByteArray text = co_await answer;
    try {
        co_return co_await Async::RunInBackground([read, text] { return read(text); });
    } catch (const XmlException& failure) {
        throw TavuException(failure.what());
    }
}

}  // namespace

Async::Task<TavuSyncList> MyTavuSyncClient::GetSyncListAsync(std::stop_token token) const {
    return ReadAsync(Exchange(*this, HttpVerb::Get, ItemsOf(deviceId_), token), &TavuSyncList::FromXml);
}

Async::Task<TavuSyncItem> MyTavuSyncClient::AddOrUpdateSyncItemAsync(TavuSyncItem item) const {
    const bool isNew = !item.HasValidId();
    const QString path = isNew ? ItemsOf(deviceId_) : PathOf(deviceId_, item.id);
    return ReadAsync(Exchange(*this, isNew ? HttpVerb::Post : HttpVerb::Put, path + item.ToQueryString()),
                     &TavuSyncItem::FromXml);
}

Async::Task<> MyTavuSyncClient::DeleteSyncItemAsync(qint64 id) const {
    const auto discard = [](Async::Task<QByteArray> answer) -> Async::Task<> { co_await answer; };
    return discard(Exchange(*this, HttpVerb::Delete, PathOf(deviceId_, id)));
}

}  // namespace Tavu
