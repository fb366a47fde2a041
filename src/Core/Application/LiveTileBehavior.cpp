#include "LiveTileBehavior.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/LiveTile/LiveTile.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Desktop/Tile.h>

namespace Tavu {

namespace {

constexpr TavuNet::Log taskLog{"LiveTileBackgroundTask"};

/// When this fails, the tile goes on showing items of the user before.
Async::Task<> ClearTileAsync() {
    try {
        co_await Async::RunInBackground(&Platform::TileUpdater::Clear);
    } catch (const std::exception&) {
        taskLog.Failed("clearing TileUpdater");
    }
}

}  // namespace

void LiveTileApplicationBehavior::OnInitializingProcess() {
    userOnTile_ = serverManager_.MyTavuAccount().id;
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, this, [this](const QString& name) {
        if (name == preferences_.LiveTileEnabled.key || name == preferences_.LiveTileDisabledOnCellular.key) Renew();
    });
}

void LiveTileApplicationBehavior::OnStarted() {
    isStarted_ = true;
    Renew();
}

void LiveTileApplicationBehavior::Renew() {
    if (isStarted_) TavuNet::LogExceptionIfFaulted(RenewAsync(renewal_.Begin()));
}

Async::Task<> LiveTileApplicationBehavior::RenewAsync(std::stop_token token) {
    const auto turn = co_await turns_.Obtain(token);
    const qint64 user = serverManager_.MyTavuAccount().id;
    if (std::exchange(userOnTile_, user) != user) co_await ClearTileAsync();
    if (!co_await RegisterOrUnregisterAsync()) co_return;
    while (serverManager_.IsDiscoveringServers())  // the servers of a new user are still being looked for
        co_await Async::Emitted(&serverManager_, &TavuNet::TavuServerManager::serverDiscoveryStopped, token);
    co_await RefreshLiveTileAsync(token);
}

Async::Task<bool> LiveTileApplicationBehavior::RegisterOrUnregisterAsync() {
    const bool isWanted = IsLiveTileWanted(preferences_);
    taskLog.Debug("Live Tile is {0}", isWanted ? "enabled" : "disabled");
    if (isWanted) co_return co_await schedule_->RegisterAsync();
    co_await ClearTileAsync();
    co_await schedule_->UnregisterAsync();
    co_return false;
}

}  // namespace Tavu
