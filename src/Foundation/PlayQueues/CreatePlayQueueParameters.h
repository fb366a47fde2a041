#pragma once

#include "PlayQueue.h"

#include <Async/Task.h>

namespace Tavu {

/// What the user wants to play, and how. Usually the items of a container, or a part of them.
///
///     CreatePlayQueueParameters{.container = season, .selectedItem = episode, .origin = "preplay"}
struct CreatePlayQueueParameters {
    using Item = PlayQueue::Item;

    PlayQueue::Container container = {};
    Item selectedItem = {};  ///< the item to begin with; null for the first one
    QString origin = {};     ///< where in the application playback was started, for the usage metrics

    std::optional<TavuNet::MediaType> queueType = {};  ///< none: see `QueueType`
    std::optional<int> mediaIndex = {};                ///< the version of the selected item
    std::optional<std::chrono::milliseconds> offset = {};
    std::stop_token end = {};  ///< cancels the request; whatever plays already goes on
    /// Asked when the new queue is ready. Unless it answers true, whatever plays already goes on.
    std::function<Async::Task<bool>(const std::shared_ptr<PlayQueue>&)> mayPlay = {};

    bool shuffle = false;
    bool unwatched = false;   ///< only what the user has not watched, if there is any
    bool continuous = false;  ///< the server adds what follows in the library

    // Not the whole container, but …
    bool createFromChildren = false;                        ///< exactly the items that are in the container now
    QString directoryAddressToCreateFrom = {};              ///< what the server lists at this address
    Item playlist = {};                                     ///< this playlist; then no container is needed
    TavuNet::TavuContainer::Items multiSelectedItems = {};  ///< the items of the container that the user has selected

    /// `queueType` or, without one, the type of the selected or first item; none when there is nothing to play.
    std::optional<TavuNet::MediaType> QueueType() const;
};

/// For a queue that its server has lost: the parameters to create it again with the same item selected, but without
/// trailers and items of other libraries.
CreatePlayQueueParameters GetRequestToRecreate(const PlayQueue& queue);

/// How a page plays a video that is part of a photo album.
struct VideoPlayerOptions {
    struct Skip {
        std::function<bool()> isPossible;
        std::function<void()> execute;
    };

    bool hasPostPlay = true;  ///< shows what comes next when the video has ended; otherwise the page does nothing then
    bool hasPlayQueueButton = true;
    bool autoPlay = true;
    // Replace the way to the previous and next item of the queue.
    std::optional<Skip> skipPrevious = {};
    std::optional<Skip> skipNext = {};
    std::function<void()> onEnded = {};
    PlayQueue::Item item = {};  ///< played instead of the queue's selected item
};

/// The parameters of the page that plays a queue.
struct PlayQueuePageNavigationParams {
    std::shared_ptr<PlayQueue> queue;
    QString playbackOrigin;
    /// The version to play; none for the one that was chosen when the queue was made.
    std::optional<int> mediaIndex = {};
    std::optional<std::chrono::milliseconds> viewOffset = {};
    VideoPlayerOptions video = {};
};

}  // namespace Tavu
