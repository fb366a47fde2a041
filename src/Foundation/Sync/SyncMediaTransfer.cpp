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

namespace Tavu {

using namespace TavuNet;

namespace {

using enum SyncTransferOutcome;

constexpr qint64 LargestOldFile = qint64(4) << 30;
constexpr qint64 WorthAnotherTry = 1 << 20;  // bytes before the connection broke

/// None when the transfer has to pause.
std::optional<SyncTransferOutcome> ToSyncTransferOutcome(BinaryTransferOutcome outcome) {
    switch (outcome) {
        case BinaryTransferOutcome::Paused: return std::nullopt;
        case BinaryTransferOutcome::Success: return Success;
        case BinaryTransferOutcome::Cancelled: return Cancelled;
        case BinaryTransferOutcome::NetworkError: return NetworkError;
        case BinaryTransferOutcome::ServerError: return ServerError;
        case BinaryTransferOutcome::DiskError: return DiskError;
    }
    return DiskError;
}

/// Whether the file system takes files of more than 4 GB. Afterwards the file has its old size.
bool TakesLargeFiles(const QString& path) {
    QFile file(path);
    const qint64 size = file.size();
    if (size >= LargestOldFile) return true;            // the attempt below would truncate it
    if (!file.open(QIODevice::ReadWrite)) return true;  // not because of the size; the transfer will report it
    const bool isPossible = file.resize(LargestOldFile) && file.size() == LargestOldFile;
    file.resize(size);
    return isPossible;
}

/// The client for the server's present connection; behind a secure one, also a client for plain HTTP as the fallback.
std::vector<TavuClient::Pointer> FindClients(const QString& serverId) {
    std::vector<TavuClient::Pointer> clients;
    const auto client = TavuClient::FromServer(serverId);
    if (!client) return clients;
    clients.push_back(client);
    const auto server = TavuServerManager::Published()->FindDevice(serverId);
    if (!server || !IsSecure(client->Connection())) return clients;
    std::shared_ptr<TavuConnection> plain;
    for (const auto& connection : server->Connections())
        if (connection->State() == ConnectionState::Available && !IsSecure(*connection) &&
            MayBeAsked(*server, *connection) && (!plain || connection->type == TavuConnectionType::Local))
            plain = connection;
    if (plain) clients.push_back(std::make_shared<const TavuClient>(plain));
    return clients;
}

/// Main thread only.
Async::Task<bool> AnswersAsync(QString serverId, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    co_return server ? co_await server->IsReachableAsync(token) : false;
}

}  // namespace

/// A file that broke its connection before anything had arrived comes last in the next run: it may be what makes its
/// server crash, and would keep all others away for good.
Async::Task<SyncMediaTransfer::MediaInOrder> SyncMediaTransfer::SortAsync(const SyncOperation* run) {
    MediaInOrder media, suspects;
    for (const auto& [syncItemId, items] : run->itemsToTransfer_) {
        const auto errors = co_await LocalDatabase::Current()->GetLocalSyncErrorsAsync(syncItemId);
        for (const auto& [key, found] : items) {
            const bool isSuspect = std::ranges::any_of(errors, [&key](const LocalSyncError& error) {
                return error.ratingKey == key.second && error.error == NetworkError;
            });
            (isSuspect ? suspects : media).emplace_back(syncItemId, found);
        }
    }
    media.insert(media.end(), suspects.begin(), suspects.end());
    co_return media;
}

Async::Task<> SyncMediaTransfer::TransferAllAsync(SyncOperation* run) {
    const MediaInOrder media = co_await SortAsync(run);
    // Also when there is nothing to transfer: files that failed before are not wanted any more, and as long as there
    // are errors, no run starts automatically.
    syncOperationLog.Debug("Clearing local sync errors from previous sync operations");
    co_await LocalDatabase::Current()->DeleteLocalSyncErrorsAsync();
    run->SetState(SyncOperationState::TransferringMedia);
    if (run->mediaCount_ == 0) {
        syncOperationLog.Debug("No media item(s) are ready for transfer");
        co_return;
    }
    syncOperationLog.Debug("Transferring {0} media item(s) found while walking server metadata trees",
                           run->mediaCount_);
    QSet<QString> lostServers;  // their other media wait for the next run, which goes on with the same file
    for (const auto& [syncItemId, found] : media) {
        if (lostServers.contains(found.serverId)) continue;
        const auto isWanted = [id = syncItemId] { return SyncListManager::Current()->GetSyncItem(id).has_value(); };
        if (!co_await Async::RunAt(Async::Home::Main(), isWanted)) continue;  // the sync item was deleted meanwhile
        const bool isServerThere = co_await Async::Make<SyncMediaTransfer>(run, syncItemId, found)->TransferAsync();
        if (!isServerThere) lostServers << found.serverId;
        run->CheckIfCancelled();
    }
    syncOperationLog.Debug("Finished transferring media");
}

SyncMediaTransfer::SyncMediaTransfer(SyncOperation* run, qint64 syncItemId, SyncOperation::FoundMedia found)
    : run_(*run),
      found_(std::move(found)),
      media_{syncItemId, GetUniqueIdentifierForSyncItem(*found_.media), int(found_.media->Parts().size())} {}

Async::Task<bool> SyncMediaTransfer::TransferAsync() {
    SyncTransferOutcome outcome = NetworkError;
    bool isServerThere = true, hasGrown = false;
    // A suspend, another network or a restart of the server breaks the connection, but nothing is wrong with the file,
    // so it goes on at once. Only a server that breaks off after next to nothing must not hold up all other files.
    for (int failures = 0; failures < 2 && outcome == NetworkError && isServerThere;) {
        arrived_ = 0;
        isComplete_ = false;
        outcome = co_await TransferPartsAsync();
        if (outcome == NetworkError) isServerThere = co_await IsServerThereAsync();
        if (arrived_ < WorthAnotherTry || isComplete_) ++failures;
        hasGrown = hasGrown || arrived_ > 0;
    }
    if (outcome == NetworkError) run_.results_.FindOrCreate(found_.serverId).hasLostConnection = true;
    if (!isServerThere && hasGrown) outcome = Cancelled;
    co_await ReportAsync(outcome);
    emit run_.mediaTransferCompleted(media_, outcome);
    co_return isServerThere;
}

/// False also when the run has to end.
Async::Task<bool> SyncMediaTransfer::IsServerThereAsync() const {
    const auto answers = Async::RunAt(
        Async::Home::Main(), [id = found_.serverId, token = run_.StopToken()] { return AnswersAsync(id, token); });
    co_await answers.Ended();
    co_return !run_.StopToken().stop_requested() && answers.Get();
}

Async::Task<SyncTransferOutcome> SyncMediaTransfer::TransferPartsAsync() {
    SyncTransferOutcome outcome = AlreadyTransferred;
    for (const auto& part : found_.media->Parts()) {
        const SyncTransferOutcome next = co_await TransferPartAsync(part);
        syncOperationLog.Debug("Transfer outcome {0} for part {1}", EnumName(next), part->GetTitle());
        outcome = AccumulateOutcome(outcome, next);
        if (outcome != Success && outcome != AlreadyTransferred) co_return outcome;
    }
    isComplete_ = true;
    co_return AccumulateOutcome(outcome, co_await AcknowledgeTransferAsync());
}

std::optional<SyncMediaTransfer::Target> SyncMediaTransfer::FindTarget(const TavuPart& part) const {
    const QString serverPath = part.Address();
    if (serverPath.isEmpty()) return std::nullopt;
    const QString file = run_.storage_.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(serverPath, found_.serverId));
    return Target{serverPath, file, file + ".tmp", std::max<qint64>(part.Get<qint64>("size"), 0)};
}

