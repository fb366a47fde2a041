#include "ThisMachine.h"

#include "NetworkReply.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>

#include <QHostInfo>
#include <QNetworkInterface>

#include <algorithm>

namespace TavuNet {

namespace {

using Addresses = QList<QHostAddress>;

/// One form for each: IPv6 has another for all of IPv4, and a scope says only by which interface.
QHostAddress Normal(QHostAddress address) {
    bool isIpv4 = false;
    const quint32 number = address.toIPv4Address(&isIpv4);
    if (isIpv4) return QHostAddress(number);
    address.setScopeId({});
    return address;
}

bool IsNeighbour(const QHostAddress& address) {
    const auto interfaces = QNetworkInterface::allInterfaces();
    return std::ranges::any_of(interfaces, [&](const QNetworkInterface& interface) {
        const auto entries = interface.addressEntries();
        return std::ranges::any_of(entries, [&](const QNetworkAddressEntry& entry) {
            return address.isInSubnet(entry.ip(), entry.prefixLength());
        });
    });
}

bool IsAtHome(const QHostAddress& address) {
    return IsOfThisMachine(address) || address.isLinkLocal() || address.isUniqueLocalUnicast() ||
           IsPrivateNetworkHost(address.toString()) || IsNeighbour(address);
}

/// Null for a name. That of a secure direct host is the address in it.
QHostAddress NumberIn(const QUrl& address) {
    return Normal(
        QHostAddress(IsSecureTavuDirectHost(address) ? ConvertTavuDirectHostToFallbackHost(address) : address.host()));
}

Async::Task<Addresses> LookUpAsync(QUrl address, std::stop_token token) {
    if (const QHostAddress number = NumberIn(address); !number.isNull()) co_return Addresses{number};
    const Async::Completion<QHostInfo> lookup;
    QObject context;
    QHostInfo::lookupHost(address.host(), &context, [lookup](const QHostInfo& info) { lookup.Set(info); });
    Addresses addresses = (co_await lookup.Awaited(token)).addresses();
    std::ranges::transform(addresses, addresses.begin(), Normal);
    co_return addresses;
}

[[noreturn]] void Refuse(const char* reason) { throw HttpRequestException(QNetworkReply::ContentAccessDenied, reason); }

}  // namespace

bool IsOfThisMachine(const QHostAddress& place) {
    const QHostAddress address = Normal(place);
    const auto own = QNetworkInterface::allAddresses();
    return address.isLoopback() || address == QHostAddress(QHostAddress::AnyIPv4) ||
           address == QHostAddress(QHostAddress::AnyIPv6) || std::ranges::find(own, address, Normal) != own.end();
}

bool IsWellKnown(const QUrl& address) {
    using namespace MyTavuHosts;
    const QString name = address.host();
    if (!NumberIn(address).isNull() || IsLocalhost(address) || IsMyTavuHost(name) || IsTheNodeHost(name) ||
        IsCloudServerHost(name) || IsMetricsHost(name) || name == MyTavuPubSubUrl().host())
        return true;
    const auto connection = TavuServerManager::Published()->GetConnection(address);
    return connection && connection->ownership != ConnectionOwnership::Shared;
}

bool LeadsHere(const QUrl& address) {
    if (address.host().isEmpty()) return false;
    const QHostAddress number = NumberIn(address);
    return IsLocalhost(address) || (!number.isNull() && IsOfThisMachine(number));
}

bool IsNearby(const QUrl& address) {
    const QHostAddress number = NumberIn(address);
    return LeadsHere(address) || (!number.isNull() && IsNeighbour(number));
}

bool MayLeadTo(const QUrl& sender, const QUrl& address) {
    if (address.authority() == sender.authority() || !LeadsHere(address)) return true;
    return IsSelfServer(sender) ? IsSelfServer(address) : LeadsHere(sender);
}

Async::Task<Asker> FindAskerAsync(QUrl server, std::stop_token token) {
    const Addresses addresses = co_await LookUpAsync(server, token);
    co_return !addresses.isEmpty() && std::ranges::all_of(addresses, IsAtHome) ? Asker::ServerAtHome : Asker::Stranger;
}

Async::Task<> CheckWayAsync(Asker asker, QUrl sender, QUrl address, std::stop_token token) {
    const bool isUser = asker == Asker::User;
    if (isUser && (sender.isEmpty() ? IsWellKnown(address) : sender.host() == address.host())) co_return;
    const Addresses places = co_await LookUpAsync(address, token);
    if (std::ranges::any_of(places, IsOfThisMachine)) {
        const Addresses from = isUser && !sender.isEmpty() ? co_await LookUpAsync(sender, token) : Addresses();
        if (!std::ranges::any_of(from, IsOfThisMachine)) Refuse("The address leads to this machine");
    } else if (asker == Asker::Stranger && std::ranges::any_of(places, IsAtHome)) {
        Refuse("The address leads to the home network");
    }
}

}  // namespace TavuNet
