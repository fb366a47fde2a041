#include "RequestRules.h"

#include "NetworkReply.h"
#include "Paths.h"
#include "QueryString.h"
#include "TavuHeaders.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>

#include <algorithm>

namespace TavuNet {

namespace {

/// Where the device at the other end of the connection is. An IP address tells this on its own; what we know of the
/// server does not count then, since a stranger may share the home's public address. A host name tells nothing, so
/// there we use what we know of the server, or who named the address to us.
NetworkPlace PlaceOfReferrer(const TavuConnection& way) {
    if (const auto place = PlaceOf(way.address)) return *place;
    const auto server = TavuServerManager::Published()->FindServer(way.DeviceId());
    if (server && IsInLocalNetwork(*server) && server->GetConnectionForAddress(way.address))
        return NetworkPlace::HomeNetwork;
    const bool isNamedAtHome = way.isNamedByOthers ? !way.isNamedFromAfar : way.origin == ConnectionOrigin::Manual;
    return isNamedAtHome ? NetworkPlace::HomeNetwork : NetworkPlace::Elsewhere;
}

/// Whether the server has answered at this address with its own identifier. Other addresses that it lists may belong to
/// another device.
bool IsProvedToBeAt(const TavuServer& server, const QUrl& address) {
    const auto connection = server.GetConnectionForAddress(address);
    return connection && connection->State() == ConnectionState::Available;
}

bool IsAccessTokenRequired(const TavuConnection& connection, const QUrl& url) {
    if (std::dynamic_pointer_cast<TavuPlayer>(connection.Device())) return false;
    const bool isSecondary = IsSupported(connection, ConnectionCapability::Secondary);
    return !(isSecondary && connection.type != TavuConnectionType::MyTavu) && url.path() != "/identity";
}

/// Whether the connection may have been announced by anybody in the network or on this machine. A certificate does not
/// help: it proves the host name, not whose server it is.
bool IsAnnouncedByAnybody(const TavuConnection& connection, const TavuDevice* device) {
    if (MayBeOfAnotherUser(connection)) return true;
    const auto* server = dynamic_cast<const TavuServer*>(device);
    return connection.origin == ConnectionOrigin::Discovered && IsHttpsScheme(connection.address) &&
           !(server && server->IsInSecureDomain(connection.address));
}

/// Checks both the connection and the address, since a document from a secure server may contain a plain http address.
bool IsSafeToSendAccessToken(const TavuConnection& connection, const QUrl& url) {
    // The device as it is known now: when the connection was copied, we may still have been in its network.
    const auto known = TavuServerManager::Published()->FindDevice(connection);
    const auto device = known ? known : connection.Device();
    if (IsAnnouncedByAnybody(connection, device.get())) return false;
    if (IsSecure(connection) && IsSecure(url)) return true;
    if (!IsSecure(url) && MyTavuHosts::IsMyTavuHost(url.host())) return false;
    if (device) return AllowDowngradeToInsecureConnection(*device, connection);
    return connection.DeviceId().isEmpty() && !IsSecure(connection);  // an address that came with its own token
}

/// The token for a request to `address`, once it is known who answers there; empty when there is none.
QString FindAccessToken(const TavuConnection& connection, const QString& address) {
    const QUrl url = ParseAddress(address);
    if (url.isEmpty() || ParseQueryString(address).Has(TavuHeaders::XTavuToken)) return {};
    if (url.host() != connection.address.host() && !MyTavuHosts::IsAuthenticatedMyTavuHost(url.host())) return {};
    if (!IsAccessTokenRequired(connection, url)) return {};

    QString token = connection.accessToken;
    const auto device = connection.Device();  // a document may name it with a stranger's address
    if (token.isEmpty() && device && device->GetConnectionForAddress(connection.address))
        token = device->GetAnyAccessToken();
    return token.isEmpty() || !IsSafeToSendAccessToken(connection, url) ? QString() : token;
}

/// Whether it is known who answers. A certificate proves it, as long as nobody else has answered; a connection without
/// a device leads to whoever is there.
bool IsRecipientKnown(const TavuConnection& connection) {
    return !connection.IsOfAnotherDevice() &&
           (ProvesRecipient(connection.address) || connection.DeviceId().isEmpty() || connection.IsIdentified());
}

/// Whether the recipient is the account service, or a server that belongs to the user or the home.
bool MayKnowTokensOfOthers(const TavuConnection& connection) {
    if (MyTavuHosts::IsAuthenticatedMyTavuHost(connection.address.host())) return true;
    const auto device = connection.Device();
    return device && !IsAnnouncedByAnybody(connection, device.get()) &&
           std::ranges::any_of(device->Connections(), IsOwnedOrInHome, [](const auto& way) { return way->ownership; });
}

}  // namespace

Referrer ReferrerOf(const TavuConnection& connection, DocumentSender sender) {
    // Our own server is not trusted, since it repeats documents of other servers.
    if (IsSelfServer(connection.address)) return {.address = connection.address, .serverId = connection.DeviceId()};
    const auto server = TavuServerManager::Published()->FindServer(connection.DeviceId());
    return {.address = connection.address,
            .serverId = connection.DeviceId(),
            .place = PlaceOfReferrer(connection),
            .isTrusted = sender == DocumentSender::AccountService || (server && !server->IsShared())};
}

Permission Judge(const Referrer& referrer, const NamedRequest& request) {
    const QUrl& address = request.address;
    const bool isItself =
        !referrer.address.isEmpty() && (address.isEmpty() || IsSameEndpoint(address, referrer.address) ||
                                        (IsSelfServer(address) && IsSelfServer(referrer.address)));
    if (isItself || MyTavuHosts::IsTheNodeHost(address.host())) return Permission::WithToken;

    const auto known = TavuServerManager::Published();
    const auto claimed = known->FindServer(request.serverId);
    const auto server = claimed ? claimed : known->GetServerForAddress(address);
    const bool isSameServer =
        server && server->id == referrer.serverId && (referrer.isTrusted || IsProvedToBeAt(*server, address));
    if (request.isCommand && !isSameServer) return Permission::Refused;
    // The account service may also name servers that we do not know yet.
    const bool isAccount = MyTavuHosts::IsAuthenticatedMyTavuHost(referrer.address.host());
    if (referrer.isTrusted && (server || (isAccount && !request.serverId.isEmpty()))) return Permission::WithToken;
    if (PlaceOf(address).value_or(NetworkPlace::Elsewhere) < referrer.place) return Permission::Refused;
    return server && !isSameServer ? Permission::WithoutToken : Permission::WithToken;
}

bool MayLeadTo(const Referrer& referrer, const QString& address) {
    return Judge(referrer, {.address = ParseAddress(address), .isCommand = IsCommand(address)}) != Permission::Refused;
}

bool MayUseNode(const TavuConnection& referrer) {
    return referrer.type == TavuConnectionType::MyTavu ? referrer.DeviceId().isEmpty() : ReferrerOf(referrer).isTrusted;
}

bool IsWellKnown(const QUrl& address) {
    using namespace MyTavuHosts;
    const QString name = address.host();
    if (!QHostAddress(name).isNull() || IsSecureTavuDirectHost(address) || IsLocalhost(address) || IsMyTavuHost(name) ||
        IsTheNodeHost(name) || IsCloudServerHost(name) || IsMetricsHost(name) || name == MyTavuPubSubUrl().host())
        return true;
    const auto connection = TavuServerManager::Published()->GetConnection(address);
    return connection && connection->ownership != ConnectionOwnership::Shared;
}

Referrer ReferrerAt(const QUrl& address) {
    const auto connection = TavuServerManager::Published()->GetConnection(address);
    return connection ? ReferrerOf(*connection)
                      : Referrer{.address = address, .place = PlaceOf(address).value_or(NetworkPlace::Elsewhere)};
}

Async::Task<Referrer> FindReferrerAsync(QUrl address, std::stop_token token) {
    Referrer referrer = ReferrerAt(address);
    referrer.place = (co_await FindPlacesAsync(address, token)).farthest;
    co_return referrer;
}

Async::Task<> CheckNotNearerAsync(Referrer referrer, QUrl address, std::stop_token token) {
    const NetworkPlace place = (co_await FindPlacesAsync(address, token)).nearest;
    if (place >= referrer.place) co_return;
    // With https the certificate proves that this is the referrer itself, for example behind a VPN, and no device of
    // the home.
    const bool isItself = IsHttpsScheme(address) && address.host() == referrer.address.host();
    const bool isBetweenOurs = referrer.isTrusted && TavuServerManager::Published()->GetServerForAddress(address);
    if (place == NetworkPlace::HomeNetwork && (isItself || isBetweenOurs)) co_return;
    throw HttpRequestException(QNetworkReply::ContentAccessDenied, place == NetworkPlace::ThisMachine
                                                                       ? "The address leads to this machine"
                                                                       : "The address leads to the home network");
}

Async::Task<> CheckNameAsync(Referrer referrer, QUrl address, std::stop_token token) {
    if (!IsWellKnown(address)) co_await CheckNotNearerAsync(referrer, address, token);
}

bool MustBeIdentified(const TavuConnection& connection) {
    if (connection.IsOfAnotherDevice()) return true;
    const bool isProved =
        ProvesRecipient(connection.address) || connection.DeviceId().isEmpty() || connection.IsJustIdentified();
    return !isProved && !FindAccessToken(connection, SafeToString(connection.address)).isEmpty();
}

QString AddAccessToken(const TavuConnection& connection, const QString& address) {
    const QString token = IsRecipientKnown(connection) ? FindAccessToken(connection, address) : QString();
    return token.isEmpty() ? address : ToFullUrl(address, {{TavuHeaders::XTavuToken, token}});
}

bool WouldTellToken(const TavuConnection& recipient, const QString& address) {
    if (!ParseQueryString(address).Has(TavuHeaders::XTavuToken)) return false;
    return !MayKnowTokensOfOthers(recipient) || (!IsSecure(recipient) && IsSecure(ParseAddress(address)));
}

}  // namespace TavuNet
