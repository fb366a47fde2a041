#include "SyncMediaTransfer.h"

#include "LocalDatabase.h"
#include "SyncListManager.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Http/HttpBinaryTransfer.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/WholeFile.h>

#include <QDir>
#include <QFile>

#include <filesystem>

namespace Tavu {

using namespace TavuNet;

namespace {

using enum SyncTransferOutcome;

constexpr qint64 LargestOldFile = qint64(4) << 30;

SyncTransferOutcome ToSyncTransferOutcome(BinaryTransferOutcome outcome) {
    switch (outcome) {
        case BinaryTransferOutcome::Success: return Success;
        case BinaryTransferOutcome::Cancelled: return Cancelled;
        case BinaryTransferOutcome::NetworkError: return NetworkError;
        case BinaryTransferOutcome::ServerError: return ServerError;
        case BinaryTransferOutcome::DiskError: return DiskError;
    }
    return DiskError;
}

/// Whether the disk takes files of more than 4 GB. The file has the size that it had.
bool TakesLargeFiles(const QString& path) {
    QFile file(path);
    const qint64 size = file.size();
    if (size >= LargestOldFile) return true;            // and to try it would cut off what is there
    if (!file.open(QIODevice::ReadWrite)) return true;  // for another reason, which the transfer will meet
    const bool isPossible = file.resize(LargestOldFile) && file.size() == LargestOldFile;
    file.resize(size);
    return isPossible;
}

/// The ways to the server, the second of which serves when the first, a secure one, fails.
std::vector<TavuClient::Pointer> FindWays(const QString& serverId) {
    std::vector<TavuClient::Pointer> ways;
    const auto client = TavuClient::FromServer(serverId);
    if (!client) return ways;
    ways.push_back(client);
    const auto server = TavuServerManager::Published()->FindDevice(serverId);
    if (!server || !IsSecure(client->Connection())) return ways;
    std::shared_ptr<TavuConnection> plain;
    for (const auto& connection : server->Connections())
        if (connection->State() == ConnectionState::Available && !IsSecure(*connection) &&
            MayBeAsked(*server, *connection) && (!plain || connection->type == TavuConnectionType::Local))
            plain = connection;
    if (plain) ways.push_back(std::make_shared<const TavuClient>(plain));
    return ways;
}

}  // namespace

Async::Task<> SyncMediaTransfer::TransferAllAsync(SyncOperation* run) {
    // Also when there is nothing to do: what failed is not wanted any more, and no run begins by itself while it is
    // there.
    syncOperationLog.Debug("Clearing local sync errors from previous sync operations");
    co_await LocalDatabase::Current()->DeleteLocalSyncErrorsAsync();
    run->SetState(SyncOperationState::TransferringMedia);
    if (!run->HasFoundMedia()) {
        syncOperationLog.Debug("No media item(s) are ready for transfer");
        co_return;
    }
    syncOperationLog.Debug("Transferring {0} media item(s) found while walking server metadata trees",
                           run->mediaCount_.load());
    for (const auto& [syncItemId, items] : run->itemsToTransfer_)
        for (const auto& [key, found] : items) {
            const auto isWanted = [id = syncItemId] { return SyncListManager::Current()->GetSyncItem(id).has_value(); };
            if (!co_await Async::RunAt(Async::Home::Main(), isWanted)) break;  // it was deleted meanwhile
            co_await Async::Make<SyncMediaTransfer>(run, syncItemId, found)->TransferAsync();
            run->CheckIfCancelled();
        }
    syncOperationLog.Debug("Finished transferring media");
}

SyncMediaTransfer::SyncMediaTransfer(SyncOperation* run, qint64 syncItemId, SyncOperation::Found found)
    : run_(*run),
      found_(std::move(found)),
      media_{syncItemId, GetUniqueIdentifierForSyncItem(*found_.media), int(found_.media->Parts().size())} {}

Async::Task<> SyncMediaTransfer::TransferAsync() {
    SyncTransferOutcome outcome = AlreadyTransferred;
    for (const auto& part : found_.media->Parts()) {
        const SyncTransferOutcome next = co_await TransferPartAsync(part);
        syncOperationLog.Debug("Transfer outcome {0} for part {1}", EnumName(next), part->GetTitle());
        outcome = AccumulateOutcome(outcome, next);
        if (outcome != Success && outcome != AlreadyTransferred) break;
    }
    if (outcome == Success || outcome == AlreadyTransferred)
        outcome = AccumulateOutcome(outcome, co_await AcknowledgeTransferAsync());
    co_await ReportAsync(outcome);
    emit run_.mediaTransferCompleted(media_, outcome);
}

std::optional<SyncMediaTransfer::Place> SyncMediaTransfer::FindPlace(const TavuPart& part) const {
    const QString serverPath = part.Address();
    if (serverPath.isEmpty()) return std::nullopt;
    const QString file = run_.storage_.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(serverPath, found_.serverId));
    return Place{serverPath, file, file + ".tmp", std::max<qint64>(part.Get<qint64>("size"), 0)};
}

