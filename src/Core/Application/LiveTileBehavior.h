#pragma once

#include "ApplicationBehavior.h"

#include <Async/Lock.h>
#include <Foundation/Lifetime/BackgroundTaskSchedule.h>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class Preferences;

/// Keeps the live tile up to date with what is new for the current user, if the preferences allow one: at once, and
/// then every quarter of an hour. Made with `Async::Make`.
class LiveTileApplicationBehavior : public ApplicationBehavior, public Async::Object {
public:
    LiveTileApplicationBehavior(const Preferences& preferences, const TavuNet::TavuServerManager& serverManager)
        : preferences_(preferences), serverManager_(serverManager) {}

    void OnInitializingProcess() override;
    void OnStarted() override;
    void OnCurrentUserChanged() override { Renew(); }

private:
    void Renew();
    Async::Task<> RenewAsync(std::stop_token token);
    Async::Task<bool> RegisterOrUnregisterAsync();

    const Preferences& preferences_;
    const TavuNet::TavuServerManager& serverManager_;
    const std::shared_ptr<BackgroundTaskSchedule> schedule_ =
        Async::Make<BackgroundTaskSchedule>("LiveTileBackgroundTask", "tavu-live-tile", "Tavu live tile");
    bool isStarted_ = false;
    std::optional<qint64> userOnTile_;
    Async::Lock turns_;
    Async::Latest renewal_{Token()};
};

}  // namespace Tavu
