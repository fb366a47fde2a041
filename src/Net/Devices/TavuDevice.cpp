#include "TavuDevice.h"

#include <algorithm>

namespace TavuNet {

void TavuDevice::AddOrReplaceConnection(const std::shared_ptr<TavuConnection>& connection) {
    connection->SetDevice(shared_from_this());
    const auto known = std::find_if(connections_.begin(), connections_.end(),
                                    [&](const auto& other) { return other->address == connection->address; });
    const bool becomesActive = !activeConnection_ || (known != connections_.end() && *known == activeConnection_);
    if (known != connections_.end()) *known = connection;
    else connections_.append(connection);
    if (becomesActive) activeConnection_ = connection;
}

bool TavuDevice::TrySetActiveConnection(const std::shared_ptr<TavuConnection>& connection) {
    if (connection && !connections_.contains(connection)) return false;
    activeConnection_ = connection;
    return true;
}

QString TavuDevice::GetAnyAccessToken() const {
    for (const auto& connection : connections_)
        if (!connection->accessToken.isEmpty()) return connection->accessToken;
    return {};
}

void TavuDevice::CopyConnections() {
    for (auto& connection : connections_) {
        const auto copy = std::make_shared<TavuConnection>(*connection);
        copy->SetDevice(shared_from_this());
        if (activeConnection_ == connection) activeConnection_ = copy;
        if (connectionQueuedForApproval == connection) connectionQueuedForApproval = copy;
        connection = copy;
    }
}

}  // namespace TavuNet
