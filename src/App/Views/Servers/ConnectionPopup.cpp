#include "ConnectionPopup.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

ConnectionPopup::ConnectionPopup(QString action, QString serverId,
                                 const std::shared_ptr<TavuNet::TavuConnection>& edited)
    : action_(std::move(action)),
      serverId_(std::move(serverId)),
      port_(QString::number(TavuNet::TavuClient::DefaultPort)) {
    if (!edited) return;
    host_ = startingHost_ = edited->address.host();
    port_ = startingPort_ = QString::number(edited->address.port(80));
}

bool ConnectionPopup::IsComplete() const {
    return (host_ != startingHost_ || port_ != startingPort_) && !host_.isEmpty() && !port_.isEmpty();
}

Async::Task<> ConnectionPopup::SendAsync() {
    isPortWrong_ = false;
    const auto known = TavuNet::TavuServerManager::Current()->AllServers();
    try {
        const auto server =
            co_await AddServerAddressAsync(host_, port_, serverId_, AppLifetimeStatus::Current()->CancellationToken());
        if (std::ranges::find(known, server) != known.end()) knownServer_ = server;
    } catch (const WrongPortException&) {
        isPortWrong_ = true;
        throw;
    }
}

}  // namespace Tavu
