#pragma once

#include <Foundation/PlayQueues/PlayQueue.h>

namespace Tavu {

/// What a new version of the play queue means for the song that plays.
struct QueueChange {
    enum class Song {
        Stays,
        Removed,
        InOtherPart,  ///< the server has sent a part of a long queue in which the song is not
    };

    Song song = Song::Stays;
    /// The entry to select: the song itself, or the one that follows the removed song. None when the server has
    /// selected the right one, or nothing is left around the removed song.
    std::optional<int> selection = {};
};

/// `song` is the number of the song's entry. `before` and `after` are versions of the same queue.
QueueChange FollowSong(int song, const PlayQueue& before, const PlayQueue& after);

}  // namespace Tavu
