#pragma once

#include "PlayQueueManager.h"

#include <Net/Timelines/TimelineData.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

class EventManager;
class PlayerSubscriptionManager;

/// A mirror of what the controlled player plays, made from what it tells of itself. Edits go to the server that has the
/// queue, and the player is told to fetch it anew. Nothing of it is kept.
class RemotePlayQueueManager : public PlayQueueManager, public Platform::ProcessWide<RemotePlayQueueManager> {
    Q_OBJECT
public:
    using Timeline = TavuNet::TimelineData;

    /// Both live longer.
    RemotePlayQueueManager(PlayerSubscriptionManager& players, EventManager& events);

    /// For pages that open for what the player plays. Null when its server is not known. Fails with a `TavuException`
    /// that says what is missing.
    Async::Task<Queue> TryGetOrCreatePlayQueueFromTimelineAsync(Timeline timeline);

    void SetCurrentPlayQueue(Queue queue) override;
    void ResetCurrentPlayQueue(MediaType type) override { StorePlayQueue(type, nullptr); }
    Queue SetSelectedItem(MediaType type, int playQueueItemId) override;

signals:
    /// What the player plays cannot be had. `message` is for the user.
    void mirroringFailed(TavuNet::MediaType type, const QString& message);

protected:
    Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) override;
    /// The player learns that the queue is another one by now.
    void OnEdited(const Queue& queue) override;

private:
    void BeginAnew();
    void OnTimelineReceived(const TavuNet::TimelineDataContainer& timelines);
    Async::Task<> FollowAsync(std::stop_token token);
    Async::Task<> RefreshFromTimelineAsync(Timeline timeline, std::stop_token token);

    enum class UnknownServer { IsAnError, MeansNone };
    Async::Task<Queue> CreatePlayQueueFromTimelineAsync(Timeline timeline, UnknownServer unknownServer,
                                                        std::stop_token token);
    Async::Task<Container> PollContainerAsync(TavuNet::TavuClient::Pointer client, Timeline timeline,
                                              std::stop_token token);

    PlayerSubscriptionManager& players_;
    std::map<MediaType, Timeline> reported_;  ///< the latest of each kind that was not looked at yet
    Async::Latest following_{Token()};
    std::optional<Async::Task<>> follower_;

    /// What the mirror was last brought in line with. The same is not tried again at once, whatever came of it.
    struct Attempt {
        Timeline timeline;
        std::chrono::milliseconds time;
    };
    std::map<MediaType, Attempt> attempts_;
};

}  // namespace Tavu
