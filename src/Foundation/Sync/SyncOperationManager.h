#pragma once

#include "SyncOperation.h"

#include <Async/Scope.h>
#include <Async/Thread.h>
#include <Foundation/Lifetime/ExtendedExecutionManager.h>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class SyncListManager;

enum class StartSyncOutcome {
    Started = 0,
    Queued = 1,
    AlreadyQueued = 2,
    DisabledNotSignedIn = 3,
    DisabledWrongUserAccount = 4,
    DisabledOnCellularNetwork = 5,
    DisabledDuringVideoPlayback = 6,
};

/// Starts the runs that bring here what the user wants to have, one at a time; one more may wait. Main thread only.
class SyncOperationManager : public QObject,
                             public Async::Object,
                             public Platform::Announcer,
                             public Platform::ProcessWide<SyncOperationManager> {
    Q_OBJECT
public:
    SyncOperationManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager, SyncListManager& lists,
                         SyncStorage& storage);
    ~SyncOperationManager() override;

    StartSyncOutcome StartSync();
    /// Also the one that waits.
    void CancelSync();
    bool IsBusy() const { return course_ != Course::Idle; }
    /// The present run; null while none has begun.
    const std::shared_ptr<SyncOperation>& Operation() const { return operation_; }
    /// Ends when there is nothing more to do.
    Async::Task<> Work() const;

signals:
    void operationStarted(const std::shared_ptr<Tavu::SyncOperation>& operation);
    void idle();

    // What each run tells on its own thread, told here once more, in its order.

    void stateChanged(Tavu::SyncOperationState previous, Tavu::SyncOperationState state);
    void mediaTransferCompleted(const Tavu::SyncedMedia& media, Tavu::SyncTransferOutcome outcome);
    void partTransferBeginning(const Tavu::SyncedPart& part);
    void partTransferProgress(const Tavu::PartTransferProgress& progress);
    void partTransferCompleted(const Tavu::SyncedPart& part, Tavu::SyncTransferOutcome outcome);
    void diskSpaceUtilizationChanged(qint64 bytes);

private:
    enum class Course {
        Idle,
        Running,           ///< also while the run has yet to begin
        RunningAndQueued,  ///< one more comes behind it
        Cancelled,         ///< the run ends: the user wants no more
        GivingWay,         ///< the run ends for something else, and the rest is to come by itself
    };

    /// For one of the last two.
    void End(Course course);
    bool IsEnding() const { return course_ == Course::Cancelled || course_ == Course::GivingWay; }
    Async::Task<> RunAsync();
    Async::Task<> RunOnceAsync();
    /// What comes after the last run, by how it ended.
    void GoOnAfter(const SyncOperation& run);
    void PassOn(const SyncOperation& operation);
    /// Nobody may write to a storage that moves.
    Async::Task<> LetItChangeAsync(Async::Deferral deferral);

    void StartWhenReady(bool areItemsReady);
    Async::Task<> StartWhenReadyAsync();
    Async::Task<> StartWhenPossibleAsync(std::chrono::seconds pause, std::stop_token token);
    Async::Task<> StartWhenThereIsRoomAsync(std::stop_token token);
    Async::Task<bool> IsServerThereAsync(std::stop_token token) const;

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    SyncListManager& lists_;
    SyncStorage& storage_;
    std::optional<Async::ServiceThread> thread_;
    std::optional<Async::Task<>> work_;
    std::shared_ptr<SyncOperation> operation_;
    Course course_ = Course::Idle;
    bool isMoreReady_ = false;        ///< a server has told that during the run
    quint64 missingRoom_ = 1;         ///< on a full disk; for the rest of the last run
    Async::Latest waiting_{Token()};  ///< for what the next run needs
};

}  // namespace Tavu