Async::Task<SyncTransferOutcome> SyncMediaTransfer::TransferPartAsync(Part part) {
    std::optional<Target> target;
    try {
        target = FindTarget(*part);
    } catch (const TavuException& failure) {
        syncOperationLog.Failed("in DoTransferPartAsync");
        co_return dynamic_cast<const SyncMaxPathException*>(&failure) ? MaxPathError : ServerError;
    }
    if (!target) co_return ServerError;
    const QFileInfo present(target->file);
    if (present.exists() && present.size() == target->size) {
        syncOperationLog.Info("Found correct file for media item in non-completed state: {0}", target->serverPath);
        co_return AlreadyTransferred;
    }

    const SyncedPart synced{media_, part->PartIndex(), part->GetTitle()};
    emit run_.partTransferBeginning(synced);
    const qint64 oldSize = present.exists() ? present.size() : -1;
    SyncTransferOutcome outcome = co_await MakeRoomAndDownloadAsync(part, *target);
    if (outcome == Success && QFileInfo(target->file).size() != oldSize) run_.hasReceivedFiles_ = true;
    if (outcome == DiskError) {
        run_.EndIfDiskIsFullOrGone();
        if (run_.cancellationReason_ == CancellationReason::DiskFull) outcome = DiskFull;
    }
    if (outcome == NetworkError) {
        run_.EndIfNetworkCosts();
        if (run_.HasLostFreeNetwork()) outcome = Cancelled;  // nothing is wrong with the file or its server
    }
    emit run_.partTransferCompleted(synced, outcome);
    co_return outcome;
}

