#pragma once

#include <Net/Http/TavuHttpException.h>

namespace TavuNet {

/// Why a player does not do what a controller wants from it. The controller gets a number and a text:
///
///     throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
enum class RemoteControlError {
    CommandNotSupportedInThisState,
    VideoPlaybackFailed,
    MusicPlaybackFailed,
    StreamNotFound,
    TavuMediaServerFailure,
};

TavuError ToError(RemoteControlError error);

}  // namespace TavuNet
