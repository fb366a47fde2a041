#pragma once

#include <App/Views/Video/VideoPlayerPageDataSource.h>

/// The items before and after the video of a page in its queue.
namespace Tavu {

/// The queue on this device that the page plays from, in its newest version; null without one.
std::shared_ptr<PlayQueue> GetCurrentQueue(const VideoPlayerPageDataSource& data);
/// The item that is `distance` places away from the present one, or the last one in that direction; null when there is
/// none.
PlayQueue::Item GetNeighbour(const VideoPlayerPageDataSource& data, const std::shared_ptr<PlayQueue>& queue,
                             int distance);

/// Whether the buttons for the next video (1) and the previous one (-1) lead anywhere.
bool CanSkip(const VideoPlayerPageDataSource& data, int direction);

/// The server's suggestions for the post-play screen. Empty when it sends none.
Async::Task<TavuNet::TavuContainer::Items> GetPostPlaySuggestionsAsync(PlayQueue::Item next, std::stop_token token);

}  // namespace Tavu
