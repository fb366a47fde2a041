#pragma once

#include "PlayerSubscriptionManager.h"

namespace Tavu {

/// Whether a photo would end what the selected player plays. That is so for a film, and with many players for music.
/// Those that show photos while their music goes on, as Tavu does, offer control of photos meanwhile. False when no
/// player is selected, and when it shows photos already. Main thread only.
inline bool WouldPhotoEndPlayback() {
    using TavuNet::MediaType;
    using enum TavuNet::TimelineState;
    const auto timelines = PlayerSubscriptionManager::Current()->LastTimeline();
    const auto timelineOf = [&](MediaType type) {
        return timelines ? timelines->GetTimeline(type).value_or(TavuNet::TimelineData()) : TavuNet::TimelineData();
    };
    const auto stateOf = [&](MediaType type) { return timelineOf(type).playState.value_or(Stopped); };
    const bool hasPhotosBesideMusic = timelineOf(MediaType::Photo)
                                          .controllable.value_or(TavuNet::PlayerControllable())
                                          .testFlag(TavuNet::PlayerControl::PlayPause);
    return stateOf(MediaType::Photo) == Stopped &&
           (stateOf(MediaType::Video) != Stopped || (IsPlaying(stateOf(MediaType::Music)) && !hasPhotosBesideMusic));
}

}  // namespace Tavu
