#pragma once

#include "PlayerSubscriptionManager.h"

namespace Tavu {

/// Whether the selected player has a film, or plays music, and shows no photos. Many players would end that for a
/// photo. False when no player is selected. Main thread only.
inline bool IsPlayerBusyWithoutPhotos() {
    using TavuNet::MediaType;
    using enum TavuNet::TimelineState;
    const auto timelines = PlayerSubscriptionManager::Current()->LastTimeline();
    const auto stateOf = [&](MediaType type) {
        const auto timeline = timelines ? timelines->GetTimeline(type) : std::nullopt;
        return timeline ? timeline->playState.value_or(Stopped) : Stopped;
    };
    return stateOf(MediaType::Photo) == Stopped &&
           (stateOf(MediaType::Video) != Stopped || IsPlaying(stateOf(MediaType::Music)));
}

}  // namespace Tavu
