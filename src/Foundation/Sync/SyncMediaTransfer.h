#pragma once

#include "SyncOperation.h"

namespace Tavu {

/// Downloads the files of one film, song or picture, and acknowledges that to the server.
class SyncMediaTransfer : public Async::Object {
public:
    /// Transfers all media that the metadata walk has found, one after the other.
    static Async::Task<> TransferAllAsync(SyncOperation* run);

    SyncMediaTransfer(SyncOperation* run, qint64 syncItemId, SyncOperation::FoundMedia found);

private:
    using Part = std::shared_ptr<TavuNet::TavuPart>;

    /// Where a file comes from and is written to, and its full size.
    struct Target {
        QString serverPath;
        QString file;
        QString temporaryFile;       ///< its name until it is complete
        qint64 size = 0;             ///< 0 when the server does not say
        bool isOldInTheWay = false;  ///< both versions do not fit on the disk, but the new one alone does
    };

    using MediaInOrder = std::vector<std::pair<qint64, SyncOperation::FoundMedia>>;  ///< with their sync items
    static Async::Task<MediaInOrder> SortAsync(const SyncOperation* run);
    /// Returns whether its server still answers.
    Async::Task<bool> TransferAsync();
    Async::Task<bool> IsServerThereAsync() const;
    Async::Task<SyncTransferOutcome> TransferPartsAsync();
    Async::Task<SyncTransferOutcome> TransferPartAsync(Part part);
    Async::Task<SyncTransferOutcome> MakeRoomAndDownloadAsync(Part part, Target target);
    /// None when the transfer has to pause.
    Async::Task<std::optional<SyncTransferOutcome>> DownloadAsync(Part part, Target target);
    Async::Task<SyncTransferOutcome> AcknowledgeTransferAsync();
    Async::Task<> ReportAsync(SyncTransferOutcome outcome);

    std::optional<Target> FindTarget(const TavuNet::TavuPart& part) const;
    /// `Success` when the rest of the file fits on the disk, at the latest without the old version.
    SyncTransferOutcome MakeRoom(Target& target);
    SyncTransferOutcome Finish(const Target& target);

    SyncOperation& run_;  ///< awaits the transfer, so it lives longer
    const SyncOperation::FoundMedia found_;
    const SyncedMedia media_;
    qint64 arrived_ = 0;       ///< bytes that the present attempt has brought
    bool isComplete_ = false;  ///< all is here, and only the server has to be told
};

}  // namespace Tavu
