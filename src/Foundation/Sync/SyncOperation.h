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

/// For all classes that take part in a run.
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

/// Why a run ended early.
enum class CancellationReason {
    None = 0,
    CancelledByUser = 1,
    DiskFull = 2,
    DiskQuotaReached = 3,
    DiskUnavailable = 4,
    SyncListUnavailable = 5,
    SwitchedToCellularNetwork = 6,
};

/// What a run does. Either way it deletes the files of what is no longer on the sync list.
enum class SyncExtent {
    Everything,
    DeletionsOnly,  ///< downloads no media, since the user has to start that
};

/// Thrown by the steps of a run in order to end it.
struct SyncOperationCancelledException : TavuNet::TavuException {
    SyncOperationCancelledException()
        : TavuException("The sync operation was cancelled", std::make_exception_ptr(Async::OperationCanceled())) {}
};

/// One sync run: downloads what is on the sync list of this device, and deletes the files of what is no longer on it.
/// Lives on a service thread; call its functions there unless they say otherwise. The process may be killed at any
/// moment: a file gets its final name only when it is complete, and the next run resumes the downloads.
///
/// What is here stays here, since people take it along to where they have no network: a complete file goes only when a
/// complete, non-empty answer no longer names it, or when its complete successor takes its name. What a person did
/// offline goes only when its server has decided about it.
class SyncOperation : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// `screen` is the resolution that pictures are scaled to, the longer side first.
    explicit SyncOperation(TavuNet::MediaResolution screen, SyncExtent extent = SyncExtent::Everything);

    /// Call it once. Failures are logged and saved in the preferences.
    Async::Task<> RunAsync();

    // Any thread.

    SyncOperationState State() const { return state_; }
    /// Ends the run as cancelled by the user.
    void Cancel();
    /// Ends the run at once when only a network that costs money is left, and the user does not want to sync over it.
    void EndIfNetworkCosts();
    /// Whether the run ended because the process was suspended. The user still wants the rest.
    bool WasSuspended() const {
        return cancellationReason_ == CancellationReason::CancelledByUser && !isCancelRequested_;
    }
    /// Whether the run ended because of `EndIfNetworkCosts`.
    bool HasLostFreeNetwork() const { return cancellationReason_ == CancellationReason::SwitchedToCellularNetwork; }
    /// Whether the run ended because the account service did not send the sync list.
    bool IsListUnavailable() const { return cancellationReason_ == CancellationReason::SyncListUnavailable; }
    /// Whether the run could not even begin: without the sync list, or without the disk.
    bool WasInVain() const { return IsListUnavailable() || cancellationReason_ == CancellationReason::DiskUnavailable; }
    /// When the disk was full: the bytes that must be free for the smallest file that did not fit.
    quint64 MissingRoom() const { return missingRoom_; }
    /// Whether the files of what is no longer on the sync list have been deleted.
    bool HasCleanedUp() const { return hasCleanedUp_; }
    /// Whether a file has arrived that was not here before, or only in another version.
    bool HasReceivedFiles() const { return hasReceivedFiles_; }

    /// The servers that went away before the run had read and downloaded everything. Call it after the run.
    QStringList LostServers() const { return results_.LostServers(); }

signals:
    void stateChanged(Tavu::SyncOperationState previous, Tavu::SyncOperationState state);
    void mediaTransferCompleted(const Tavu::SyncedMedia& media, Tavu::SyncTransferOutcome outcome);
    void partTransferBeginning(const Tavu::SyncedPart& part);
    void partTransferProgress(const Tavu::PartTransferProgress& progress);
    void partTransferCompleted(const Tavu::SyncedPart& part, Tavu::SyncTransferOutcome outcome);
    /// `bytes` were written, or freed when it is a negative number.
    void diskSpaceUtilizationChanged(qint64 bytes);

