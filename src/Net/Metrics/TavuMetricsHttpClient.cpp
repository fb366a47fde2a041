#include "TavuMetricsHttpClient.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Http/TavuHttpClient.h>

namespace TavuNet {

namespace {

/// "X-Tavu-Platform-Version" becomes "platformVersion".
QString ConvertTavuHeaderKeyName(QString name) {
    name.remove(TavuHeaders::Prefix).remove('-');
    return name.left(1).toLower() + name.mid(1);
}

}  // namespace

QUrl TavuMetricsHttpClient::MetricsEndpoint() {
    QUrl url = MyTavuHosts::MetricsUrl();
    if (url.isEmpty()) return {};
    const QString path = url.path();
    url.setPath(path + (path.endsWith('/') ? "collect/event" : "/collect/event"));
    return url;
}

MetricsRecord TavuMetricsHttpClient::GetTavuDeviceKeyValuePairs() {
    MetricsRecord pairs;
    for (const auto& [name, value] : TavuDefaultHttpHeaders::Current().GetHeaders(MetricsEndpoint().host()))
        pairs.emplace_back(ConvertTavuHeaderKeyName(name), QString::fromUtf8(value));
    return pairs;
}

Async::Task<> TavuMetricsHttpClient::PostAsync(QByteArray events, std::chrono::milliseconds timeout,
                                               std::stop_token token) {
    const TavuHttpClient client{
        .timeout = timeout, .sendTavuHeaders = false, .compressionEncoding = ContentCoding::GZip};
    const TavuHttpRequest request{
        .method = HttpVerb::Post,
        .url = MetricsEndpoint(),
        .headers = {{"Accept-Language", "*"}},  // otherwise Qt sends the user's language
        .postData = ToDevice(events),
    };
    const auto response = co_await client.SendAsync(request, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
}

}  // namespace TavuNet
