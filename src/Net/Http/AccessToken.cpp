#include "AccessToken.h"

#include "Paths.h"
#include "QueryString.h"
#include "TavuHeaders.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>

#include <algorithm>

namespace TavuNet {

namespace {

bool IsAccessTokenRequired(const TavuConnection& connection, const QUrl& url) {
    if (std::dynamic_pointer_cast<TavuPlayer>(connection.Device())) return false;
    const bool isSecondary = IsSupported(connection, ConnectionCapability::Secondary);
    return !(isSecondary && connection.type != TavuConnectionType::MyTavu) && url.path() != "/identity";
}

/// A certificate proves the name, not whose server it is.
bool IsAnnouncedByAnybody(const TavuConnection& connection, const TavuDevice* device) {
    if (MayBeOfAnotherUser(connection)) return true;
    const auto* server = dynamic_cast<const TavuServer*>(device);
    return connection.origin == ConnectionOrigin::Discovered && IsHttpsScheme(connection.address) &&
           !(server && server->IsInSecureDomain(connection.address));
}

/// Judges the connection and the address: a document from a secure server may name a plain one.
bool IsSafeToSendAccessToken(const TavuConnection& connection, const QUrl& url) {
    // As it is now: the device may have been at home when the connection was copied.
    const auto known = TavuServerManager::Published()->FindDevice(connection.DeviceId());
    const auto device = known ? known : connection.Device();
    if (IsAnnouncedByAnybody(connection, device.get())) return false;
    if (IsSecure(connection) && IsSecure(url)) return true;
    if (!IsSecure(url) && MyTavuHosts::IsMyTavuHost(url.host())) return false;
    if (device) return AllowDowngradeToInsecureConnection(*device, connection);
    return connection.DeviceId().isEmpty() && !IsSecure(connection);  // an address that came with a token of its own
}

/// The account service, or a server that belongs to the user or his home.
bool MayKnowTokensOfOthers(const TavuConnection& connection) {
    if (MyTavuHosts::IsAuthenticatedMyTavuHost(connection.address.host())) return true;
    const auto device = connection.Device();
    return device && !IsAnnouncedByAnybody(connection, device.get()) &&
           std::ranges::any_of(device->Connections(), IsOwnedOrInHome, [](const auto& way) { return way->ownership; });
}

}  // namespace

QString SetAccessTokenIfNecessary(const TavuConnection& connection, const QString& address) {
    const QUrl url = ParseAddress(address);
    if (url.isEmpty() || ParseQueryString(address).Has(TavuHeaders::XTavuToken)) return address;
    if (url.host() != connection.address.host() && !MyTavuHosts::IsAuthenticatedMyTavuHost(url.host())) return address;
    if (!IsAccessTokenRequired(connection, url)) return address;

    QString token = connection.accessToken;
    const auto device = connection.Device();  // somebody may name it together with an address of his own
    if (token.isEmpty() && device && device->GetConnectionForAddress(connection.address))
        token = device->GetAnyAccessToken();
    if (token.isEmpty() || !IsSafeToSendAccessToken(connection, url)) return address;
    return ToFullUrl(address, {{TavuHeaders::XTavuToken, token}});
}

bool WouldTellToken(const TavuConnection& recipient, const QString& address) {
    if (!ParseQueryString(address).Has(TavuHeaders::XTavuToken)) return false;
    return !MayKnowTokensOfOthers(recipient) || (!IsSecure(recipient) && IsSecure(ParseAddress(address)));
}

}  // namespace TavuNet
