#include "PushNotificationRegistrar.h"

#include <Foundation/Sync/SyncListManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto registrarTag = "PushNotificationRegistrar";

}  // namespace

Async::Task<> PushNotificationRegistrar::TryRegisterAsync() {
    try {
        const QUrl address = co_await channel_.CreateAsync();
        connect(&channel_, &Platform::PushChannel::received, this,
                &PushNotificationRegistrar::OnPushNotificationReceived);
        auto headers = TavuDefaultHttpHeaders::Current();
        headers.deviceNotificationToken = address.toString();
        TavuDefaultHttpHeaders::SetCurrent(headers);
    } catch (const std::exception& failure) {
        TavuTrace::Error("[{0}] - {1} calling CreatePushNotificationChannelForApplicationAsync: {2}", registrarTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

void PushNotificationRegistrar::OnPushNotificationReceived(const QString& launch) {
    const QString action = ParseQueryString(UnescapeDataString(launch)).Get("action");
    const bool isAboutSync = action == "syncItemCompleted" || action == "syncItemDeleted";
    auto* lists = SyncListManager::Current();
    if (!isAboutSync || !lists || !TavuServerManager::Current()->MyTavuAccount().IsSignedIn()) return;
    TavuTrace::Debug("[{0}] - Received {1} push notification, refreshing sync list", registrarTag, action);
    LogExceptionIfFaulted(lists->TryRefreshAsync());
}

}  // namespace Tavu
