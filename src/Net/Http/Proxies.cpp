#include "Proxies.h"

#include "NetworkPlace.h"
#include "RequestRules.h"
#include "TavuClient.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>

#include <QHostInfo>

#include <algorithm>

namespace TavuNet {

namespace {

NetworkPlace PlaceOfAddress(QHostAddress address) {
    address.setScopeId({});  // no part of a URL
    QUrl url;
    url.setHost(address.toString());
    return PlaceOf(url).value_or(NetworkPlace::ThisMachine);
}

/// The server at this address. While another one still lists the address, which it had before, the one that has
/// answered there counts.
std::shared_ptr<TavuConnection> FindConnection(const QUrl& url) {
    std::shared_ptr<TavuConnection> found;
    for (const auto& server : TavuServerManager::Published()->AllServers(ObsoleteServers::Included))
        if (const auto connection = server->GetConnectionForAddress(url))
            if (!found || connection->IsIdentified()) found = connection;
    return found;
}

Platform::Route PathTo(const QUrl& url) {
    const QNetworkProxy proxy = ProxiesForOthers().queryProxy(QNetworkProxyQuery(url)).value(0);
    if (proxy.type() == QNetworkProxy::HttpProxy) {
        QUrl address;
        address.setScheme("http");
        address.setHost(proxy.hostName());
        address.setPort(proxy.port());
        address.setUserName(proxy.user(), QUrl::DecodedMode);
        address.setPassword(proxy.password(), QUrl::DecodedMode);
        return {.proxy = address.toEncoded().replace(',', "%2C")};  // the player takes a list of options
    }
    if (const QHostAddress ip = AddressInHostName(url); !ip.isNull()) return {.address = ip};
    // A player connects again by itself. By then this machine may be in another network, where the same address belongs
    // to a stranger, who must not get the access token.
    if (url.scheme() == "http" && IsNearby(url) && PlaceOf(url) != NetworkPlace::ThisMachine)
        return {.mayResolveTo = [url](const QHostAddress&) { return IsNearby(url); }};
    if (IsWellKnown(url)) return {};
    // With https the certificate proves that this is the server itself, for example behind a VPN.
    if (IsHttpsScheme(url))
        return {.mayResolveTo = [](const QHostAddress& address) { return !IsOfThisMachine(address); }};
    // The owner of the name can let it lead to another place each time that the player connects, but never to a nearer
    // one.
    const auto isAsFar = [](const QHostAddress& address, NetworkPlace place) {
        return !IsOfThisMachine(address) && PlaceOfAddress(address) >= place;
    };
    if (TavuServerManager::Published()->GetConnection(url))
        return {.mayResolveTo = [=](const QHostAddress& address) { return isAsFar(address, ReferrerAt(url).place); }};
    // A name may have several addresses, and the player need not reach the nearest one first.
    const auto nearest = std::make_shared<std::optional<NetworkPlace>>();
    QHostInfo::lookupHost(url.host(), [nearest](const QHostInfo& name) {
        for (const QHostAddress& address : name.addresses())
            *nearest = std::min(nearest->value_or(PlaceOfAddress(address)), PlaceOfAddress(address));
    });
    return {.mayResolveTo = [=](const QHostAddress& address) {
        if (!*nearest) *nearest = PlaceOfAddress(address);
        return isAsFar(address, **nearest);
    }};
}

}  // namespace

QList<QNetworkProxy> ProxiesForOthers::queryProxy(const QNetworkProxyQuery& query) {
    const QUrl url = query.url();
    const QHostAddress ip = AddressInHostName(url).isNull() ? QHostAddress(url.host()) : AddressInHostName(url);
    const bool isAtHome = IsPrivateNetworkHost(url) || IsApipa(url.host()) || IsLocalhost(url) || ip.isLoopback() ||
                          !url.host().contains('.') || url.host().endsWith(".local");
    return isAtHome ? QList{QNetworkProxy(home_)} : systemProxyForQuery(query);
}

bool IsReachedDirectly(const QUrl& url) {
    const auto type = ProxiesForOthers().queryProxy(QNetworkProxyQuery(url)).value(0).type();
    return type == QNetworkProxy::NoProxy || type == QNetworkProxy::DefaultProxy;
}

Platform::Route RouteTo(const QUrl& url) {
    Platform::Route route = PathTo(url);
    if (ProvesRecipient(url)) return route;
    // A player connects again whenever the user jumps to another place. By then a stranger may have the address.
    if (const auto connection = FindConnection(url)) {
        const auto client = std::make_shared<const TavuClient>(connection);
        route.identify = [client] { return client->IdentifyServerAsync({}); };
        route.serverId = connection->DeviceId();
    }
    return route;
}

}  // namespace TavuNet
