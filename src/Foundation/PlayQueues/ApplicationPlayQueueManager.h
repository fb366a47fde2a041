#pragma once

#include "PlayQueueManager.h"
#include "PlayQueueStorage.h"

#include <Foundation/Events/EventManager.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

class Preferences;

/// The queues that this device's own players play. Each user finds his own again, at the next start and when he comes
/// back: the preferences say which ones, servers have theirs, and a file has each that lives on this device.
class ApplicationPlayQueueManager : public PlayQueueManager, public Platform::ProcessWide<ApplicationPlayQueueManager> {
    Q_OBJECT
public:
    /// Both live longer.
    ApplicationPlayQueueManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager);

    /// Brings back what the present user had last. Waits for servers that are still looked for, and logs what cannot be
    /// had.
    Async::Task<> InitializeAsync();

    void SetCurrentPlayQueue(Queue queue) override;
    void ResetCurrentPlayQueue(MediaType type) override;
    Queue SetSelectedItem(MediaType type, int playQueueItemId) override;

    /// What this device's player still knows of a queue that its server does not give. Only the last one of the present
    /// user is taken, and only where there is none.
    void RestorePlayQueue(MediaType type, const Container& container);
    /// Forgets the queue that another player goes on with.
    void ResetApplicationPlayQueueIfNecessary(const PlayQueue& playedElsewhere);

    /// The queue goes on without what was deleted from its library. Films and photos see to that themselves; whoever
    /// plays music says when.
    Async::Task<> ForgetAsync(MediaType type, EventManager::Item deleted);

protected:
    Async::Task<Queue> LoadPlayQueueAsync(MediaType type, Related related) override;

private:
    void OnUserChanged();
    Async::Task<> TryLoadPlayQueueAsync(MediaType type, Related related);
    Async::Task<Queue> LoadAsync(MediaType type, Related related, std::stop_token user);
    Async::Task<Queue> LoadFromFileAsync(MediaType type, std::stop_token user);
    Async::Task<Queue> LoadFromServerAsync(MediaType type, Related related, std::stop_token user);
    /// Makes the last queue the current one again, unless something else was played since.
    void Restore(const Queue& queue);
    /// Makes it the current one, and that of the next start.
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
