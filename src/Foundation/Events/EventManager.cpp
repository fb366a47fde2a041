#include "EventManager.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Devices/TavuPlayer.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using TavuNet::Log;

EventManager::EventManager() {
    // These listeners come before all others, and run on the thread that raises the event.
    const auto first = [this](auto event, auto react) {
        Platform::Listen(this, event, this, react, Qt::DirectConnection);
    };

    first(&EventManager::itemDeleted, [] { Log("EventManager").Verbose("Notifying that item has been deleted"); });
    first(&EventManager::itemViewed, [](const Item&, std::chrono::milliseconds offset) {
        Log("EventManager").Verbose("Notifying that item has been viewed (last offset: {0} ms)", offset.count());
    });
    first(&EventManager::itemWatched, [](const Item&, int viewCount) {
        if (viewCount == 0) Log("EventManager").Verbose("Notifying that item is unwatched");
        else Log("EventManager").Verbose("Notifying that item has been watched {0} times", viewCount);
    });
}

Async::Task<> EventManager::NotifySelectedPlayerChangedAsync(Player oldPlayer, Player newPlayer) {
    auto [deferral, over] = Async::Defer(AppLifetimeStatus::Current()->CancellationToken());
    emit selectedPlayerChanged(oldPlayer, newPlayer, std::move(deferral), {});

    const auto end = [](Async::Task<> over) -> Async::Task<> { co_await over.Ended(); };
    return end(over);
}

}  // namespace Tavu
