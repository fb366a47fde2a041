#pragma once

#include "CreatePlayQueueParameters.h"

#include <Async/Clock.h>
#include <Async/Scope.h>
#include <Net/Library/PlayQueueClient.h>

#include <QHash>
#include <QObject>

#include <array>

namespace Tavu {

/// Has the current play queue of each kind of media, makes new ones and edits them. Where a server can, it keeps the
/// queue, and every change is made there first; other queues live on this device. Each change ends with another queue
/// in the place of the old one. What fails leaves everything as it was.
///
/// An edit that is answered when something else plays already, for another user even, changes nothing here any more.
/// Main thread only.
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

    /// The one whose queues the user sees: that of the player which he controls, or of this device.
    static PlayQueueManager* Get();

    /// Null when nothing plays, and for other kinds.
    Queue GetPlayQueue(std::optional<MediaType> type) const;

    // What plays.

    /// Ends with the new current queue; with null when it may not play. Who creates another one meanwhile cancels this.
    /// Fails with a `TavuException` that can be shown.
    Async::Task<Queue> CreatePlayQueueAsync(CreatePlayQueueParameters parameters);
    /// Whether the server of the container makes queues of it.
    static bool CanUseServerPlayQueue(const TavuNet::TavuContainer& container);

    virtual void SetCurrentPlayQueue(Queue queue) = 0;
    virtual void ResetCurrentPlayQueue(MediaType type) = 0;
    /// The queue stays the same object, and nobody is told. Returns the current one.
    virtual Queue SetSelectedItem(MediaType type, int playQueueItemId) = 0;

    // The current queue as its server has it now. All of these return it; null when there is none.

    Async::Task<Queue> RefreshPlayQueueAsync(MediaType type, Related related);
    /// Logs what goes wrong.
    Async::Task<Queue> TryRefreshPlayQueueAsync(MediaType type, Related related);
    /// With what is around this entry.
    Async::Task<Queue> CenterPlayQueueAsync(MediaType type, int playQueueItemId, Related related,
                                            std::stop_token token = {});
    Async::Task<Queue> ResetPlayQueueToBeginningAsync(MediaType type, Related related);

    /// Whether its server has forgotten the queue: after a restart it numbers them anew, and the number may be that of
    /// somebody else's. Fails when the server does not say.
    static Async::Task<bool> IsLostAsync(Queue queue, std::stop_token token);

    // Edits. They return what plays then: the new queue, mostly.

    // They reach their queue though something else plays by now, or the player is not controlled any more.

    /// Whether the current queue would take this container.
    bool CanAddToUpNext(const Container& container, std::optional<MediaType> type) const;
    Async::Task<Queue> AddToPlayQueueAsync(Queue queue, Container container, bool unwatched, Place place);
    /// With an address, what the server lists there is added: what goes with the item, but not the item.
    Async::Task<Queue> AddToPlayQueueAsync(Queue queue, Item item, bool unwatched, Place place,
                                           QString directoryAddress = {});
    /// To the beginning when there is no entry to come after.
    Async::Task<Queue> MovePlayQueueItemAsync(Queue queue, int playQueueItemId, std::optional<int> afterItemId);
    Async::Task<Queue> DeletePlayQueueItemAsync(Queue queue, int playQueueItemId);
    Async::Task<Queue> ShufflePlayQueueAsync(Queue queue, bool shuffle);
    /// Another player plays the queue from now on. Logs what goes wrong.
    Async::Task<bool> TrySetPlayQueueOwnershipAsync(Queue queue, QString ownerId);

    // Playlists that somebody looks at, as `LoadPlaylistAsync` gives them. They answer what the server says of the
    // playlist afterwards.

    Async::Task<Container> MovePlaylistItemAsync(Queue playlist, int playlistItemId, std::optional<int> afterItemId);
    Async::Task<Container> DeletePlaylistItemAsync(Queue playlist, int playlistItemId);
    /// Shows a question with Yes and No; true for Yes.
    using AskUser = std::function<Async::Task<bool>(QString title, QString question)>;
    /// False when the user wants to keep it.
    Async::Task<bool> DeletePlaylistAsync(Item playlist, AskUser ask);

signals:
    /// Another queue, or none; `GetPlayQueue` has it.
    void playQueueChanged(TavuNet::MediaType type);

protected:
    /// The current queue where there is none yet: maybe one is kept somewhere.
    virtual Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) = 0;
    /// After each edit, with the new queue.
    virtual void OnEdited(const Queue&) {}

    /// Stores it and tells. Does nothing for a kind that has no queue.
    void StorePlayQueue(MediaType type, Queue queue);
    /// Nobody wants the queue any more that is being made.
    void CancelCreation() { creation_.End(); }
    /// A server that has lost its queues numbers them anew, and has another one under the same number.
    static bool IsOfAnotherType(const PlayQueue& queue);

private:
    Async::Task<Queue> CreateAsync(CreatePlayQueueParameters parameters, std::stop_token token);
    Async::Task<Queue> AddAsync(Queue queue, QString serverId, TavuNet::PlayQueueClient::LibraryContent content,
                                Place place);
    void NoteOnServer(const PlayQueue& queue);
    Async::Task<Queue> FindEditableAsync(Queue queue);
    std::optional<int> FindPlace(const PlayQueue& queue, std::optional<int> removedId) const;
    Async::Task<Container> ShowPlaceAsync(Queue queue, Container answer, std::optional<int> removedId = {});
    Queue Replace(const PlayQueue& queue, Container next, PlayQueue::Origin origin);
    Queue ReplaceEdited(const PlayQueue& queue, Container next, PlayQueue::Origin origin);

    std::array<Queue, HandledMediaTypes.size()> queues_;
    QHash<QString, Async::Clock::Time> lastSeen_;  ///< when their servers had these queues
    Async::Latest creation_{Token()};
};

}  // namespace Tavu
