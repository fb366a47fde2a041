#include "TavuServer.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "Descriptions.h"
#include "TavuServerManager.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/VersionParser.h>
#include <Net/Tracing/Log.h>

#include <algorithm>

namespace TavuNet {

std::shared_ptr<TavuServer> TavuServer::FromSelf() {
    const auto port = SelfServerPort();
    if (!port) return nullptr;
    const auto headers = TavuDefaultHttpHeaders::Current();
    auto server = std::make_shared<TavuServer>(headers.clientIdentifier);
    server->name = headers.deviceName;
    server->product = headers.product;
    server->version = VersionParser::TryParse(headers.version).value_or(QVersionNumber());
    server->capabilities = ConnectionCapability::Secondary | ConnectionCapability::PhotoTranscoder;
    server->isPresent = true;
    server->isOnOurNetwork = true;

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
    server->SetServerPropertiesFrom(object);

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
        connection->isNamedByOthers = true;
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

bool TavuServer::IsInSecureDomain(const QUrl& address) const {
    return IsSecureTavuDirectHost(address) && secureDomains.contains(DomainOfTavuDirectHost(address));
}

void TavuServer::OnConnectionTestedAvailable(const TavuContainer& answer) {
    if (const QString friendlyName = answer.Get("friendlyName"); !friendlyName.isEmpty()) name = friendlyName;
    if (const auto answered = VersionParser::TryParse(answer.Get("version"))) version = *answered;
}

void TavuServer::SetServerPropertiesFrom(const PropertyContainer& element) {
    sourceTitle = element.Get("sourceTitle");
    ownerId = element.Get("ownerId");
    platform = element.Get("platform");
    isHttpsRequired = element.GetBoolean("httpsRequired");
    hasRelay = element.GetBoolean("relay");
}

void TavuServer::SetServerPropertiesFrom(const TavuServer& other) {
    name = other.name;
    platform = other.platform;
    sourceTitle = other.sourceTitle;
    isHttpsRequired = other.isHttpsRequired;
    secureDomains = other.secureDomains;
    hasRelay = other.hasRelay;
    if (!other.product.isEmpty()) product = other.product;
    if (!other.ownerId.isEmpty()) ownerId = other.ownerId;
    isPresent |= other.isPresent;
}

void TavuServer::SetCustomProperties(const PropertyContainer& properties) {
    customProperties_ = properties;
    Async::Changes::Change change(deviceChanges);
    change.Tell([self = shared_from_this(), this] { emit customPropertiesChanged(); });
}

void TavuServer::SetCustomProperty(const QString& name, const QString& value) {
    const std::string key = name.toStdString();
    if (customProperties_.Has(key) && customProperties_.Get(key) == value) return;
    PropertyContainer properties = customProperties_;
    properties.Set(key, value);
    SetCustomProperties(properties);
}

Async::Task<> TavuServer::FetchLibrarySectionsAsync(std::stop_token token) {
    return FetchLibrarySectionsAsync(std::static_pointer_cast<TavuServer>(shared_from_this()), std::move(token));
}

Async::Task<> TavuServer::FetchLibrarySectionsAsync(std::shared_ptr<TavuServer> server, std::stop_token token) {
    if (!server->IsRefreshAllowedForLibrarySections()) co_return;
    server->lastLibrarySectionsUpdate_ = Async::Clock::Current().Uptime();
    try {
        const auto sections = co_await TavuClient::FromDevice(server)->GetContainerAsync("/library/sections", token);
        server->librarySectionInfo.clear();
        for (const auto& section : sections->Children())
            server->librarySectionInfo.append({section->GetBoolean("allowSync"), section->Get("uuid")});
        emit server->changed();
        server->PruneObsoleteProperties();
    } catch (...) {
        const auto failure = std::current_exception();
        Log("TavuServer").Failed(failure, "getting library sections from {0}", server->name);
        server->lastLibrarySectionsUpdate_.reset();
    }
}

bool TavuServer::IsRefreshAllowedForLibrarySections() const {
    const bool isPrimary = TavuServerManager::Current()->PrimaryServer().get() == this;
    const bool isFresh = lastLibrarySectionsUpdate_ &&
                         Async::Clock::Current().Uptime() - *lastLibrarySectionsUpdate_ < std::chrono::minutes(1);
    return (isPrimary ? ActiveConnection() != nullptr : IsAvailable() && !IsSecondary()) && !isFresh;
}

/// Removes the properties of sections that are gone, and the reminder to claim the server once it is signed in.
void TavuServer::PruneObsoleteProperties() {
    const auto isObsolete = [this](const QStringList& name) {
        if (name.first() == ClaimReminderNs) return IsSupported(*this, ConnectionCapability::IsSignedIntoMyTavu);
        // A server that has only just started may list no sections yet.
        return name.first() == LibrarySectionNs && !librarySectionInfo.isEmpty() &&
               (name.size() != 3 ||
                std::ranges::find(librarySectionInfo, name[1], &LibrarySectionInfo::uuid) == librarySectionInfo.end());
    };
    PropertyContainer kept = customProperties_;
    for (const auto& [name, value] : customProperties_.Properties())
        if (isObsolete(QString::fromUtf8(name.data(), qsizetype(name.size())).split(':'))) kept.Delete(name);
    if (kept.Properties().size() != customProperties_.Properties().size()) SetCustomProperties(kept);
}

bool TavuServer::IsCloudSync() const {
    const auto active = ActiveConnection();
    return active && active->IsCloudSync();
}

bool TavuServer::IsCloudServer() const {
    const auto active = ActiveConnection();
    return platform == "cloud" || (active && MyTavuHosts::IsCloudServerHost(active->address.host()));
}

QString TavuServer::ToString() const {
    QStringList attributes{version.toString()};
    if (IsSecondary()) attributes << (IsCloudSync() ? "cloud sync" : "secondary");
    if (const auto active = ActiveConnection()) attributes << ToDescription(active->ownership);
    const QString text = attributes.join(", ");
    return text.isEmpty() ? name : QStringLiteral("%1 (%2)").arg(name, text);
}

ConnectionOwnership TavuServer::Ownership() const {
    if (const auto active = ActiveConnection()) return active->ownership;
    const auto connections = Connections();
    return connections.isEmpty() ? ConnectionOwnership::Unknown : connections.first()->ownership;
}

}  // namespace TavuNet
