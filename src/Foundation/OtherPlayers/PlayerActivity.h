#pragma once

#include "PlayerSubscriptionManager.h"

/// What the selected player does, as it has last reported. Main thread only.
namespace Tavu {

/// Empty when no player is selected.
inline TavuNet::TimelineData TimelineOnPlayer(TavuNet::MediaType type) {
    const auto* players = PlayerSubscriptionManager::Current();
    const auto timelines = players ? players->LastTimeline() : nullptr;
    return timelines ? timelines->GetTimeline(type).value_or(TavuNet::TimelineData()) : TavuNet::TimelineData();
}

inline TavuNet::TimelineState StateOnPlayer(TavuNet::MediaType type) {
    return TimelineOnPlayer(type).playState.value_or(TavuNet::TimelineState::Stopped);
}

/// Whether the player plays media of this type, or has paused it. After a stop it still names what it would play.
inline bool IsOpenOnPlayer(TavuNet::MediaType type) {
    return IsPlaying(StateOnPlayer(type)) || StateOnPlayer(type) == TavuNet::TimelineState::Paused;
}

/// What people mean on this player: the video or the music that plays, or is paused. After a video has begun, players
/// keep the paused music.
inline std::optional<TavuNet::MediaType> FindOpenOnPlayer() {
    using enum TavuNet::MediaType;
    if (IsOpenOnPlayer(Video) && !IsPlaying(StateOnPlayer(Music))) return Video;
    return IsOpenOnPlayer(Music) ? std::optional(Music) : std::nullopt;
}

/// Whether a song or a photo would end what the selected player plays. That is so for a film and, when a photo is
/// opened, with many players for music. Those that show photos while their music goes on, as Tavu does, offer control
/// of photos meanwhile. False for a film, which people play on purpose, when no player is selected, and when it shows
/// photos already.
inline bool WouldInterruptPlayer(TavuNet::MediaType type) {
    using enum TavuNet::MediaType;
    if (type == Video || IsOpenOnPlayer(Photo)) return false;
    const bool hasPhotosBesideMusic = TimelineOnPlayer(Photo)
                                          .controllable.value_or(TavuNet::PlayerControllable())
                                          .testFlag(TavuNet::PlayerControl::PlayPause);
    return IsOpenOnPlayer(Video) || (type == Photo && IsPlaying(StateOnPlayer(Music)) && !hasPhotosBesideMusic);
}

}  // namespace Tavu
