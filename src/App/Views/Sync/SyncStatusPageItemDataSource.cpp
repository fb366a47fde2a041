#include "SyncStatusPageItemDataSource.h"

#include "SyncActions.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

using namespace TavuNet;

namespace {

void Add(int change, std::initializer_list<std::optional<int>*> counts) {
    for (auto* count : counts)
        if (*count) **count += change;
}

}  // namespace

// Texts and progress.

SyncLineDataSource::StatusText SyncStatusPageItemDataSource::GetStatus() const {
    if (!IsServerVersionCurrent())
        return {tr("server must be v%1 or higher").arg(ServerKnowledge::SyncUserInterfaceVersion.toString())};
    if (!syncItem_.state) return {tr("pending"), false};
    if (const QString failure = DescribeServerFailure(syncItem_); !failure.isEmpty()) return {failure};
    if (WorstTransferOutcome() != SyncTransferOutcome::Success) return {ToOutcomeString(WorstTransferOutcome())};
    if (Transfer()) return {tr("transferring")};
    if (IsConverting()) return {tr("converting")};
    if (IsAwaitingTransfer()) return {DescribeWait(tr("awaiting transfer"))};
    if (syncItem_.IsSynced()) return {tr("sync complete"), false};
    if (!IsServerAvailable(syncItem_)) return {tr("server is not available")};
    return {syncItem_.state == TavuSyncItemState::Processing ? tr("processing") : tr("pending"), false};
}

double SyncStatusPageItemDataSource::Progress() const {
    if (syncItem_.IsEmpty()) return ProgressMaximum();  // nothing is left to be synced
    const int ready = syncItem_.itemsReadyCount.value_or(0);
    double progress = ready + 2.0 * syncItem_.itemsDownloadedCount.value_or(0);
    if (const auto& job = ConvertingJob(); job && syncItem_.itemsReadyCount && ready < syncItem_.itemsCount.value_or(0))
        progress += std::clamp(
            (ConvertedShare() + job->Get<int>("partIndex")) / std::max(1, job->Get<int>("partCount")), 0.0, 1.0);
    if (const auto& transfer = Transfer(); transfer && transfer->size > 0)
        progress += (double(transfer->progress) / double(transfer->size) + transfer->part.partIndex) /
                    std::max(1, transfer->part.media.partCount);
    return std::min(progress, ProgressMaximum());  // a lost file that is downloaded again counts twice
}

bool SyncStatusPageItemDataSource::IsProgressBarVisible() const {
    return IsServerVersionCurrent() && (Transfer() || IsConverting() || IsAwaitingTransfer());
}

bool SyncStatusPageItemDataSource::IsServerVersionCurrent() const {
    const auto server = TavuServerManager::Current()->FindServer(syncItem_.serverId);
    return !server || server->IsVersionOrGreater(ServerKnowledge::SyncUserInterfaceVersion);
}

// The picture.

void SyncStatusPageItemDataSource::SetSubItem(Item item) {
    subItem_ = std::move(item);
    OnPropertiesChanged();
}

QString SyncStatusPageItemDataSource::Image() const {
    if (!subItem_) return {};
    if (subItem_->IsChannelItem() && subItem_->Has("sourceIcon"))
        return ToTranscodedImageSource(*subItem_, {"sourceIcon"}).Key();
    if (subItem_->IsEpisodeItem() && subItem_->Has("grandparentThumb"))  // the poster of the show
        return ToTranscodedImageSource(*subItem_, {"grandparentThumb"}).Key();
    return ToTranscodedImageSource(*subItem_).Key();
}

QString SyncStatusPageItemDataSource::Glyph() const {
    using enum TavuSyncItemMetadataType;
    switch (syncItem_.metadataType) {
        case Photo: return ToIconGlyph(TavuItemType::PhotoItem);
        case Track: return ToIconGlyph(TavuItemType::TrackItem);
        case Episode: return ToIconGlyph(TavuItemType::EpisodeItem);
        default: return ToIconGlyph(TavuItemType::MovieItem);
    }
}

SyncLineDataSource::Shape SyncStatusPageItemDataSource::ImageShape() const {
    using enum TavuSyncItemMetadataType;
    const auto type = syncItem_.metadataType;
    return type == Movie || type == Episode ? Poster : type == Clip ? Scene : Cover;
}

// Progress of runs and conversions.

Async::Task<> SyncStatusPageItemDataSource::RefreshWorstTransferOutcomeAsync() {
    SetWorstTransferOutcome(co_await LocalDatabase::Current()->GetMostSevereLocalSyncErrorAsync(syncItem_.id));
}

void SyncStatusPageItemDataSource::OnMediaArrived() {
    if (!IsAwaitingTransfer()) return;  // downloaded once more: the server has counted it already
    Add(-1, {&syncItem_.itemsReadyCount});
    Add(1, {&syncItem_.itemsDownloadedCount});
}

bool SyncStatusPageItemDataSource::OnConversionFinished(const TavuItem& job) {
    const auto index = job.Get<std::optional<int>>("partIndex");
    if (!syncItem_.itemsCompleteCount || !index || *index < 0 || *index + 1 != job.Get<int>("partCount")) return false;
    Add(1, {&syncItem_.itemsReadyCount, &syncItem_.itemsSuccessfulCount, &syncItem_.itemsCompleteCount});
    return true;
}

}  // namespace Tavu
