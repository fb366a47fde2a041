#pragma once

#include "CreatePlayQueueParameters.h"

#include <Async/Clock.h>
#include <Async/Scope.h>
#include <Net/Library/PlayQueueClient.h>

#include <QHash>
#include <QObject>

#include <array>

namespace Tavu {

/// Holds the current play queue of each kind of media, creates new ones and edits them. Where a server can keep the
/// queue, every change is made there first; other queues live on this device. Each change replaces the old queue by a
/// new object. A failure leaves everything as it was.
///
/// When an edit is answered after something else has begun to play, or after a switch of users, the answer changes
/// nothing here. Main thread only.
class PlayQueueManager : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Queue = std::shared_ptr<PlayQueue>;
    using Container = PlayQueue::Container;
    using Item = PlayQueue::Item;
    using MediaType = TavuNet::MediaType;
    using Related = TavuNet::PlayQueueClient::Related;
    using Place = TavuNet::PlayQueueClient::Place;

    static constexpr std::array HandledMediaTypes{MediaType::Video, MediaType::Music, MediaType::Photo};

    /// The manager of the queues that the user sees: those of the controlled player or, without one, of this device.
    static PlayQueueManager* Get();

    /// Null when nothing plays, and for kinds of media without queues.
    Queue GetPlayQueue(std::optional<MediaType> type) const;

    // The current queue.

    /// Returns the new current queue; null when `mayPlay` has refused it. Another call cancels this one. Fails with a
    /// `TavuException` whose message can be shown.
    Async::Task<Queue> CreatePlayQueueAsync(CreatePlayQueueParameters parameters);

    virtual void SetCurrentPlayQueue(Queue queue) = 0;
    virtual void ResetCurrentPlayQueue(MediaType type) = 0;
    /// Changes the selection without replacing the queue, and without a signal. Returns the current queue.
    virtual Queue SetSelectedItem(MediaType type, int playQueueItemId) = 0;

    // These load the current queue from its server, and return it; null when there is none.

    Async::Task<Queue> RefreshPlayQueueAsync(MediaType type, Related related);
    /// Failures are logged.
    Async::Task<Queue> TryRefreshPlayQueueAsync(MediaType type, Related related);
    /// Loads the part of the queue around this entry.
    Async::Task<Queue> CenterPlayQueueAsync(MediaType type, int playQueueItemId, Related related,
                                            std::stop_token token = {});
    Async::Task<Queue> ResetPlayQueueToBeginningAsync(MediaType type, Related related);

    /// Whether the server has lost the queue: after a restart it numbers its queues from the beginning, and the number
    /// may now be that of another user's queue. Fails when the server does not answer.
    static Async::Task<bool> IsLostAsync(Queue queue, std::stop_token token);

    // Edits return what plays afterwards, usually the new queue. They reach their queue even when something else plays
    // by now, or the player is no longer controlled.

    /// Whether the current queue accepts the items of this container.
    bool CanAddToUpNext(const Container& container, std::optional<MediaType> type) const;
    Async::Task<Queue> AddToPlayQueueAsync(Queue queue, Container container, bool unwatched, Place place);
    /// With a `directoryAddress`, adds what the server lists there for the item, but not the item itself.
    Async::Task<Queue> AddToPlayQueueAsync(Queue queue, Item item, bool unwatched, Place place,
                                           QString directoryAddress = {});
    /// Without `afterItemId`, the item is moved to the beginning.
    Async::Task<Queue> MovePlayQueueItemAsync(Queue queue, int playQueueItemId, std::optional<int> afterItemId);
    Async::Task<Queue> DeletePlayQueueItemAsync(Queue queue, int playQueueItemId);
    Async::Task<Queue> ShufflePlayQueueAsync(Queue queue, bool shuffle);
    /// Tells the server that another player plays the queue from now on. Failures are logged.
    Async::Task<bool> TrySetPlayQueueOwnershipAsync(Queue queue, QString ownerId);

    // These edit playlists that were loaded by `LoadPlaylistAsync`, and return the server's answer, which describes the
    // playlist afterwards.

    Async::Task<Container> MovePlaylistItemAsync(Queue playlist, int playlistItemId, std::optional<int> afterItemId);
    Async::Task<Container> DeletePlaylistItemAsync(Queue playlist, int playlistItemId);
    /// Shows a question with Yes and No; true for Yes.
    using AskUser = std::function<Async::Task<bool>(QString title, QString question)>;
    /// False when the user wants to keep the playlist.
    Async::Task<bool> DeletePlaylistAsync(Item playlist, AskUser ask);

signals:
    /// The current queue was replaced or removed, see `GetPlayQueue`.
    void playQueueChanged(TavuNet::MediaType type);

protected:
    /// Whether these are the queues of this device's own players, not those of the controlled player.
    virtual bool PlaysHere() const = 0;
    /// Returns the current queue when there is none yet: a stored one may be restored.
    virtual Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) = 0;
    /// The queue that an edit of the user continues, usually the current one.
    virtual Queue GetLatestQueue(MediaType type) const { return GetPlayQueue(type); }
    /// Called after each edit, with the new queue.
    virtual void OnEdited(const Queue&) {}

    /// Makes the queue the current one and announces it. Does nothing for kinds of media without queues.
    void StorePlayQueue(MediaType type, Queue queue);
    /// Cancels the creation of a new queue.
    void CancelCreation() { creation_.End(); }
    Queue Replace(const PlayQueue& queue, Container next, PlayQueue::Origin origin);
    /// True when the server has lost its queues, and now has another one under the same number.
    static bool IsOfAnotherType(const PlayQueue& queue);

private:
    Async::Task<Queue> CreateAsync(CreatePlayQueueParameters parameters, std::stop_token token);
    Async::Task<Queue> AddAsync(Queue queue, QString serverId, TavuNet::PlayQueueClient::LibraryContent content,
                                Place place);
    void NoteOnServer(const PlayQueue& queue);
    Async::Task<Queue> FindEditableAsync(Queue queue);
    std::optional<int> FindPlace(const PlayQueue& queue, std::optional<int> removedId) const;
    Async::Task<Container> ShowPlaceAsync(Queue queue, Container answer, std::optional<int> removedId = {});
    Queue ReplaceEdited(const PlayQueue& queue, Container next, PlayQueue::Origin origin);

    std::array<Queue, HandledMediaTypes.size()> queues_;
    QHash<QString, Async::Clock::Time> lastSeen_;  ///< when each queue was last found on its server
    Async::Latest creation_{Token()};
};

}  // namespace Tavu
