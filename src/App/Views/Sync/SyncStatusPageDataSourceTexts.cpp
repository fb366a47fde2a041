#include "SyncActions.h"
#include "SyncStatusPageDataSource.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Invariant.h>

/// The texts above the rows of the sync pane. All are calculated anew on every change.
namespace Tavu {

using namespace TavuNet;

namespace {

/// Null without a run, and when the application ends: `SyncOperationManager` is destroyed a little earlier than the
/// pane.
std::shared_ptr<SyncOperation> Operation() {
    const auto* runs = SyncOperationManager::Current();
    return runs ? runs->Operation() : nullptr;
}
bool IsDiskMissing() {
    const auto* storage = SyncStorage::Current();  // null when the application ends
    return storage && storage->IsDiskMissing();
}
const MyTavuAccount& Account() { return TavuServerManager::Current()->MyTavuAccount(); }

}  // namespace

void SyncStatusPageDataSource::OnPropertiesChanged() {
    displayedSyncProgress_ = SyncProgress();
    sync_->SetHidden(IsSyncing());
    cancel_->SetHidden(!IsSyncing());
    cancel_->SetEnabled(!IsCancelling());
    StatusPane::OnPropertiesChanged();
}

QString SyncStatusPageDataSource::Summary() const {
    const int total = items_->Count();
    const auto synced = std::ranges::count_if(*items_, [](const auto& row) { return row->SyncItem().IsSynced(); });
    return total == 0 ? tr("no sync items") : ToSyncedText(int(synced), total);
}

QString SyncStatusPageDataSource::FailureOfLastRun() const {
    if (IsDiskMissing()) return tr("the disk with your synced media is missing");
    if (wasListUnavailable_) return tr("can’t reach the account service");
    if (items_->IsEmpty()) return {};  // an old failure says nothing any more
    if (const QString obstacle = DescribeObstacle(); !obstacle.isEmpty()) return obstacle;
    if (Preferences::Current()->SyncLastSyncOperationResourceDownloadFailed())
        return tr("some server resources could not be synced");
    return {};
}

QString SyncStatusPageDataSource::Subtitle() const {
    if (!Operation()) {
        const QString failure = FailureOfLastRun();
        if (!failure.isEmpty()) return failure;
        if (const auto job = FindRelevantTranscodeJob()) return tr("converting %1").arg(job->Get("title"));
        return IsAwaitingTransfer() ? DescribeWait(tr("sync now to transfer your media")) : tr("idle");
    }
    using enum SyncOperationState;
    switch (Operation()->State()) {
        case Starting:
        case CalculatingAvailableDiskSpace:
        case RefreshingSyncList:
        case RefreshingServers:
        case WalkingTree: return tr("preparing to sync");
        case CleaningBeforeMediaSync: return tr("cleaning sync storage");
        case TransferringMedia:
            return inProgressTransfer_ ? tr("transferring %1").arg(inProgressTransfer_->title)
                                       : tr("preparing to transfer");
        case UploadingServerStatus:
        case Complete: return tr("finishing sync");
        case Cancelling:
        case Cancelled: return tr("cancelling");
    }
    Invariant::Assert(false, "Subtitle");
    return tr("syncing");
}

bool SyncStatusPageDataSource::IsSubtitleHighlighted() const {
    if (IsSyncing()) return false;
    return !FailureOfLastRun().isEmpty() || (!FindRelevantTranscodeJob() && IsAwaitingTransfer());
}

SyncStatusPageDataSource::Item SyncStatusPageDataSource::FindRelevantTranscodeJob() const {
    for (const auto& [server, job] : conversions_)
        if (job && GetSyncItemData(job->Get<qint64>("syncItemId"))) return job;
    return nullptr;
}

double SyncStatusPageDataSource::SyncProgress() const {
    if (IsDiskMissing()) return 0;
    double done = 0;
    double total = 0;
    for (const auto& row : *items_) {
        const double weight = static_cast<int>(row->SyncItem().metadataType);
        done += row->Progress() * weight;
        total += row->ProgressMaximum() * weight;
    }
    return total > 0 ? done / total : 0;
}

bool SyncStatusPageDataSource::IsSyncing() const { return Operation() != nullptr; }

bool SyncStatusPageDataSource::IsCancelling() const {
    using enum SyncOperationState;
    return IsSyncing() && (Operation()->State() == Cancelling || Operation()->State() == Cancelled);
}

QString SyncStatusPageDataSource::StorageFree() const {
    if (bytesAvailable_ == SyncStorage::Unavailable) return tr("sync location not available");
    return bytesAvailable_ ? tr("%1 available").arg(ToFriendlyFileSize(qint64(*bytesAvailable_)))
                           : tr("calculating available storage…");
}

bool SyncStatusPageDataSource::IsAwaitingTransfer() const {
    return std::ranges::any_of(*items_, [](const auto& row) { return row->IsAwaitingTransfer(); });
}

bool SyncStatusPageDataSource::IsSignedIn() const { return Account().IsSignedIn(); }

bool SyncStatusPageDataSource::IsOwnerAccount() const { return IsSignedIn() && SyncListManager::IsOwnerSignedIn(); }

QString SyncStatusPageDataSource::SyncCurrentUserName() const {
    const auto& preferences = *Preferences::Current();
    return preferences.SyncCurrentUserId() == MyTavuAccount::InvalidUserId ? Account().title
                                                                           : preferences.SyncCurrentUsername();
}

bool SyncStatusPageDataSource::ShowNoItemsNotice() const {
    return IsDataLoaded() && (items_->IsEmpty() || !IsOwnerAccount());
}

bool SyncStatusPageDataSource::HasUnlistedContent() const {
    const auto* lists = SyncListManager::Current();  // null when the application ends
    return lists && lists->HasUnlistedContent();
}

}  // namespace Tavu
