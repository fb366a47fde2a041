#pragma once

#include <chrono>

/// How far the buttons of the video and the music player go.
namespace Tavu::MediaPlayback {

inline constexpr std::chrono::seconds StepForwardInterval{30};
inline constexpr std::chrono::seconds StepBackInterval{10};
/// The button for the previous track leads to the beginning of the present one when that has played for longer.
inline constexpr std::chrono::seconds RestartTrackOnSkipPrevPosition{10};

}  // namespace Tavu::MediaPlayback
