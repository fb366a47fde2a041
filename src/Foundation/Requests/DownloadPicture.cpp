#include "DownloadPicture.h"

#include <Async/Scope.h>
#include <Net/Http/TavuHttpClient.h>

namespace Tavu {

Async::Task<QByteArray> DownloadPictureAsync(QUrl address, std::stop_token token) {
    constexpr qint64 largestFile = 32 << 20;
    Async::Scope exchange(token);
    exchange.EndAfter(TavuNet::Timeouts::ClientDefault);  // other requests wait for the connection
    const TavuNet::TavuHttpClient client{.sendTavuHeaders = false};
    const auto response = co_await client.SendAsync({.url = address}, exchange.Token());
    co_await response->ThrowIfUnsuccessfulAsync(exchange.Token());
    co_return co_await response->ReadContentAsync(largestFile, exchange.Token());
}

}  // namespace Tavu
