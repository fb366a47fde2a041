#include "TavuNetworkConnection.h"

#include "Addresses.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/Paths.h>

namespace TavuNet {

QUrl TavuNetworkConnection::Uri() const {
    const auto port = Get<std::optional<int>>("port");
    if (!UriSchemes::IsHttpOrHttps(Get("protocol")) || Get("address").isEmpty() || !port) return {};
    const QString uri = Get("uri");
    return uri.isEmpty() ? TryCreateUri(Get("protocol"), Get("address"), *port) : ParseAddress(uri);
}

QUrl TavuNetworkConnection::FallbackInsecureUri() const {
    if (!IsHttpsScheme(Uri()) || MyTavuHosts::IsMyTavuHost(Get("address"))) return {};
    return TryCreateUri(UriSchemes::Http, Get("address"), Get<int>("port"));
}

}  // namespace TavuNet
