#include "ServerSyncClient.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<QByteArray> GetAsync(QString serverId, std::chrono::milliseconds timeout, QString path,
                                 std::stop_token token) {
    const auto client = co_await TavuClient::FromServerAsync(serverId, timeout, token);
    if (!client) throw TavuException("Unknown server: " + serverId);
    const auto response = co_await client->GetAsync(path, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
    constexpr qint64 largest = 16 << 20;
    const QByteArray text = co_await response->ReadShortContentAsync(largest);
    Async::ThrowIfCanceled(token);
    co_return text;
}

}  // namespace

Async::Task<TavuSyncList> ServerSyncClient::GetSyncListStatusAsync(QString deviceId, std::stop_token token) const {
    const auto get = [](ServerSyncClient server, QString path, std::stop_token token) -> Async::Task<TavuSyncList> {
        auto list =
            co_await ReadSyncAnswerAsync<TavuSyncList>(GetAsync(server.serverId_, server.timeout_, path, token));
        for (auto& item : list.syncItems) item.serverId = server.serverId_;  // the answer may leave it out
        co_return list;
    };
    return get(*this, "/sync/" + ToPathSegment(deviceId) + "/status", token);
}

Async::Task<TavuSyncItem> ServerSyncClient::GetSyncItemStatusAsync(qint64 id, std::stop_token token) const {
    const auto get = [](ServerSyncClient server, QString path, std::stop_token token) -> Async::Task<TavuSyncItem> {
        auto item =
            co_await ReadSyncAnswerAsync<TavuSyncItem>(GetAsync(server.serverId_, server.timeout_, path, token));
        item.serverId = server.serverId_;
        co_return item;
    };
    return get(*this, QStringLiteral("/sync/items/%1/status").arg(id), token);
}

}  // namespace Tavu
