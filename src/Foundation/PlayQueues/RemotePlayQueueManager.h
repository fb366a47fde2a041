#pragma once

#include "PlayQueueManager.h"

#include <Net/Timelines/TimelineData.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

class EventManager;
class PlayerSubscriptionManager;

/// Mirrors the queues of the controlled player, from the timelines that it reports. Edits go to the server that has the
/// queue, and the player is told to load it again. Nothing is stored.
class RemotePlayQueueManager : public PlayQueueManager, public Platform::ProcessWide<RemotePlayQueueManager> {
    Q_OBJECT
public:
    using Timeline = TavuNet::TimelineData;

    /// Both arguments must outlive this object.
    RemotePlayQueueManager(PlayerSubscriptionManager& players, EventManager& events);

    /// Gets the queue for a page that shows what the player plays. Null when its server is not known. Fails with a
    /// `TavuException` that says what is missing.
    Async::Task<Queue> TryGetOrCreatePlayQueueFromTimelineAsync(Timeline timeline);

    void SetCurrentPlayQueue(Queue queue) override;
    void ResetCurrentPlayQueue(MediaType type) override { StorePlayQueue(type, nullptr); }
    Queue SetSelectedItem(MediaType type, int playQueueItemId) override;

signals:
    /// The queue of the player cannot be loaded.
    void mirroringFailed(TavuNet::MediaType type, const std::exception_ptr& failure);

protected:
    bool PlaysHere() const override { return false; }
    Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) override;
    Queue GetLatestQueue(MediaType type) const override;
    /// Tells the player that its queue has changed.
    void OnEdited(const Queue& queue) override;

private:
    void BeginAnew();
    void OnTimelineReceived(const TavuNet::TimelineDataContainer& timelines);
    Async::Task<> FollowAsync(std::stop_token token);
    Async::Task<> RefreshFromTimelineAsync(Timeline timeline, std::stop_token token);

    /// Loads the part of `queue` around the player's item. False when the server has lost the queue.
    Async::Task<bool> TryCenterAsync(Queue queue, Timeline timeline, std::stop_token token);
    enum class UnknownServer { IsAnError, MeansNone };
    Async::Task<Queue> CreatePlayQueueFromTimelineAsync(Timeline timeline, UnknownServer unknownServer,
                                                        std::stop_token token);
    Async::Task<Container> PollContainerAsync(TavuNet::TavuClient::Pointer client, Timeline timeline,
                                              std::stop_token token);

    PlayerSubscriptionManager& players_;
    /// What was current last. A player reports no queue until it has started the one that it was sent. Meanwhile the
    /// user may edit that, and it must not be forgotten that he did.
    std::map<MediaType, Queue> last_;
    std::map<MediaType, Timeline> reported_;  ///< the latest timeline of each kind that was not processed yet
    Async::Latest following_{Token()};
    std::optional<Async::Task<>> follower_;

    /// The last timeline for which the mirror was updated. The same one is not tried again at once, whether that
    /// succeeded or not.
    struct Attempt {
        Timeline timeline;
        std::chrono::milliseconds time;
    };
    std::map<MediaType, Attempt> attempts_;
};

}  // namespace Tavu
