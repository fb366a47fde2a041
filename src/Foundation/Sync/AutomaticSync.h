#pragma once

#include "SyncOperationManager.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <map>

namespace TavuNet {
class TavuServer;
}

namespace Tavu {

/// Starts a sync run when one is due: when a server has something ready for this device, when the last run was cut off,
/// or when the user wants something no more. To know that, it asks each server of the sync list how far it is: at once
/// after a change, often while the server converts something, and otherwise every few minutes. Main thread only.
class AutomaticSync : public QObject, public Async::Object {
public:
    AutomaticSync(Preferences& preferences, TavuNet::TavuServerManager& serverManager, SyncListManager& lists,
                  SyncStorage& storage, SyncOperationManager& runs);

    /// Call it once the sync list was read.
    void Begin() { TavuNet::LogExceptionIfFaulted(FollowAsync(Token())); }

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;
    enum class Answer { NothingReady, Ready, Unfinished };  ///< `Unfinished`: the last run was cut off from this server

    /// The last time that a server was asked, or took part in a run.
    struct Visit {
        std::chrono::milliseconds time{0};
        bool hasFailed = false;
        int readyCount = 0;  ///< files that the server called ready when it was asked last
        /// A run has ended since, and may have changed what the server converts. So the server is asked once more, but
        /// files that it called ready before are no reason for another run.
        bool hadRun = false;
    };

    Async::Task<> FollowAsync(std::stop_token token);
    void Start();
    /// Whether a run could begin now.
    bool IsGoodMoment() const;
    Async::Task<bool> IsRunDueAsync(std::stop_token token);
    bool HasItem(const TavuNet::TavuServer& server, bool (*is)(const TavuSyncItem&)) const;
    bool IsToBeAsked(const TavuNet::TavuServer& server) const;
    Async::Task<Answer> AskAsync(Server server, std::stop_token token);

    Async::Task<> DeleteLeftContentAsync();
    Async::Task<> ForgetPastObstaclesAsync();
    /// What went wrong in the last run, so that the user has to start the next one; null when nothing did.
    Async::Task<const char*> FindObstacleAsync() const;
    Async::Task<bool> HasAllFailedAsync() const;
    /// Whether it is time to try again what a server has failed at.
    bool IsServerErrorOver() const;

    /// Asks all servers at once.
    void AskAgain();
    void OnRunEnded();

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    SyncListManager& lists_;
    SyncStorage& storage_;
    SyncOperationManager& runs_;
    std::shared_ptr<SyncOperation> run_;  ///< the present one
    quint64 missingRoom_ = 1;             ///< bytes that must be free for the file that did not fit on a full disk
    std::optional<std::chrono::milliseconds>
        runEnded_;                     ///< when this process had its last run, in the clock's `Uptime`
    std::map<QString, Visit> visits_;  ///< by server id; a server without one is asked at once
    bool isAsking_ = false;
    bool areFilesUnknown_ = true;  ///< synced files may have been deleted or lost since the last look
    Async::Completion<> news_;     ///< ends the pause before the next look
};

}  // namespace Tavu
