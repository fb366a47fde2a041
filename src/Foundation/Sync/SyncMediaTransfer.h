#pragma once

#include "SyncOperation.h"

namespace Tavu {

/// Brings one film, song or picture, whose server waits to hear that it has arrived.
class SyncMediaTransfer : public Async::Object {
public:
    /// All that the walk has found, one after the other.
    static Async::Task<> TransferAllAsync(SyncOperation* run);

    SyncMediaTransfer(SyncOperation* run, qint64 syncItemId, SyncOperation::Found found);

private:
    using Part = std::shared_ptr<TavuNet::TavuPart>;

    /// Where a file belongs, and how much of it is there.
    struct Place {
        QString serverPath;
        QString file;
        QString temporaryFile;  ///< until it is whole
        qint64 size = 0;        ///< 0 when the server does not tell
    };

    Async::Task<> TransferAsync();
    Async::Task<SyncTransferOutcome> TransferPartAsync(Part part);
    Async::Task<SyncTransferOutcome> DownloadAsync(Part part, Place place);
    Async::Task<SyncTransferOutcome> AcknowledgeTransferAsync();
    Async::Task<> ReportAsync(SyncTransferOutcome outcome);

    std::optional<Place> FindPlace(const TavuNet::TavuPart& part) const;
    /// `Success` when the rest of the file fits on the disk.
    SyncTransferOutcome MakeRoom(const Place& place);
    SyncTransferOutcome Finish(const Place& place);

    SyncOperation& run_;  ///< waits for it
    const SyncOperation::Found found_;
    const SyncedMedia media_;
};

}  // namespace Tavu
