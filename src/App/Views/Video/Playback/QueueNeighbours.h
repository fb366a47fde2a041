#pragma once

#include <App/Views/Video/VideoPlayerPageDataSource.h>

/// What comes before and after the video of a page.
namespace Tavu {

/// The queue on this device that the page plays from, in its newest version; null without one.
std::shared_ptr<PlayQueue> GetCurrentQueue(const VideoPlayerPageDataSource& data);
/// The item at `distance` from what plays, or the last before that; null when there is none.
PlayQueue::Item GetNeighbour(const VideoPlayerPageDataSource& data, const std::shared_ptr<PlayQueue>& queue,
                             int distance);

/// Whether the buttons for the next video (1) and the previous one (-1) lead anywhere.
bool CanSkip(const VideoPlayerPageDataSource& data, int direction);

/// What people who have seen this may like. Empty when the server does not say.
Async::Task<TavuNet::TavuContainer::Items> GetPostPlaySuggestionsAsync(PlayQueue::Item next, std::stop_token token);

}  // namespace Tavu