/// A pause may last for hours. Afterwards everything is determined anew: another device may have the server's address,
/// and another program may have used the room.
Async::Task<SyncTransferOutcome> SyncMediaTransfer::MakeRoomAndDownloadAsync(Part part, Target target) {
    std::optional<SyncTransferOutcome> outcome;
    while (!outcome) {
        co_await BinaryTransferPause::WaitForEndAsync(run_.StopToken()).Ended();
        if (run_.StopToken().stop_requested()) co_return Cancelled;
        outcome = MakeRoom(target);
        if (outcome == Success) outcome = co_await DownloadAsync(part, target);
    }
    co_return *outcome;
}

SyncTransferOutcome SyncMediaTransfer::MakeRoom(Target& target) {
    if (!run_.storage_.MakeFolderFor(target.file)) return DiskError;
    qint64 present = QFileInfo(target.temporaryFile).size();
    if (target.size && present > target.size) {  // left by an older version of the file
        if (!run_.DeleteFile(target.temporaryFile)) return DiskError;
        present = 0;
    }
    const quint64 missing = quint64(std::max(target.size - present, qint64(0)));
    const quint64 old = quint64(QFileInfo(target.file).size());
    target.isOldInTheWay = old > 0 && missing > run_.storage_.GetSyncAvailableDiskSpace().space &&
                           missing <= run_.storage_.GetSyncAvailableDiskSpace(old).space;
    if (target.isOldInTheWay && run_.results_.FindOrCreate(found_.serverId).hasLostConnection) return NetworkError;
    if (missing > 0 && !target.isOldInTheWay && !run_.CheckAvailableDiskSpace(missing, SyncOperation::Need::Required))
        return run_.lackOfRoom_ == CancellationReason::DiskQuotaReached ? DiskQuotaReached : DiskFull;
    if (target.size <= LargestOldFile || TakesLargeFiles(target.temporaryFile)) return Success;
    run_.DeleteFile(target.temporaryFile);
    syncOperationLog.Error("File system does not support files over 4GB. Cannot create {0} file",
                           ToFriendlyFileSize(target.size));
    return FileTooLarge;
}

