#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>

/// From the press of a play button to the page that plays, with all that has to be asked on the way. Each answers
/// whether something plays now. While one wish is carried out, others are ignored, but what comes from outside takes
/// its place, and gives way to whatever comes after it; ignored are also those from a page that the user has left.
/// Whoever closes the question where to resume cancels the task. Main thread only.
namespace Tavu {

class PageBase;

enum class PagePlayMediaFlag {
    Quiet = 4,         ///< a controller that plays a part of its queue knows that
    FromOutside = 8,   ///< a link, a voice command or a controller: no second press, but what is wanted now
    WithoutPage = 16,  ///< music that plays behind whatever the user looks at. Ends when it has begun
};
Q_DECLARE_FLAGS(PagePlayMediaFlags, PagePlayMediaFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PagePlayMediaFlags)

/// Items of a container. Without an offset, it asks whether to resume.
Async::Task<bool> PlayMediaAsync(PageBase& page, CreatePlayQueueParameters wish, PagePlayMediaFlags flags = {});
/// The same for all of which a play queue can be made, like a playlist.
Async::Task<bool> PlayNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters wish, PagePlayMediaFlags flags = {});
/// A queue that is there. It begins with `selectedItem`, if there is one.
Async::Task<bool> PlayPlayQueueAsync(PageBase& page, PlayQueuePageNavigationParams start,
                                     PlayQueue::Item selectedItem = {}, PagePlayMediaFlags flags = {});

/// The page of a player. A page that plays or controls something itself gives way to it.
Async::Task<bool> OpenInPlaceOfPlayerAsync(PageBase& page, NavigationPage kind, NavigationParameter parameter);
/// Only makes it, for a page that plays it itself. Null when the user keeps the one that he has, or knows what failed.
Async::Task<std::shared_ptr<PlayQueue>> CreateNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters wish);

Async::Task<bool> PlaySingleVideoAsync(PageBase& page, PlayQueue::Item item,
                                       std::optional<std::chrono::milliseconds> offset, QString origin);
/// The video that the server of `item` has there. What goes wrong is told in a dialog.
Async::Task<> PlayVideoAtAsync(PageBase& page, PlayQueue::Item item, QString address, QString origin);
/// Goes on with it, and after an episode with those that follow.
Async::Task<bool> PlayOnDeckVideoAsync(PageBase& page, PlayQueue::Item item, QString origin);

/// Somebody has chosen what to play, though it may have to be fetched first. All of the above say so themselves.
void NotePlayWish();
/// Stops with the next such choice. A link that is still on its way has no meaning then, nor has what is said about
/// something that could not be played.
std::stop_token UntilNextPlayWish();

}  // namespace Tavu
