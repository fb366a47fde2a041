#pragma once

#include <Async/Scope.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>
#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>

/// Everything between the press of a play button and the page that plays, including all questions. Each function
/// returns whether something plays now. What was pressed last plays: a request replaces the one before, which may still
/// be waiting for a server. Ignored are only a second press for the same thing, and requests from a page that the user
/// has left. Closing the question where to resume cancels the task. Main thread only.
namespace Tavu {

class PageBase;

enum class PagePlayMediaFlag {
    Quiet = 4,         ///< does not ask before only a part of a queue is cast: the controller knows
    FromOutside = 8,   ///< comes from a link, a voice command or a controller, so it is no second press
    WithoutPage = 16,  ///< plays music whatever page is open. The task ends when the music has begun
};
Q_DECLARE_FLAGS(PagePlayMediaFlags, PagePlayMediaFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PagePlayMediaFlags)

/// One press of a play button, until something plays. The functions below begin it themselves. Code that first has to
/// fetch what was chosen begins it before that, and passes its token on as `end`:
///
///     const PlayRequest press(page, {.selectedItem = song});
///     if (!press) co_return;
///     const auto album = co_await client->GetContainerAsync(address, press.Token());
///     co_await PlayMediaAsync(page, {.container = album, .selectedItem = song, .end = press.Token()});
class PlayRequest {
public:
    /// `choice` tells a second press for the same thing from the choice of something else.
    PlayRequest(PageBase& page, CreatePlayQueueParameters choice, PagePlayMediaFlags flags = {});
    PlayRequest(const PlayRequest&) = delete;
    ~PlayRequest();

    /// Cancels the current request and closes its questions.
    static void EndCurrent();

    /// False when the press is to be ignored.
    explicit operator bool() const { return scope_.has_value(); }
    /// Stops when another request replaces this one, or when the user leaves the page.
    std::stop_token Token() const { return token_; }

private:
    static inline PlayRequest* current_ = nullptr;
    const CreatePlayQueueParameters choice_;
    const bool isFromOutside_;
    std::optional<Async::Scope> scope_;
    std::stop_token token_;
};

/// Plays items of a container. Without an offset, asks whether to resume.
Async::Task<bool> PlayMediaAsync(PageBase& page, CreatePlayQueueParameters request, PagePlayMediaFlags flags = {});
/// The same for anything that a play queue can be made of, such as a playlist.
Async::Task<bool> PlayNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request,
                                        PagePlayMediaFlags flags = {});
/// Plays an existing queue. It begins with `selectedItem`, if there is one.
Async::Task<bool> PlayPlayQueueAsync(PageBase& page, PlayQueuePageNavigationParams start,
                                     PlayQueue::Item selectedItem = {}, PagePlayMediaFlags flags = {});

/// How far the user has watched the item by now, according to its server. When that does not answer at once: according
/// to the item, which the page may have loaded long ago.
Async::Task<std::chrono::milliseconds> FindResumeOffsetAsync(PlayQueue::Item item, std::stop_token token);

/// Opens the page of a player. It replaces a page that plays or controls something itself.
Async::Task<bool> OpenInPlaceOfPlayerAsync(PageBase& page, NavigationPage kind, NavigationParameter parameter);
/// Asks whether something else may take the place of what this player plays.
Async::Task<bool> MayInterruptPlayerAsync(RemotePlayer player, std::stop_token token);
/// Only makes the queue, for a page that plays it itself. Null when the user keeps the present queue, or has been told
/// of a failure.
Async::Task<std::shared_ptr<PlayQueue>> CreateNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request);

Async::Task<bool> PlaySingleVideoAsync(PageBase& page, PlayQueue::Item item,
                                       std::optional<std::chrono::milliseconds> offset, QString origin);
/// Plays the video at `address` on the server of `item`. Errors are shown in a dialog.
Async::Task<> PlayVideoAtAsync(PageBase& page, PlayQueue::Item item, QString address, QString origin);
/// Resumes the item, and plays the following episodes after an episode. Of a show or season, plays what the user has
/// yet to see, like its page.
Async::Task<bool> PlayOnDeckVideoAsync(PageBase& page, PlayQueue::Item item, QString origin);

/// For a choice that plays without a `PlayRequest`, such as another song of the queue: whatever was pressed before no
/// longer plays.
void NotePlayRequest();
/// The same for a user who plays nothing else instead.
void CancelPlayRequests();
/// Stops when the user chooses something else to play, or cancels what was chosen. That cancels a link that is still
/// being opened, and closes messages about something that could not be played.
std::stop_token UntilNextPlayRequest();
/// Stops only when the user chooses something else to play: whoever goes home still wants what is on its way to a
/// player.
std::stop_token UntilNextChoice();

}  // namespace Tavu