private:
    friend class SyncMetadataOperation;
    friend class SyncMediaTransfer;

    struct Server {
        QString id;
        QString name;
        bool hasMediaFlags = false;
    };
    /// A medium to download. It has the item beside it, since a `TavuMedia` does not keep its item alive.
    struct FoundMedia {
        QString serverId;
        std::shared_ptr<TavuNet::TavuItem> item;
        std::shared_ptr<TavuNet::TavuMedia> media;
    };

    /// Where a container was read from. Files that only an old document on the disk names are kept, not transferred.
    enum class Source { Server, Disk };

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
    /// Only the first reason counts.
    void SetCancellationReason(CancellationReason reason);
    /// Throws a `SyncOperationCancelledException` when the run has to end.
    void CheckIfCancelled();
    /// Cancels requests when the run was cancelled, or the process is suspended.
    std::stop_token StopToken() const { return cancellation_.get_token(); }
    void SaveCancellationReason() const;

    /// False when the user has seen everything that was wanted of this server only until then.
    bool Expects(const QString& serverId) const {
        return std::ranges::any_of(syncItems_, [&](const TavuSyncItem& item) {
            return item.serverId == serverId && !(item.unwatched && item.IsEmpty());
        });
    }

    /// Marks a file of the server as wanted. False when it was already.
    bool AddValidLocalPath(const QString& serverId, const QString& localPath);
    void ReportMetadataTransfer(const QString& serverId, SyncTransferOutcome outcome);
    void ReportResourceTransfer(const QString& serverId, SyncTransferOutcome outcome);
    void ReportMediaFound(const FoundMedia& found, Source source);

    // Disk space.

    /// Call it after `bytes` were written, or freed when it is a negative number.
    void AnnotateDiskSpaceChange(qint64 bytes);
    enum class Need { Optional, Required };
    /// Whether `bytes` more may be written. If not, and they are required, the run goes on with smaller files as long
    /// as there is any room, and ends with this as its reason, unless they are very few.
    bool CheckAvailableDiskSpace(quint64 bytes, Need need);
    /// Call it when a file could not be written: the disk may have been removed, or filled by another program.
    void EndIfDiskIsFullOrGone();

    /// Returns whether the folder is empty now.
    bool CleanUpFolder(const QString& path);
    /// Returns whether the file is gone.
    bool CleanUpFile(const QString& path);
    /// Whether the file is wanted, or the run has read too little to know.
    bool MayBeWanted(const QString& localPath) const;
    bool DeleteFile(const QString& path);

    SyncStorage& storage_;
    const SyncExtent extent_;
    const TavuNet::MediaResolution fullScreen_;
    const TavuNet::MediaResolution halfScreen_;

    Async::Changes changes_;  ///< held while the next two are changed; reading them needs no lock
    std::atomic<SyncOperationState> state_ = SyncOperationState::Starting;
    std::atomic<CancellationReason> cancellationReason_ = CancellationReason::None;
    std::atomic<bool> isCancelRequested_ = false;
    std::stop_source cancellation_;
    /// End the run when the process is suspended: at once, or when its extended execution is over.
    using Suspension = std::stop_callback<std::function<void()>>;
    const Suspension suspension_, lateSuspension_;
    std::optional<TavuNet::NetworkType> lastNetworkType_;

    QList<TavuSyncItem> syncItems_;
    std::vector<Server> servers_;
    SyncOperationResults results_;
    QSet<QString> validLocalPaths_;
    /// By sync item, then by the rating key as a number, so that the first episode comes first. Channel items have no
    /// number, and are in the order of their keys.
    std::map<qint64, std::map<std::pair<qint64, QString>, FoundMedia>> itemsToTransfer_;
    int mediaCount_ = 0;  ///< in `itemsToTransfer_`
    std::atomic<bool> hasCleanedUp_ = false;
    std::atomic<bool> hasReceivedFiles_ = false;
    int attemptedCount_ = 0;

    AvailableDiskSpace availableDiskSpace_;
    qint64 actualUsedDiskSpace_ = 0;  ///< the size of all files that the clean-up has left
    std::atomic<quint64> missingRoom_ = 1;
    CancellationReason lackOfRoom_ = CancellationReason::None;  ///< why a required file did not fit
};

}  // namespace Tavu
