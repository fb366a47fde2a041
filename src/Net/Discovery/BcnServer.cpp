#include "BcnServer.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tools/VersionParser.h>

namespace TavuNet {

namespace {

/// A server that the account service lists must use one of the domains listed there. Others are believed, but get no
/// token.
bool IsDomainOf(const QString& serverId, const QUrl& address, const KnownDevices& known) {
    const auto server = known.FindServer(serverId);
    return !server || server->secureDomains.isEmpty() || server->IsInSecureDomain(address);
}

}  // namespace

BcnDevice::Advertisement BcnServer::CreateAdvertisementMessage() const {
    const auto self = TavuDefaultHttpHeaders::Current();
    const auto port = SelfServerPort();
    return {
        {"Content-Type", "tavu/media-server"},
        {"Name", self.deviceName},
        {"Server-Class", "secondary"},
        {"Port", port ? QString::number(*port) : QString()},
        {"Resource-Identifier", self.clientIdentifier},
        {"Version", self.version},
    };
}

std::shared_ptr<TavuDevice> BcnServer::CreateDevice(const Headers& headers) const {
    const QString version = headers["Version"];
    if (!headers.contains("Name") || (!version.isEmpty() && !VersionParser::TryParse(version))) return nullptr;
    const auto server = std::make_shared<TavuServer>(headers["Resource-Identifier"]);
    if (headers["Server-Class"] == "secondary") server->capabilities = ConnectionCapability::Secondary;
    return server;
}

/// A server that has a certificate announces its domain.
QUrl BcnServer::AddressOf(const QUrl& plain, const Headers& headers) const {
    const auto known = TavuServerManager::Published();
    if (!headers.contains("Host") || known->MyTavuAccount().accessToken.isEmpty()) return plain;
    QUrl secure = plain;
    secure.setScheme(UriSchemes::Https);
    secure.setHost(plain.host().replace('.', '-') + '.' + headers["Host"]);
    const bool isTrue = IsSecureTavuDirectHost(secure) && IsDomainOf(headers["Resource-Identifier"], secure, *known);
    return isTrue ? secure : plain;
}

}  // namespace TavuNet
