#include "PushNotificationRegistrar.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tracing/Log.h>

#include <set>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log registrarLog{"PushNotificationRegistrar"};
constexpr auto interval = 15s;

}  // namespace

Async::Task<> PushNotificationRegistrar::TryRegisterAsync() {
    try {
        const QUrl address = co_await channel_.CreateAsync();
        connect(&channel_, &Platform::PushChannel::received, this,
                &PushNotificationRegistrar::OnPushNotificationReceived);
        auto headers = TavuDefaultHttpHeaders::Current();
        headers.deviceNotificationToken = address.toString();
        TavuDefaultHttpHeaders::SetCurrent(headers);
    } catch (const std::exception&) {
        registrarLog.Failed("calling CreatePushNotificationChannelForApplicationAsync");
        LogExceptionIfFaulted(AskServersAsync());
    }
}

/// Asks each server that is converting something for this device, until that is done. `SyncListManager` then announces
/// that the item is ready.
Async::Task<> PushNotificationRegistrar::AskServersAsync() {
    // Items that the server has finished. The account service may learn of it later.
    std::set<std::pair<qint64, int>> done;
    const auto keyOf = [](const TavuSyncItem& item) { return std::pair(item.id, item.version.value_or(0)); };
    while (true) {
        co_await Async::Clock::Current().DelayAsync(interval, Token());
        auto* lists = SyncListManager::Current();
        if (!lists || !Preferences::Current()->SyncWhenItemsReadyOnServer() || !SyncListManager::IsOwnerSignedIn() ||
            AppLifetimeStatus::Current()->IsSuspending())
            continue;
        std::set<QString> busy;
        for (const auto& item : lists->SyncItems())
            if (!item.IsComplete() && item.state != TavuSyncItemState::Failed && !done.contains(keyOf(item)))
                busy.insert(item.serverId);
        for (const auto& server : lists->GetServers()) {
            if (!busy.contains(server->id) || !server->IsAvailable()) continue;
            const auto list = co_await lists->TryGetServerSyncListAsync(server, Token());
            if (!list) continue;
            for (const auto& item : list->syncItems)
                if (item.IsComplete() && item.itemsReadyCount.value_or(0) == 0) done.insert(keyOf(item));
        }
    }
}

void PushNotificationRegistrar::OnPushNotificationReceived(const QString& launch) {
    const QString action = ParseQueryString(UnescapeDataString(launch)).Get("action");
    const bool isAboutSync = action == "syncItemCompleted" || action == "syncItemDeleted";
    auto* lists = SyncListManager::Current();
    if (!isAboutSync || !lists || !TavuServerManager::Current()->MyTavuAccount().IsSignedIn()) return;
    registrarLog.Debug("Received {0} push notification, refreshing sync list", action);
    LogExceptionIfFaulted(lists->TryRefreshAsync());
}

}  // namespace Tavu
