#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>

/// Everything between the press of a play button and the page that plays, including all questions. Each function
/// returns whether something plays now. There is one request at a time: while it is carried out, others are ignored,
/// and so are those from a page that the user has left. But a request from outside replaces the current one, and any
/// later request replaces that. Closing the question where to resume cancels the task. Main thread only.
namespace Tavu {

class PageBase;

enum class PagePlayMediaFlag {
    Quiet = 4,         ///< does not ask before only a part of a queue is cast: the controller knows
    FromOutside = 8,   ///< comes from a link, a voice command or a controller, so it is no second press
    WithoutPage = 16,  ///< plays music whatever page is open. The task ends when the music has begun
};
Q_DECLARE_FLAGS(PagePlayMediaFlags, PagePlayMediaFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PagePlayMediaFlags)

/// Plays items of a container. Without an offset, asks whether to resume.
Async::Task<bool> PlayMediaAsync(PageBase& page, CreatePlayQueueParameters request, PagePlayMediaFlags flags = {});
/// The same for anything that a play queue can be made of, such as a playlist.
Async::Task<bool> PlayNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request,
                                        PagePlayMediaFlags flags = {});
/// Plays an existing queue. It begins with `selectedItem`, if there is one.
Async::Task<bool> PlayPlayQueueAsync(PageBase& page, PlayQueuePageNavigationParams start,
                                     PlayQueue::Item selectedItem = {}, PagePlayMediaFlags flags = {});

/// Opens the page of a player. It replaces a page that plays or controls something itself.
Async::Task<bool> OpenInPlaceOfPlayerAsync(PageBase& page, NavigationPage kind, NavigationParameter parameter);
/// Only makes the queue, for a page that plays it itself. Null when the user keeps the present queue, or has been told
/// of a failure.
Async::Task<std::shared_ptr<PlayQueue>> CreateNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request);

Async::Task<bool> PlaySingleVideoAsync(PageBase& page, PlayQueue::Item item,
                                       std::optional<std::chrono::milliseconds> offset, QString origin);
/// Plays the video at `address` on the server of `item`. Errors are shown in a dialog.
Async::Task<> PlayVideoAtAsync(PageBase& page, PlayQueue::Item item, QString address, QString origin);
/// Resumes the item, and plays the following episodes after an episode.
Async::Task<bool> PlayOnDeckVideoAsync(PageBase& page, PlayQueue::Item item, QString origin);

/// Call this as soon as the user has chosen what to play, even if it has to be fetched first. All functions above do so
/// themselves.
void NotePlayRequest();
/// Stops when the user chooses something else to play. That cancels a link that is still being opened, and closes
/// messages about something that could not be played.
std::stop_token UntilNextPlayRequest();

}  // namespace Tavu
