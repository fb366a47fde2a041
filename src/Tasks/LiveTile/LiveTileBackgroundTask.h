#pragma once

#include <Foundation/LiveTile/LiveTile.h>
#include <Foundation/Preferences/Preferences.h>
#include <Tasks/BackgroundTask.h>

namespace Tavu {

/// Updates the live tile, once.
class LiveTileBackgroundTask : public BackgroundTask {
public:
    const char* Name() const override { return "LiveTileBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::LiveTileBackgroundTask; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override {
        co_await process->network->AskedAsync();
        co_await process->RestoreAsync();
        // The device may have changed to mobile data since the task was registered.
        if (IsLiveTileWanted(*process->preferences)) co_await RefreshLiveTileAsync(token);
    }
};

}  // namespace Tavu
