#pragma once

#include <chrono>

/// How far one press of a step button seeks, in the video player and the music player.
namespace Tavu::MediaPlayback {

inline constexpr std::chrono::seconds StepForwardInterval{30};
inline constexpr std::chrono::seconds StepBackInterval{10};
/// The button for the previous track restarts the present one when that has played for longer than this.
inline constexpr std::chrono::seconds RestartTrackOnSkipPrevPosition{10};

}  // namespace Tavu::MediaPlayback
