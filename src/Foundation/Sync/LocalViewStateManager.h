#pragma once

#include "LocalDatabase.h"

#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Timelines/TimelineData.h>

#include <QHash>
#include <QObject>
#include <QSet>

#include <map>

namespace TavuNet {
class TavuServer;
class TavuServerManager;
}  // namespace TavuNet

namespace Tavu {

class SyncListManager;
class SyncOperationManager;

/// Keeps what the user did with synced copies, and with other items whose server was away: how far they were watched,
/// which were marked as watched, which audio and subtitle streams were chosen. This device shows that with the items,
/// and uploads it to their servers as soon as those can be reached. Main thread only.
class LocalViewStateManager : public QObject,
                              public Async::Object,
                              public Platform::ProcessWide<LocalViewStateManager> {
    Q_OBJECT
public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    enum class ServerKnows { No, Yes };

    /// All parameters must outlive this object.
    LocalViewStateManager(LocalDatabase& database, TavuNet::TavuServerManager& servers, const SyncListManager& lists,
                          Async::Clock& clock)
        : database_(database), servers_(servers), lists_(lists), clock_(clock) {}

    /// Starts to upload changes to the servers, and to delete rows that are not needed any more. For the process that
    /// syncs.
    void Follow(SyncOperationManager& runs);

    // These return whether the change was saved; if not, the log says why. `item` is the copy if there is one. Without
    // a copy, only a change that the server does not know has to be kept, and only for the server that has the item.
    // `userId` is who has watched it; by default the present user.

    Async::Task<bool> SetItemWatchedAsync(Item item, bool isWatched, ServerKnows serverKnows,
                                          std::optional<qint64> userId = {});
    /// Saves the choice of an audio or subtitle stream, and uploads it.
    Async::Task<bool> SetStreamAsync(Item copy, TavuNet::TavuStreamType type, int id);
    /// Saves how far the item was played.
    Async::Task<bool> SendTimelineAsync(Item item, TavuNet::TimelineData timeline, ServerKnows serverKnows,
                                        std::optional<qint64> userId = {});
    /// The same for a timeline from another device that plays one of our copies. Also true for items that are no
    /// copies.
    Async::Task<bool> SendSecondaryTimelineAsync(TavuNet::TimelineData timeline);

signals:
    /// The server has got changes that were kept for it, so its lists may be different now.
    void uploaded(const QString& serverId);

private:
    std::optional<LocalViewState> FromItem(const TavuNet::TavuItem& item, std::optional<qint64> userId) const;
    Async::Task<bool> TryChangeAsync(Item item, std::optional<qint64> userId,
                                     std::function<void(LocalViewState&)> change);

    /// Uploads the changes of the item's server: now when it is available, otherwise once it is.
    void UploadWhenAvailable(const TavuNet::TavuItem& item);
    void OnServerAvailable(const TavuNet::TavuServer& server);
    Async::Task<> ProcessDirtyRowsAsync(QString serverId);
    Async::Task<> TryLaterAsync(QString serverId);
    /// Uploads the changes of the present user. False when the server has yet to decide about some of them.
    Async::Task<bool> UploadAsync(QString serverId, std::stop_token token);

    /// What a server does with a request.
    enum class Answer {
        Decision,  ///< also a refusal, since the server would refuse the same request again
        Failure,   ///< this request has to be repeated; others may succeed
        None,      ///< nothing can be decided at the moment
    };
    static Async::Task<Answer> GetAnswerAsync(Async::Task<> request, const char* work, QString ratingKey,
                                              QString server);
    Async::Task<Answer> UploadStreamsAsync(TavuNet::TavuClient::Pointer client, LocalViewState state,
                                           std::stop_token token);
    Async::Task<Answer> UploadViewStateAsync(TavuNet::TavuClient::Pointer client, LocalViewState state,
                                             std::stop_token token);

    Async::Task<> DeleteStaleRowsAsync();
    Async::Task<> RememberCleanRowsAsync();

    LocalDatabase& database_;
    TavuNet::TavuServerManager& servers_;
    const SyncListManager& lists_;
    Async::Clock& clock_;
    QHash<QString, std::chrono::milliseconds> lastCheckedTime_;  ///< by server id, in the clock's `Uptime`
    Async::Lock uploading_;          ///< held during an upload, or a server gets changes twice
    Async::Latest upload_{Token()};  ///< ends when the user leaves
    /// For a server that has yet to decide about some changes.
    struct Retry {
        explicit Retry(std::stop_token token) : wait(std::move(token)) {}
        std::chrono::milliseconds pause = std::chrono::minutes(1);
        Async::Latest wait;
    };
    std::map<QString, Retry> retries_;  ///< by server id
    QList<qint64> cleanRows_;           ///< ids, as of the start of the present run
};

/// Whether a server has decided against a change, and would do so again. It has not when it has a problem itself, is
/// too busy, or does not know the user at the moment.
bool IsRefusal(const TavuNet::TavuException& failure);

// These apply the view states of this device to the videos of a container: resume positions, view counts, chosen
// streams. Call them once for each container, on any thread with an event loop.

/// For copies that were read from the disk. Also updates how many episodes of shows and seasons were watched.
Async::Task<> ApplyLocalViewStateAsync(std::shared_ptr<TavuNet::TavuContainer> copies);
/// For items from a server, also in rows: applies only what has yet to be sent to it. Copies from our own server stay
/// as they are.
Async::Task<> ApplyDirtyViewStateAsync(std::shared_ptr<TavuNet::TavuContainer> originals);

/// The rating keys of what the user has seen to its end while its server was away, and the server does not know yet.
Async::Task<QSet<QString>> FindFinishedWithoutServerAsync(QString serverId);

}  // namespace Tavu
