#pragma once

#include "AudioPlayer.h"

#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>

namespace Tavu {

/// A track with the source from which it is played.
struct Track {
    QUrl source;  ///< on a server, or a file of this device
    TavuAudioTrack origin;
    SongConversion conversion = {};

    /// Decides how the track is played, and asks its server for consent. A converted track begins at `position`. None
    /// when it cannot be played, which is logged. Fails with the server's `TavuHttpException` when the track was
    /// deleted, and with a `CopyNotFoundException` when this device has lost its copy and the server cannot send the
    /// track.
    static Async::Task<std::optional<Track>> FromTavuAudioTrackAsync(
        TavuAudioTrack track, std::chrono::milliseconds position,
        std::shared_ptr<PartPlaybackQualityDecisionEngine> qualities, std::stop_token token);
};

}  // namespace Tavu
