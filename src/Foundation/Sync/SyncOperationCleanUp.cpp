#include "SyncListManager.h"
#include "SyncOperation.h"

#include <Async/Thread.h>
#include <Net/Tracing/Log.h>

#include <QDir>
#include <QFile>

namespace Tavu {

using namespace TavuNet;

Async::Task<> SyncOperation::CleanUpOldFilesAsync() {
    SetState(SyncOperationState::CleaningBeforeMediaSync);
    syncOperationLog.Debug("Cleaning up files");
    if (const auto folder = storage_.GetSyncFolder()) {
        // Other devices, too, may have their media in a folder that the user chose.
        const bool isOursAlone = storage_.IsSyncStorageOnDefaultLocation();
        CleanUpFolder(isOursAlone ? *folder
                                  : storage_.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(GetDevicePath())));
        if (!results_.HasMetadataFailures()) {
            storage_.SetUsedSyncStorageSpace(quint64(actualUsedDiskSpace_));
            availableDiskSpace_ = storage_.GetSyncAvailableDiskSpace();
        }
    }
    hasCleanedUp_ = true;
    syncOperationLog.Debug("Finished cleaning up files");
    co_return;
}

bool SyncOperation::CleanUpFolder(const QString& path) {
    CheckIfCancelled();
    const QDir folder(path);
    bool isEmpty = true;
    for (const QFileInfo& entry :
         folder.entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDir::Unsorted)) {
        const bool isFolder = entry.isDir() && !entry.isSymLink();
        const bool isGone = isFolder ? CleanUpFolder(entry.filePath()) && folder.rmdir(entry.fileName())
                                     : CleanUpFile(entry.filePath());
        if (isFolder && isGone) syncOperationLog.Debug("Deleting empty directory {0}", entry.filePath());
        isEmpty = isEmpty && isGone;
    }
    return isEmpty;
}

bool SyncOperation::CleanUpFile(const QString& path) {
    if (!MayBeWanted(storage_.AbsoluteLocalPathToLocalPath(path)) && DeleteFile(path)) return true;
    actualUsedDiskSpace_ += QFileInfo(path).size();
    return false;
}

bool SyncOperation::MayBeWanted(const QString& localPath) const {
    // An empty sync list may be a mistake of the account service. The settings can delete all synced content.
    if (localPath.isEmpty() || validLocalPaths_.contains(localPath) || syncItems_.isEmpty()) return true;
    const auto original = ExtractOriginalPath(LocalPathToServerPath(localPath));
    if (!original) return false;
    // `validLocalPaths_` may lack wanted files of a server whose tree was not walked completely.
    const QString& server = original->serverId;
    const auto belongsToServer = [&](const TavuSyncItem& item) { return item.serverId == server; };
    return results_.ContainsServer(server) ? results_.IsIncomplete(server)
                                           : std::ranges::any_of(syncItems_, belongsToServer);
}

bool SyncOperation::DeleteFile(const QString& path) {
    syncOperationLog.Debug("Deleting file {0}", path);
    QFile file(path);
    const qint64 size = file.size();
    if (file.remove()) {
        AnnotateDiskSpaceChange(-size);
        return true;
    }
    syncOperationLog.Warning("unable to delete file {0}: {1}", path, file.errorString());
    return false;
}

}  // namespace Tavu
