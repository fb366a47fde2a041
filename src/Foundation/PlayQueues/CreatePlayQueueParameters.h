#pragma once

#include "PlayQueue.h"

#include <Async/Task.h>

namespace Tavu {

/// What the user wants to play, and how. Mostly the items of a container, or a part of them.
///
///     CreatePlayQueueParameters{.container = season, .selectedItem = episode, .origin = "preplay"}
struct CreatePlayQueueParameters {
    using Item = PlayQueue::Item;

    PlayQueue::Container container = {};
    Item selectedItem = {};  ///< the first to be played; null for whatever comes first
    QString origin = {};     ///< where in the application it was started: a word of the usage metrics

    std::optional<TavuNet::MediaType> queueType = {};  ///< none: see `QueueType`
    std::optional<int> mediaIndex = {};                ///< the version of the selected item
    std::optional<std::chrono::milliseconds> offset = {};
    std::stop_token end = {};  ///< nobody wants it any more, and what plays by then stays
    /// Asked when the new queue is there; unless it answers true, what plays by then stays, too.
    std::function<Async::Task<bool>(const std::shared_ptr<PlayQueue>&)> mayPlay = {};

    bool shuffle = false;
    bool unwatched = false;   ///< only what the user has not watched, if there is any
    bool continuous = false;  ///< the server adds what follows in the library

    // Not the whole container, but …
    bool createFromChildren = false;                        ///< exactly the items that are in it now
    QString directoryAddressToCreateFrom = {};              ///< what the server lists there
    Item playlist = {};                                     ///< this one. No container is needed then
    TavuNet::TavuContainer::Items multiSelectedItems = {};  ///< what the user has picked, which is in the container

    /// `queueType`, else that of the selected or first item; none when there is nothing to play.
    std::optional<TavuNet::MediaType> QueueType() const;
};

/// For the server that has lost it: with the same item selected, but no trailers, and nothing of another library.
CreatePlayQueueParameters GetWishForSame(const PlayQueue& queue);

/// How a page plays videos that are not there for themselves, but in a photo album.
struct VideoPlayerOptions {
    struct Skip {
        std::function<bool()> isPossible;
        std::function<void()> execute;
    };

    bool hasPostPlay = true;  ///< shows what comes next when the video is over; otherwise the page does nothing
    bool hasPlayQueueButton = true;
    bool autoPlay = true;
    // In place of the neighbours in the queue.
    std::optional<Skip> skipPrevious = {};
    std::optional<Skip> skipNext = {};
    std::function<void()> onEnded = {};
    PlayQueue::Item item = {};  ///< in place of the queue's selected one
};

/// How a queue gets to the page that plays it.
struct PlayQueuePageNavigationParams {
    std::shared_ptr<PlayQueue> queue;
    QString playbackOrigin;
    std::optional<int> mediaIndex = {};  ///< the version to play; none for what was chosen when the queue was made
    std::optional<std::chrono::milliseconds> viewOffset = {};
    VideoPlayerOptions video = {};
};

}  // namespace Tavu
