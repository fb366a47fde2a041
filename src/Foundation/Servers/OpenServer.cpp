#include "OpenServer.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<> OpenServerAsync(QString address, std::stop_token token) {
    auto* manager = TavuServerManager::Current();
    const auto connection =
        std::make_shared<TavuConnection>(QUrl(address).adjusted(QUrl::RemovePath | QUrl::RemoveQuery));
    connection->ownership = ConnectionOwnership::Owned;
    const auto root = co_await TavuClient(connection).GetContainerAsync("/", token);
    const QString id = root->Get("machineIdentifier");
    if (id.isEmpty()) throw TavuException("There is no media server at " + address);

    manager->MergeConnection(std::make_shared<TavuServer>(id), connection);
    const auto server = manager->FindServer(id);
    if (!server) throw TavuException("The media server is of no use");
    co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    manager->SetPrimaryServer(server);
}

}  // namespace Tavu
