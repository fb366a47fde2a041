#pragma once

#include "SyncOperation.h"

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

/// Runs sync operations, one at a time. One more can be queued. The user starts them, and `AutomaticSync` when one is
/// due. Main thread only.
class SyncOperationManager : public QObject, public Async::Object, public Platform::ProcessWide<SyncOperationManager> {
    Q_OBJECT
public:
    SyncOperationManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager, SyncListManager& lists,
                         SyncStorage& storage);
    ~SyncOperationManager() override;

    /// `extent` is that of a new run; a queued one does everything.
    StartSyncOutcome StartSync(SyncExtent extent = SyncExtent::Everything);
    /// What a run may do that the user has not started.
    SyncExtent ExtentOfAutomaticRun() const;
    /// Whether files that are not wanted any more may be here, and no run has begun to look for them.
    bool HasLeftFiles() const { return hasLeftFiles_; }
    /// Cancels the present run and the queued one.
    void CancelSync();
    bool IsBusy() const { return course_ != Course::Idle; }
    /// The present run; null while none has begun.
    const std::shared_ptr<SyncOperation>& Operation() const { return operation_; }
    /// Completes when the present run and the queued one have ended.
    Async::Task<> Work() const;
    /// False on a network that costs money, unless the user wants to sync over it.
    bool MayUseNetwork() const;
    /// Calls `react` now, and on the thread of `context` whenever `MayUseNetwork` may have changed.
    void FollowNetworkUse(const QObject* context, const std::function<void()>& react) const;

signals:
    void operationStarted(const std::shared_ptr<Tavu::SyncOperation>& operation);
    void idle();

    // The signals of each run, passed on from its thread in the same order.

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
        RunningAndQueued,  ///< another run follows
        Cancelled,         ///< the run is ending at the user's request
        GivingWay,         ///< the run is ending for another reason, and an automatic run is to continue it
    };

    /// `course` is `Cancelled` or `GivingWay`.
    void End(Course course);
    void OnWishChanged();
    QStringList IdsOfServers() const;
    bool IsEnding() const { return course_ == Course::Cancelled || course_ == Course::GivingWay; }
    Async::Task<> RunAsync();
    Async::Task<> RunOnceAsync();
    /// The servers among `all` from which the ended run should have brought more. `before` are those of the last run.
    QStringList FindUnfinishedServers(const QStringList& all, const QStringList& before) const;
    void PassOn(const SyncOperation& operation);
    /// Ends the run before the storage is moved or deleted.
    Async::Task<> EndForStorageChangeAsync(Async::Deferral deferral);

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    SyncListManager& lists_;
    SyncStorage& storage_;
    std::optional<Async::ServiceThread> thread_;
    std::optional<Async::Task<>> work_;
    std::shared_ptr<SyncOperation> operation_;
    Course course_ = Course::Idle;
    SyncExtent extent_ = SyncExtent::Everything;  ///< of the present run
    bool hasLeftFiles_ = false;
};

}  // namespace Tavu
