#include "EventManager.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Devices/TavuPlayer.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using TavuNet::TavuTrace;

EventManager::EventManager() {
    // Before all others, on the thread that raises it.
    const auto first = [this](auto event, auto react) { connect(this, event, this, react, Qt::DirectConnection); };

    first(&EventManager::itemDeleted,
          [] { TavuTrace::Verbose("[{0}] - Notifying that item has been deleted", "EventManager"); });
    first(&EventManager::itemViewed, [](const Item&, std::chrono::milliseconds offset) {
        TavuTrace::Verbose("[{0}] - Notifying that item has been viewed (last offset: {1} ms)", "EventManager",
                           offset.count());
    });
    first(&EventManager::itemWatched, [](const Item&, int viewCount) {
        if (viewCount == 0) TavuTrace::Verbose("[{0}] - Notifying that item is unwatched", "EventManager");
        else TavuTrace::Verbose("[{0}] - Notifying that item has been watched {1} times", "EventManager", viewCount);
    });

    first(&EventManager::myTavuSignIn, &EventManager::anyMyTavuAccountEvent);
    for (const auto event :
         {&EventManager::myTavuSignOut, &EventManager::myTavuAccountSwitched, &EventManager::myTavuAccountUnlocked,
          &EventManager::myTavuAccountChanged, &EventManager::myTavuUnauthorizedError})
        first(event, &EventManager::anyMyTavuAccountEvent);
}

Async::Task<> EventManager::NotifySelectedPlayerChangedAsync(Player oldPlayer, Player newPlayer) {
    auto [deferral, over] = Async::Defer(AppLifetimeStatus::Current()->CancellationToken());
    emit selectedPlayerChanged(oldPlayer, newPlayer, std::move(deferral), {});

    const auto end = [](Async::Task<> over) -> Async::Task<> { co_await over.Ended(); };
    return end(over);
}

}  // namespace Tavu