Async::Task<SyncTransferOutcome> SyncMediaTransfer::TransferPartAsync(Part part) {
    std::optional<Place> place;
    try {
        place = FindPlace(*part);
    } catch (const TavuException& failure) {
        syncOperationLog.Failed("in DoTransferPartAsync");
        co_return dynamic_cast<const SyncMaxPathException*>(&failure) ? MaxPathError : ServerError;
    }
    if (!place) co_return ServerError;
    const QFileInfo present(place->file);
    if (present.exists() && present.size() == place->size) {
        syncOperationLog.Info("Found correct file for media item in non-completed state: {0}", place->serverPath);
        co_return AlreadyTransferred;
    }

    const SyncedPart synced{media_, part->PartIndex(), part->GetTitle()};
    emit run_.partTransferBeginning(synced);
    if (present.exists()) run_.DeleteFile(place->file);
    SyncTransferOutcome outcome = MakeRoom(*place);
    if (outcome == Success) outcome = co_await DownloadAsync(part, *place);
    if (outcome == DiskError) {
        run_.EndIfDiskIsFullOrGone();
        if (run_.cancellationReason_ == CancellationReason::DiskFull) outcome = DiskFull;
    }
    emit run_.partTransferCompleted(synced, outcome);
    co_return outcome;
}

SyncTransferOutcome SyncMediaTransfer::MakeRoom(const Place& place) {
    if (!run_.storage_.MakeFolderFor(place.file)) return DiskError;
    qint64 present = QFileInfo(place.temporaryFile).size();
    if (place.size && present > place.size) {  // of an older file
        if (!run_.DeleteFile(place.temporaryFile)) return DiskError;
        present = 0;
    }
    if (place.size > present &&
        !run_.CheckAvailableDiskSpace(quint64(place.size - present), SyncOperation::Need::Required))
        return run_.cancellationReason_ == CancellationReason::DiskQuotaReached ? DiskQuotaReached : DiskFull;
    if (place.size <= LargestOldFile || TakesLargeFiles(place.temporaryFile)) return Success;
    run_.DeleteFile(place.temporaryFile);
    syncOperationLog.Error("File system does not support files over 4GB. Cannot create {0} file",
                           ToFriendlyFileSize(place.size));
    return FileTooLarge;
}

