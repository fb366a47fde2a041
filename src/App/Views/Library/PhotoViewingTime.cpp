#include "PhotoViewingTime.h"

#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

void PhotoViewingTime::Save() {
    if (!since_) return;
    const auto now = Async::Clock::Current().Uptime();
    const auto time = now - *std::exchange(since_, now);
    auto* preferences = Preferences::Current();
    for (auto* total :
         {&preferences->MetricsEphemeralSessionPlaybackTime, &preferences->MetricsGlobalSessionPlaybackTime})
        total->Set((*total)() + time);
}

}  // namespace Tavu
