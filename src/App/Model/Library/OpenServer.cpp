#include "OpenServer.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/TavuException.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<> AddPrimaryServerAsync(QUrl address, std::stop_token token) {
    const auto connection = std::make_shared<TavuConnection>(address);
    const auto root = co_await TavuClient(connection).GetContainerAsync("/", token);
    const auto server = std::make_shared<TavuServer>(root->Get("machineIdentifier"));
    server->name = root->Get("friendlyName");
    server->version = QVersionNumber::fromString(root->Get("version"));
    server->capabilities = ConnectionCapability::PhotoTranscoder | ConnectionCapability::Multiuser;
    server->isOnOurNetwork = true;
    connection->SetConnectionState(ConnectionState::Available);
    connection->ownership = ConnectionOwnership::Owned;
    server->AddOrReplaceConnection(connection);
    TavuServerManager::Current()->AddServer(server);
    TavuServerManager::Current()->SetPrimaryServer(server);
}

Async::Task<QString> FindFilmsAsync(TavuClient::Pointer client, std::stop_token token) {
    const auto sections = co_await client->GetContainerAsync("/library/sections", token);
    const auto films = std::ranges::find(sections->Children(), TavuItemType::MovieSection, &TavuItem::Type);
    if (films == sections->Children().end()) throw TavuException("There are no films on this server");
    co_return CombinePaths((*films)->Address(), "all");
}

std::shared_ptr<SectionItems> Open(const TavuClient::Pointer& client, const QString& path) {
    const auto items = Async::Make<SectionItems>(client, path);
    items->Load();
    return items;
}

}  // namespace

Async::Task<std::shared_ptr<SectionItems>> OpenServerAsync(QString address, std::stop_token token) {
    co_await AddPrimaryServerAsync(QUrl(address).adjusted(QUrl::RemovePath | QUrl::RemoveQuery), token);
    const QString path = QUrl(address).path();
    if (path.length() <= 1) co_return co_await OpenPrimaryServerAsync(token);
    co_return Open(TavuClient::FromPrimaryServer(), path);
}

Async::Task<std::shared_ptr<SectionItems>> OpenPrimaryServerAsync(std::stop_token token) {
    const auto client = TavuClient::FromPrimaryServer();
    if (!client) throw TavuException("There is no way to the primary server");
    co_return Open(client, co_await FindFilmsAsync(client, token));
}

}  // namespace Tavu
