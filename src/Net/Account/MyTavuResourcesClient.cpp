#include "MyTavuResourcesClient.h"

#include <Net/Devices/Descriptions.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuContainer.h>

namespace TavuNet {

namespace {

Async::Task<std::vector<std::shared_ptr<TavuItem>>> GetServersAndPlayers(MyTavuResourcesClient resources,
                                                                         QString accessToken, std::stop_token token) {
    const auto list =
        co_await resources.GetOwnContainerAsync(accessToken, "/tms/resources.xml?includeRelay=1&includeHttps=1", token);
    const QString ourselves = TavuDefaultHttpHeaders::Current().clientIdentifier;
    std::vector<std::shared_ptr<TavuItem>> devices;
    for (const auto& device : list->Children())
        if (device->Get("clientIdentifier") != ourselves &&
            ToTavuProvidesFlags(device->Get("provides")) & (TavuProvide::Server | TavuProvide::Player))
            devices.push_back(device);
    co_return devices;
}

}  // namespace

Async::Task<std::vector<std::shared_ptr<TavuItem>>> MyTavuResourcesClient::GetServersAndPlayersAsync(
    QString accessToken, std::stop_token token) const {
    return GetServersAndPlayers(*this, accessToken, token);
}

}  // namespace TavuNet
