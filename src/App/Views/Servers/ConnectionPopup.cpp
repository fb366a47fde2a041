#include "ConnectionPopup.h"

#include <App/Popups/Toast.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/ConnectionRules.h>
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
    const auto* manager = TavuNet::TavuServerManager::Current();
    const auto known = manager->AllServers();
    try {
        const auto server = co_await AddServerAddressAsync(host_, port_, serverId_.isEmpty() ? claimedId_ : serverId_,
                                                           AppLifetimeStatus::Current()->CancellationToken());
        QString reason;
        TavuNet::CanBePrimaryServer(*manager, *server, reason);
        if (reason.isEmpty() || std::ranges::find(known, server) != known.end()) server_ = server;
        else  // it is in the list of servers now, but cannot be shown
            Toast::Show({.type = MessageType::Error, .content = tr("Can’t use %1. %2.").arg(server->name, reason)});
    } catch (const WrongPortException&) {
        isPortWrong_ = true;
        throw;
    } catch (const UnprovedServerException& failure) {
        claimedId_ = failure.serverId;
        throw;
    }
}

}  // namespace Tavu
