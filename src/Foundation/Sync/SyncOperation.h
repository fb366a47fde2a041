#pragma once

#include "SyncOperationResults.h"
#include "SyncStorage.h"
#include "SyncTransfer.h"
#include "TavuSyncItem.h"

#include <Async/Changes.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tracing/Log.h>

#include <QSet>

#include <atomic>
#include <map>
#include <stop_token>

namespace Tavu {

/// As in the log.
inline constexpr TavuNet::Log syncOperationLog{"SyncOperation"};

enum class SyncOperationState {
    Starting = 0,
    CalculatingAvailableDiskSpace = 1,
    RefreshingSyncList = 2,
    RefreshingServers = 3,
    WalkingTree = 4,
    CleaningBeforeMediaSync = 5,
    TransferringMedia = 6,
    UploadingServerStatus = 7,
    Cancelling = 8,
    Complete = 9,
    Cancelled = 10,
};
constexpr bool IsFinished(SyncOperationState state) {
    return state == SyncOperationState::Complete || state == SyncOperationState::Cancelled;
}

/// Why a run ends before it is through.
enum class CancellationReason {
    None = 0,
    CancelledByUser = 1,
    DiskFull = 2,
    DiskQuotaReached = 3,
    DiskUnavailable = 4,
    SyncListUnavailable = 5,
    SwitchedToCellularNetwork = 6,
};

/// Ends a run from within.
struct SyncOperationCancelledException : TavuNet::TavuException {
    SyncOperationCancelledException()
        : TavuException("The sync operation was cancelled", std::make_exception_ptr(Async::OperationCanceled())) {}
};

/// One run: brings here what the user wants to have on this device, and deletes what he does not want any more. It
/// lives on a service thread, and everything is done there unless it says otherwise. A run can end at any moment, also
/// with its process: a file has its name only when it is whole, and the next run goes on where this one was.
class SyncOperation : public QObject, public Async::Object, public Platform::Announcer {
    Q_OBJECT
public:
    /// `screen` is what pictures are to fill, the longer side first.
    explicit SyncOperation(TavuNet::MediaResolution screen);

    /// Once. What goes wrong is logged and kept in the preferences.
    Async::Task<> RunAsync();

    // Any thread.

    SyncOperationState State() const { return state_; }
    /// The user does not want it any more.
    void Cancel();
    /// It ended because the process had to stop working. The user still wants the rest.
    bool IsBrokenOff() const { return cancellationReason_ == CancellationReason::CancelledByUser && !isUnwanted_; }
    /// Something did not arrive because the network or its server went away. The run tried everything else.
    bool HasLostConnection() const { return hasLostConnection_; }
    /// It ended because the account service did not tell what the user wants.
    bool IsListUnavailable() const { return cancellationReason_ == CancellationReason::SyncListUnavailable; }
    /// When the disk was full: so much must be free for the rest.
    quint64 MissingRoom() const { return missingRoom_; }
    /// Whether there was anything to bring here.
    bool HasFoundMedia() const { return mediaCount_ > 0; }

signals:
    void stateChanged(Tavu::SyncOperationState previous, Tavu::SyncOperationState state);
    void mediaTransferCompleted(const Tavu::SyncedMedia& media, Tavu::SyncTransferOutcome outcome);
    void partTransferBeginning(const Tavu::SyncedPart& part);
    void partTransferProgress(const Tavu::PartTransferProgress& progress);
    void partTransferCompleted(const Tavu::SyncedPart& part, Tavu::SyncTransferOutcome outcome);
    /// More is taken; less for a negative number.
    void diskSpaceUtilizationChanged(qint64 bytes);

private:
    friend class SyncMetadataOperation;
    friend class SyncMediaTransfer;

    struct Server {
        QString id;
        QString name;
        bool hasMediaFlags = false;
    };
    /// A medium does not keep the item that it belongs to.
    struct Found {
        QString serverId;
        std::shared_ptr<TavuNet::TavuItem> item;
        std::shared_ptr<TavuNet::TavuMedia> media;
    };

    using Step = Async::Task<> (SyncOperation::*)();
    Async::Task<> RunStepsAsync();
    Async::Task<> CalculateAvailableDiskSpaceAsync();
    Async::Task<> RefreshSyncListAsync();
    Async::Task<> InitializeServersAsync();
    Async::Task<> WalkServerTreesAsync();
    Async::Task<> CleanUpOldFilesAsync();
    Async::Task<> SyncMediaAsync();
    Async::Task<> UploadServerStatusAsync();

    void SetState(SyncOperationState state);
    /// The first one stays.
    void SetCancellationReason(CancellationReason reason);
    /// Throws when there is a reason to end.
    void CheckIfCancelled();
    /// Stops when there may be one.
    std::stop_token End() const { return cancellation_.get_token(); }
    void RememberHowItEnded() const;

    /// Marks a file of the server as wanted. False when it was already.
    bool AddValidLocalPath(const QString& serverId, const QString& localPath);
    void ReportMetadataTransfer(const QString& serverId, SyncTransferOutcome outcome);
    void ReportResourceTransfer(const QString& serverId, SyncTransferOutcome outcome);
    void ReportMediaFound(const Found& found);

    // What the run may still write.

    void AnnotateUsedDiskSpace(qint64 bytes) { actualUsedDiskSpace_ += bytes; }
    /// `bytes` were written, or given back when it is a negative number.
    void AnnotateDiskSpaceChange(qint64 bytes);
    enum class Need { Optional, Required };
    /// Whether there is room for so many more. Without that for what is required, the run ends.
    bool CheckAvailableDiskSpace(quint64 bytes, Need need);
    /// For when something could not be written: the disk may have gone, or somebody else has filled it.
    void EndIfDiskIsFullOrGone();

    /// Returns whether the folder is empty now.
    bool CleanUpFolder(const QString& path);
    /// Returns whether the file is gone.
    bool CleanUpFile(const QString& path);
    bool DeleteFile(const QString& path);

    SyncStorage& storage_;
    const TavuNet::MediaResolution fullScreen_;
    const TavuNet::MediaResolution halfScreen_;

    Async::Changes changes_;  ///< guards the next two, for those who change them
    std::atomic<SyncOperationState> state_ = SyncOperationState::Starting;
    std::atomic<CancellationReason> cancellationReason_ = CancellationReason::None;
    std::atomic<bool> isUnwanted_ = false;
    std::stop_source cancellation_;
    /// The process may not go on working, or not any longer.
    using Suspension = std::stop_callback<std::function<void()>>;
    const Suspension suspension_, lateSuspension_;
    std::optional<TavuNet::NetworkType> lastNetworkType_;

    QList<TavuSyncItem> syncItems_;
    std::vector<Server> servers_;
    SyncOperationResults results_;
    QSet<QString> validLocalPaths_;
    /// By wish, and there by the number of the item, so that the first episode comes first. Those of channels have
    /// none, and are in the order of their names.
    std::map<qint64, std::map<std::pair<qint64, QString>, Found>> itemsToTransfer_;
    std::atomic<int> mediaCount_ = 0;  ///< in there
    std::atomic<bool> hasLostConnection_ = false;
    int attemptedCount_ = 0;

    AvailableDiskSpace availableDiskSpace_;
    qint64 actualUsedDiskSpace_ = 0;
    std::atomic<quint64> missingRoom_ = 1;
};

}  // namespace Tavu
