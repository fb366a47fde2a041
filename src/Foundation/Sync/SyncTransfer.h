#pragma once

#include "SyncTransferOutcome.h"

#include <Net/Model/TavuMedia.h>

/// What a run says of the files that it brings here. Plain values, for any thread.
namespace Tavu {

/// A film, song or picture.
struct SyncedMedia {
    qint64 syncItemId = 0;  ///< the wish that it belongs to
    QString ratingKey;      ///< what the server calls it
    int partCount = 1;

    bool operator==(const SyncedMedia&) const = default;
};

/// One file of it.
struct SyncedPart {
    SyncedMedia media;
    int partIndex = 0;
    QString title;

    bool operator==(const SyncedPart&) const = default;
};

struct PartTransferProgress {
    SyncedPart part;
    qint64 progress = 0;  ///< bytes that are here
    qint64 size = 0;      ///< of the whole file

    /// From 0 to 100.
    int PercentProgress() const { return size > 0 ? int(100.0 * double(progress) / double(size)) : 0; }
    /// Whether it is worth showing after `previous`.
    static bool HasProgressed(const PartTransferProgress& progress,
                              const std::optional<PartTransferProgress>& previous) {
        return !previous || previous->part != progress.part ||
               previous->PercentProgress() != progress.PercentProgress();
    }
};

/// The wish that a file or a medium belongs to; none for what was not synced.
std::optional<qint64> GetSyncItemId(const TavuNet::TavuPart& part);
std::optional<qint64> GetSyncItemId(const TavuNet::TavuMedia& media);
/// By which its server asks whether this device has it.
std::optional<qint64> GetSyncId(const TavuNet::TavuMedia& media);
/// A name for the medium that stays the same from one run to the next; empty when it has none.
QString GetUniqueIdentifierForSyncItem(const TavuNet::TavuMedia& media);

/// The outcome of a whole whose parts end one after the other: the first failure stays.
SyncTransferOutcome AccumulateOutcome(SyncTransferOutcome current, SyncTransferOutcome next);

}  // namespace Tavu
