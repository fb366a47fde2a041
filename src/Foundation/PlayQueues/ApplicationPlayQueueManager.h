#pragma once

#include "PlayQueueManager.h"
#include "PlayQueueStorage.h"

#include <Foundation/Events/EventManager.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

class Preferences;

/// The queues that this device's own players play. Each user gets their last queues back, at the next start and after a
/// switch of users: the preferences say which ones these are, servers keep their own, and each local queue has a file.
class ApplicationPlayQueueManager : public PlayQueueManager, public Platform::ProcessWide<ApplicationPlayQueueManager> {
    Q_OBJECT
public:
    /// Both arguments must outlive this object.
    ApplicationPlayQueueManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager);

    /// Restores the last queues of the present user. Waits for servers that are still being looked for; failures are
    /// logged.
    Async::Task<> InitializeAsync();

    void SetCurrentPlayQueue(Queue queue) override;
    void ResetCurrentPlayQueue(MediaType type) override;
    Queue SetSelectedItem(MediaType type, int playQueueItemId) override;

    /// Restores a queue that its server does not deliver from what this device's player still knows of it. Accepts only
    /// the last queue of the present user, and only while there is no current one.
    void RestorePlayQueue(MediaType type, const Container& container);
    /// Removes the current queue when another player has taken it over.
    void ResetApplicationPlayQueueIfNecessary(const PlayQueue& playedElsewhere);

    /// Removes a deleted library item from the current queue. Videos and photos are removed automatically; for music,
    /// the player decides when.
    Async::Task<> ForgetAsync(MediaType type, EventManager::Item deleted);

protected:
    bool PlaysHere() const override { return true; }
    Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) override;

private:
    void OnUserChanged();
    Async::Task<> TryLoadPlayQueueAsync(MediaType type, Related related);
    Async::Task<Queue> LoadAsync(MediaType type, Related related, std::stop_token user);
    Async::Task<Queue> LoadFromFileAsync(MediaType type, std::stop_token user);
    Async::Task<Queue> LoadFromServerAsync(MediaType type, Related related, std::stop_token user);
    /// Makes the last queue the current one again, unless another one was played since.
    void Restore(const Queue& queue);
    /// Makes the queue the current one, and the one that the next start restores.
    void Remember(const Queue& queue);
    QString KeeperOf(const PlayQueue& queue) const;
    PlayQueueStorage& Storage(MediaType type);

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    std::map<std::pair<MediaType, std::optional<qint64>>, std::shared_ptr<PlayQueueStorage>> storages_;
    Async::Latest user_{Token()};
    std::stop_token userToken_ = user_.Begin();  ///< stops when another user takes over
};

}  // namespace Tavu
