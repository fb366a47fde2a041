#pragma once

#include "LocalDatabase.h"

#include <Async/Clock.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Timelines/TimelineData.h>

#include <QHash>
#include <QObject>

namespace TavuNet {
class TavuServer;
class TavuServerManager;
}  // namespace TavuNet

namespace Tavu {

class SyncListManager;
class SyncOperationManager;

/// What the user did with copies: how far he watched them, what he marked, which sound and subtitles he chose. This
/// device shows it with them, and tells the servers that they came from as soon as they can be reached. Main thread
/// only.
class LocalViewStateManager : public QObject,
                              public Async::Object,
                              public Platform::ProcessWide<LocalViewStateManager> {
    Q_OBJECT
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    enum class ServerKnows { No, Yes };

    /// All of them live longer.
    LocalViewStateManager(LocalDatabase& database, TavuNet::TavuServerManager& servers, const SyncListManager& lists,
                          Async::Clock& clock)
        : database_(database), servers_(servers), lists_(lists), clock_(clock) {}

    /// From now on servers are told, and rows go that nobody needs any more. For the process that syncs.
    void Follow(SyncOperationManager& runs);

    // These answer whether it was kept; if not, the log says why.

    Async::Task<bool> SetItemWatchedAsync(Item copy, bool isWatched, ServerKnows serverKnows);
    /// The choice of a sound or of subtitles, of which its server knows nothing.
    Async::Task<bool> SetStreamAsync(Item copy, TavuNet::TavuStreamType type, int id);
    /// How far it has played.
    Async::Task<bool> SendTimelineAsync(Item copy, TavuNet::TimelineData timeline, ServerKnows serverKnows);
    /// The same from another device that plays a copy of ours. Also true for what is no copy.
    Async::Task<bool> SendSecondaryTimelineAsync(TavuNet::TimelineData timeline);

private:
    Async::Task<bool> TryChangeAsync(Item copy, std::function<void(LocalViewState&)> change);

    /// At the next chance, which may be now.
    void TellServerOf(const TavuNet::TavuItem& copy);
    void OnServerAvailable(const TavuNet::TavuServer& server);
    Async::Task<> ProcessDirtyRowsAsync(QString serverId);
    // False when no answer came to some of it.
    Async::Task<bool> TellAsync(QString serverId);
    Async::Task<bool> OfferStreamsAsync(TavuNet::TavuClient::Pointer client, LocalViewState state);
    Async::Task<bool> OfferAsync(TavuNet::TavuClient::Pointer client, LocalViewState state);

    Async::Task<> DeleteStaleRowsAsync();
    Async::Task<> RememberCleanRowsAsync();

    LocalDatabase& database_;
    TavuNet::TavuServerManager& servers_;
    const SyncListManager& lists_;
    Async::Clock& clock_;
    QHash<QString, std::chrono::milliseconds> lastCheckedTime_;  ///< by server, after the clock's `Uptime`
    Async::Lock telling_;                                        ///< or a server would hear something twice
    QList<qint64> cleanRows_;                                    ///< before the present run
};

// These show on the videos of a container what was done with them on this device. Once for each container; any thread
// with an event loop.

/// `copies` come from the disk. Shows and seasons among them know how many episodes are left.
Async::Task<> ApplyLocalViewStateAsync(std::shared_ptr<TavuNet::TavuContainer> copies);
/// `originals` come from a server, which has yet to hear of some of it. Copies that came from our own are left alone.
Async::Task<> ApplyDirtyViewStateAsync(std::shared_ptr<TavuNet::TavuContainer> originals);

}  // namespace Tavu