Async::Task<SyncTransferOutcome> SyncMediaTransfer::DownloadAsync(Part part, Place place) {
    const qint64 present = QFileInfo(place.temporaryFile).size();
    if (present && present == place.size) {
        syncOperationLog.Info("Found temp file with correct size at {0}, using that", place.temporaryFile);
        co_return Finish(place);
    }
    syncOperationLog.Info("Transferring file {0} from offset {1}", place.serverPath, present);
    const QString path = part->IsMusic() ? ToFullUrl(place.serverPath, {{"stripTags", "0"}}) : place.serverPath;
    const SyncedPart synced{media_, part->PartIndex(), part->GetTitle()};
    SyncTransferOutcome outcome = NetworkError;
    const auto ways = FindWays(found_.serverId);
    for (const auto& way : ways) {
        if (way != ways.front()) {
            syncOperationLog.Warning("Attempting fallback to http after secure transfer failure");
            syncOperationLog.Warning("Attempting fallback to {0}", way->Address());
        }
        const HttpBinaryTransfer transfer{.address = way->MakeAbsoluteUrl(path),
                                          .file = place.temporaryFile,
                                          .size = place.size,
                                          .allowCellular = Preferences::Current()->SyncUseCellularData(),
                                          .progressed = [this, synced](qint64 progress, qint64 size) {
                                              emit run_.partTransferProgress({synced, progress, size});
                                          }};
        const qint64 before = QFileInfo(place.temporaryFile).size();
        outcome = ToSyncTransferOutcome(co_await transfer.RunAsync(run_.End()));
        // A server without ranges sends what was there once more, in its place.
        run_.AnnotateDiskSpaceChange(QFileInfo(place.temporaryFile).size() - before);
        if (outcome == Success) way->Connection().InformCommunicationSuccessful();
        if (outcome != NetworkError) break;
    }
    syncOperationLog.Debug("Transfer outcome {0} for {1}", EnumName(outcome), place.serverPath);
    co_return outcome == Success ? Finish(place) : outcome;
}

/// Whatever has its name is whole.
SyncTransferOutcome SyncMediaTransfer::Finish(const Place& place) {
    if (!QFileInfo::exists(place.temporaryFile)) return DiskError;  // it has gone with its disk
    const qint64 size = QFileInfo(place.temporaryFile).size();
    if (place.size && size != place.size) {
        syncOperationLog.Error("{0} has {1} bytes instead of {2}", place.serverPath, size, place.size);
        run_.DeleteFile(place.temporaryFile);
        return ServerError;
    }
    syncOperationLog.Debug("Renaming file {0} to {1}", place.temporaryFile, place.file);
    std::error_code failure;
    std::filesystem::rename(QFile::encodeName(place.temporaryFile).toStdString(),
                            QFile::encodeName(place.file).toStdString(), failure);
    if (failure) {
        syncOperationLog.Warning("renaming file {0} to {1}: {2}", place.temporaryFile, place.file, failure.message());
        return DiskError;
    }
    Platform::KeepName(place.file);  // the server will hear that this device has it
    syncOperationLog.Info("Successfully transferred part at {0}", place.serverPath);
    return Success;
}

/// From then on the server neither keeps the file nor counts it as missing.
Async::Task<SyncTransferOutcome> SyncMediaTransfer::AcknowledgeTransferAsync() {
    const auto syncId = GetSyncId(*found_.media);
    if (!syncId) {
        syncOperationLog.Error("Media item has no sync id: {0}", found_.item->Address());
        co_return ServerError;
    }
    const auto client = TavuClient::FromServer(found_.serverId);
    if (!client) {
        syncOperationLog.Error("Could not create TavuClient for server {0}", found_.serverId);
        co_return NetworkError;
    }
    syncOperationLog.Debug("Acknowledging server transfer of sync id {0}", *syncId);
    try {
        const auto response = co_await client->PutAsync(
            GetServerPath(found_.serverId) + QStringLiteral("/files/%1/downloaded").arg(*syncId), run_.End());
        if (response->IsSuccessStatusCode() || response->StatusCode() == 404) co_return Success;  // it knows already
        syncOperationLog.Error("acknowledging server transfer: {0}", StatusName(response->StatusCode()));
        co_return ServerError;
    } catch (const std::exception&) {
        if (run_.End().stop_requested()) co_return Cancelled;
        syncOperationLog.Failed("acknowledging server transfer");
        co_return NetworkError;
    }
}

Async::Task<> SyncMediaTransfer::ReportAsync(SyncTransferOutcome outcome) {
    syncOperationLog.Verbose("Attempted transfer of {0} / {1} ready media item(s)", ++run_.attemptedCount_,
                             run_.mediaCount_.load());
    if (!IsLocalError(outcome)) co_return;
    if (outcome == NetworkError) run_.hasLostConnection_ = true;
    if (media_.ratingKey.isEmpty())
        syncOperationLog.Error("Unable to find unique identifier for media item at {0}", found_.item->Address());
    else co_await LocalDatabase::Current()->AddLocalSyncErrorAsync({media_.syncItemId, media_.ratingKey, outcome});
}

}  // namespace Tavu