Async::Task<std::optional<SyncTransferOutcome>> SyncMediaTransfer::DownloadAsync(Part part, Target target) {
    const qint64 present = QFileInfo(target.temporaryFile).size();
    if (present && present == target.size) {
        syncOperationLog.Info("Found temp file with correct size at {0}, using that", target.temporaryFile);
        co_return Finish(target);
    }
    syncOperationLog.Info("Transferring file {0} from offset {1}", target.serverPath, present);
    const QString path = part->IsMusic() ? ToFullUrl(target.serverPath, {{"stripTags", "0"}}) : target.serverPath;
    const SyncedPart synced{media_, part->PartIndex(), part->GetTitle()};
    const auto makeRoom = [this, &target] {
        if (std::exchange(target.isOldInTheWay, false)) run_.DeleteFile(target.file);
    };
    std::optional outcome = NetworkError;
    const auto clients = FindClients(found_.serverId);
    for (const auto& client : clients) {
        if (client != clients.front()) {
            syncOperationLog.Warning("Attempting fallback to http after secure transfer failure");
            syncOperationLog.Warning("Attempting fallback to {0}", client->Address());
        }
        try {
            co_await client->IdentifyServerAsync(run_.StopToken());
        } catch (const std::exception&) {
            if (run_.StopToken().stop_requested()) co_return Cancelled;
            syncOperationLog.Failed("identifying the server at {0}", client->Address());
            continue;
        }
        const HttpBinaryTransfer transfer{.address = client->MakeAbsoluteUrl(path),
                                          .file = target.temporaryFile,
                                          .size = target.size,
                                          .allowMetered = Preferences::Current()->SyncUseCellularData(),
                                          .begun = makeRoom,
                                          .progressed = [this, synced](qint64 progress, qint64 size) {
                                              emit run_.partTransferProgress({synced, progress, size});
                                          }};
        const qint64 before = QFileInfo(target.temporaryFile).size();
        outcome = ToSyncTransferOutcome(co_await transfer.RunAsync(run_.StopToken()));
        // Counts how much the file has grown, not what was received: a server without range requests sends it from the
        // beginning.
        const qint64 growth = QFileInfo(target.temporaryFile).size() - before;
        run_.AnnotateDiskSpaceChange(growth);
        arrived_ += growth;
        if (outcome == Success) client->Connection().InformCommunicationSuccessful();
        if (outcome != NetworkError) break;
    }
    syncOperationLog.Debug("Transfer outcome {0} for {1}", outcome ? EnumName(*outcome) : "Paused", target.serverPath);
    co_return outcome == Success ? Finish(target) : outcome;
}

/// Gives the file its final name, which only complete files have. An old version stays until then.
SyncTransferOutcome SyncMediaTransfer::Finish(const Target& target) {
    if (!QFileInfo::exists(target.temporaryFile)) return DiskError;  // the disk was removed
    const qint64 size = QFileInfo(target.temporaryFile).size();
    if (target.size && size != target.size) {
        syncOperationLog.Error("{0} has {1} bytes instead of {2}", target.serverPath, size, target.size);
        run_.DeleteFile(target.temporaryFile);
        return ServerError;
    }
    const qint64 old = QFileInfo(target.file).size();
    syncOperationLog.Debug("Renaming file {0} to {1}", target.temporaryFile, target.file);
    if (const auto failure = Platform::MoveFile(target.temporaryFile, target.file)) {
        syncOperationLog.Warning("renaming file {0} to {1}: {2}", target.temporaryFile, target.file, failure.message());
        return DiskError;
    }
    run_.AnnotateDiskSpaceChange(-old);
    Platform::KeepName(target.file);  // before the server is told that this device has it
    syncOperationLog.Info("Successfully transferred part at {0}", target.serverPath);
    return Success;
}

/// Tells the server that this device has the files. It then deletes its converted copies, and does not offer them
/// again.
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
            GetServerPath(found_.serverId) + QStringLiteral("/files/%1/downloaded").arg(*syncId), run_.StopToken());
        if (response->IsSuccessStatusCode() || response->StatusCode() == 404) {  // known already
            co_await Async::RunAt(Async::Home::Main(),
                                  [id = media_.syncItemId] { SyncListManager::Current()->CountDownload(id); });
            co_return Success;
        }
        syncOperationLog.Error("acknowledging server transfer: {0}", StatusName(response->StatusCode()));
        co_return ServerError;
    } catch (const std::exception&) {
        if (run_.StopToken().stop_requested()) co_return Cancelled;
        syncOperationLog.Failed("acknowledging server transfer");
        co_return NetworkError;
    }
}

Async::Task<> SyncMediaTransfer::ReportAsync(SyncTransferOutcome outcome) {
    syncOperationLog.Verbose("Attempted transfer of {0} / {1} ready media item(s)", ++run_.attemptedCount_,
                             run_.mediaCount_);
    if (!IsLocalError(outcome)) co_return;
    if (media_.ratingKey.isEmpty())
        syncOperationLog.Error("Unable to find unique identifier for media item at {0}", found_.item->Address());
    else co_await LocalDatabase::Current()->AddLocalSyncErrorAsync({media_.syncItemId, media_.ratingKey, outcome});
}

}  // namespace Tavu
