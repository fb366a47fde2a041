#include "TavuServer.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "TavuServerManager.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/VersionParser.h>

#include <algorithm>

namespace TavuNet {

std::shared_ptr<TavuServer> TavuServer::FromSelf() {
    const auto port = SelfServerPort();
    if (!port) return nullptr;
    const auto headers = TavuDefaultHttpHeaders::Current();
    auto server = std::make_shared<TavuServer>(headers.clientIdentifier);
    server->name = headers.deviceName;
    server->product = headers.product;
    server->capabilities = ConnectionCapability::Secondary | ConnectionCapability::PhotoTranscoder;

    const auto connection = std::make_shared<TavuConnection>(QUrl(QStringLiteral("http://127.0.0.1:%1").arg(*port)));
    connection->ownership = ConnectionOwnership::Owned;
    connection->SetConnectionState(ConnectionState::Available);
    server->AddOrReplaceConnection(connection);
    return server;
}

std::shared_ptr<TavuServer> TavuServer::FromAttributes(const PropertyContainer& object, const QString& accountToken) {
    const QString id = object.Get("machineIdentifier");
    if (id.isEmpty()) return nullptr;
    auto server = std::make_shared<TavuServer>(id);
    server->name = object.Get("name");
    server->version = VersionParser::TryParse(object.Get("version")).value_or(QVersionNumber());

    const auto ownership = object.GetBoolean("owned")  ? ConnectionOwnership::Owned
                           : object.GetBoolean("home") ? ConnectionOwnership::Home
                                                       : ConnectionOwnership::Shared;
    QString token = object.Get("accessToken");
    if (token.isEmpty() && ownership == ConnectionOwnership::Owned) token = accountToken;
    const QString scheme = object.Get("scheme").isEmpty() ? QString(UriSchemes::Http) : object.Get("scheme");
    if (!UriSchemes::IsHttpOrHttps(scheme)) return server;
    const auto add = [&](const QString& host, int port, TavuConnectionType type) {
        const QUrl address = TryCreateUri(scheme, host.trimmed(), port);
        if (address.isEmpty()) return;
        const auto connection = std::make_shared<TavuConnection>(address);
        connection->accessToken = token;
        connection->ownership = ownership;
        connection->origin = ConnectionOrigin::MyTavu;
        connection->type = type;
        server->AddOrReplaceConnection(connection);
    };

    const QString address = object.Get("address");
    if (!server->name.isEmpty() && !server->version.isNull() && !address.isEmpty()) {
        const auto port = object.Get<std::optional<int>>("port");
        if (!port || !IsValidPort(*port)) return nullptr;
        const bool isSynced = object.GetBoolean("synced") && MyTavuHosts::IsMyTavuHost(address);
        add(address, *port, isSynced ? TavuConnectionType::MyTavu : TavuConnectionType::Remote);
    }
    for (const QString& host : object.Get("localAddresses").split(',', Qt::SkipEmptyParts))
        add(host, TavuClient::DefaultPort, TavuConnectionType::Local);
    return server;
}

bool TavuServer::IsSelf() const {
    const auto active = ActiveConnection();
    return active && IsSelfServer(active->address);
}

bool TavuServer::IsSecondary() const { return IsSupported(*this, ConnectionCapability::Secondary); }

bool TavuServer::IsShared() const {
    const auto connections = Connections();
    return std::any_of(connections.begin(), connections.end(), [](const auto& connection) {
        return connection->origin == ConnectionOrigin::MyTavu && connection->ownership == ConnectionOwnership::Shared;
    });
}

bool TavuServer::IsObsolete() const {
    return !IsSecondary() && !version.isNull() && version < TavuServerManager::MinimumServerVersion;
}

bool TavuServer::IsVersionOrGreater(const QVersionNumber& asked) const {
    return product == "Tavu Media Server" && !version.isNull() && version >= asked;
}

void TavuServer::OnConnectionTestedAvailable(const TavuContainer& answer) {
    if (const QString friendlyName = answer.Get("friendlyName"); !friendlyName.isEmpty()) name = friendlyName;
    if (const auto answered = VersionParser::TryParse(answer.Get("version"))) version = *answered;
}

ConnectionOwnership TavuServer::Ownership() const {
    if (const auto active = ActiveConnection()) return active->ownership;
    const auto connections = Connections();
    return connections.isEmpty() ? ConnectionOwnership::Unknown : connections.first()->ownership;
}

}  // namespace TavuNet
