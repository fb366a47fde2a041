#pragma once

#include "SyncTransferOutcome.h"

#include <Net/Model/TavuMedia.h>

/// What the signals of a sync run tell about the files that it downloads. Plain values, for any thread.
namespace Tavu {

/// A film, song or picture.
struct SyncedMedia {
    qint64 syncItemId = 0;  ///< the sync item that it belongs to
    QString ratingKey;      ///< from `GetUniqueIdentifierForSyncItem`
    int partCount = 1;

    bool operator==(const SyncedMedia&) const = default;
};

/// One file of a film, song or picture.
struct SyncedPart {
    SyncedMedia media;
    int partIndex = 0;
    QString title;

    bool operator==(const SyncedPart&) const = default;
};

struct PartTransferProgress {
    SyncedPart part;
    qint64 progress = 0;  ///< bytes downloaded so far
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

/// The sync item that the medium belongs to; none for media that were not synced.
std::optional<qint64> GetSyncItemId(const TavuNet::TavuMedia& media);
/// The identifier by which the server is told that this device has the medium.
std::optional<qint64> GetSyncId(const TavuNet::TavuMedia& media);
/// A name for the medium that stays the same from one run to the next; empty when it has none.
QString GetUniqueIdentifierForSyncItem(const TavuNet::TavuMedia& media);

/// Combines the outcomes of a medium's files, one after the other: the first failure stays.
SyncTransferOutcome AccumulateOutcome(SyncTransferOutcome current, SyncTransferOutcome next);

}  // namespace Tavu
