#pragma once

#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>

namespace Tavu {

/// A track in the form in which it can be played.
struct Track {
    QUrl source;  ///< on a server, or a file of this device
    TavuAudioTrack origin;

    /// Decides how it is played, with the server's say in it. None when it cannot be; the log says why. Fails with the
    /// server's `TavuHttpException` when it was deleted.
    static Async::Task<std::optional<Track>> FromTavuAudioTrackAsync(
        TavuAudioTrack track, std::shared_ptr<PartPlaybackQualityDecisionEngine> qualities, std::stop_token token);
};

}  // namespace Tavu
