#include "SyncStorage.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/QueryString.h>
#include <Net/Storage/Files.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/Folders.h>

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QStorageInfo>

#include <climits>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log storageLog{"SyncStorage"};

/// Where a folder is now when its disk is mounted under another name. The desktop adds a number to the name while
/// another disk, or a mount point that was left behind, has it: "STICK1".
std::optional<QString> FindRenamed(const QString& path, const std::function<bool(const QString&)>& isWanted) {
    static const QRegularExpression number("\\d+$");
    const auto withoutNumber = [](QString name) { return name.remove(number); };
    QString rest;
    for (QFileInfo folder(path); !folder.fileName().isEmpty(); folder = QFileInfo(folder.path())) {
        const QString name = withoutNumber(folder.fileName());
        for (const QString& other : folder.dir().entryList(QDir::Dirs | QDir::NoSymLinks | QDir::NoDotAndDotDot)) {
            const QString found = folder.path() + '/' + other + rest;
            if (found != path && withoutNumber(other) == name && isWanted(found)) return found;
        }
        rest.prepend('/' + folder.fileName());
    }
    return std::nullopt;
}

}  // namespace

SyncStorage::SyncStorage(Preferences& preferences) : preferences_(preferences), dataFolder_(Platform::DataFolder()) {
    preferences.SyncFolderStorageToken.Follow(this, [this] { emit storageLocationChanged(); });
}

// Paths.

bool SyncStorage::IsSyncStorageOnDefaultLocation() const { return preferences_.SyncFolderStorageToken().isEmpty(); }

QString SyncStorage::RootFolder() const {
    const QString chosen = preferences_.SyncFolderStorageToken();
    return chosen.isEmpty() ? dataFolder_ : chosen;
}

QString SyncStorage::BaseFolder() const { return BaseFolderIn(RootFolder()); }

void SyncStorage::MakeBaseFolderIn(const QString& root) {
    const QString base = BaseFolderIn(root);
    if (!QFileInfo::exists(base) && QDir().mkdir(base))
        QFile::setPermissions(base, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

QString SyncStorage::DeviceFolderIn(const QString& root) {
    return BaseFolderIn(root) + '/' + ServerPathToLocalPath(GetDevicePath());
}

QString SyncStorage::LocalPathToAbsoluteLocalPath(const QString& localPath) const {
    const QString base = BaseFolder();
    if (const auto path = PathInFolder(base, localPath)) return *path;
    if (QFile::encodeName(base + '/' + localPath).size() >= PATH_MAX) throw SyncMaxPathException(localPath);
    throw TavuException("The path leads out of the storage: " + localPath);
}

QString SyncStorage::AbsoluteLocalPathToLocalPath(const QString& path) const {
    const QString folder = BaseFolder() + '/';
    return path.startsWith(folder + SyncRoot + '/') ? path.mid(folder.size()) : QString();
}

// Files and folders.

bool SyncStorage::IsThere(const QString& root, std::optional<quint64> used) {
    if (root == Platform::DataFolder()) return QFileInfo(root).isDir();
    return QFileInfo::exists(used.value_or(0) > 0 ? DeviceFolderIn(root) : BaseFolderIn(root));
}

std::optional<QString> SyncStorage::GetSyncFolder() const {
    // The preferences hold the storage folder, the limit and this device's identifier. A run without them could delete
    // all synced content.
    if (!preferences_.AreRead()) return std::nullopt;
    const QString root = RootFolder(), base = BaseFolderIn(root), folder = base + '/' + SyncRoot;
    if (!IsDiskThere()) {  // the disk may be mounted again later
        storageLog.Warning("Unable to retrieve sync storage base folder");
        return std::nullopt;
    }
    MakeBaseFolderIn(root);
    QDir().mkdir(folder);
    if (QFileInfo(folder).isDir() && QFileInfo(folder).isWritable()) return folder;
    storageLog.Error("Unable to write to the sync storage folder at {0}", base);
    return std::nullopt;
}

bool SyncStorage::IsStillThere() const {
    const QFileInfo folder(BaseFolder() + '/' + SyncRoot);
    return folder.isDir() && folder.isWritable();
}

bool SyncStorage::MakeFolderFor(const QString& path) const {
    return QFileInfo(BaseFolder() + '/' + SyncRoot).isDir() && QDir().mkpath(QFileInfo(path).path());
}

void SyncStorage::LookForDisk() { LogExceptionIfFaulted(LookForDiskAsync(looking_.Begin())); }

Async::Task<> SyncStorage::LookForDiskAsync(std::stop_token token) {
    const bool isMissing = co_await Async::RunInBackground([this] { return !IsDiskThere(); }, Async::DiskPool());
    // During a move, and after one that could not empty the old folder, there may be two copies of the content.
    if (isMissing && !IsChanging() && preferences_.SyncFolderMovedFrom().isEmpty() && !InterruptedMove()) {
        const QString root = RootFolder();
        const auto hasContent = [](const QString& folder) { return QFileInfo::exists(DeviceFolderIn(folder)); };
        const auto found =
            co_await Async::RunInBackground([=] { return FindRenamed(root, hasContent); }, Async::DiskPool());
        Async::ThrowIfCanceled(token);
        if (found && root == RootFolder()) {
            storageLog.Info("The disk with the synced content is mounted at {0} now", *found);
            co_return preferences_.SyncFolderStorageToken.Set(*found);  // and then looks again
        }
    }
    if (std::exchange(isDiskMissing_, isMissing) != isMissing) emit diskChanged();
}

QStringList SyncStorage::GetServers() const {
    const QDir device(DeviceFolderIn(RootFolder()));
    QStringList servers = device.entryList(QDir::Dirs | QDir::NoSymLinks | QDir::NoDotAndDotDot);
    for (QString& server : servers) server = UnescapeDataString(server);
    return servers;
}

std::optional<QString> SyncStorage::TryGetFolder(const QString& serverPath) const {
    return TryFind(serverPath, &TavuNet::TryGetFolder);
}

std::optional<QString> SyncStorage::TryGetFile(const QString& serverPath) const {
    return TryFind(serverPath, &TavuNet::TryGetFile);
}

std::optional<QString> SyncStorage::TryFind(const QString& serverPath, Find find) const {
    try {
        return find(BaseFolder(), ServerPathToLocalPath(serverPath));
    } catch (const TavuException&) {
        storageLog.Error("{0}", GetTypesAndMessage());
        return std::nullopt;
    }
}

// Disk space.

quint64 SyncStorage::GetBufferedFreeDiskSpace(const QString& folder, quint64 freed) {
    constexpr qint64 minimumFreeDiskSpace = 100 << 20;
    const QStorageInfo disk(folder);
    if (!disk.isValid() || disk.bytesAvailable() < 0) return Unavailable;
    return quint64(std::max(qint64(0), disk.bytesAvailable() + qint64(freed) - minimumFreeDiskSpace));
}

quint64 SyncStorage::GetBufferedFreeDiskSpace(quint64 freed) const {
    return IsDiskThere() ? GetBufferedFreeDiskSpace(RootFolder(), freed) : Unavailable;
}

AvailableDiskSpace SyncStorage::GetSyncAvailableDiskSpace(quint64 freed) const {
    const quint64 present = UsedSyncStorageSpace().value_or(0), used = present - std::min(present, freed);
    const quint64 limit = preferences_.SyncStorageLimit();
    if (used >= limit) return {.space = 0, .isUserLimited = true};
    const quint64 free = GetBufferedFreeDiskSpace(freed), allowed = limit - used;
    return {.space = std::min(allowed, free), .isUserLimited = allowed < free};
}

std::optional<quint64> SyncStorage::UsedSyncStorageSpace() const {
    const qint64 bytes = preferences_.SyncCachedUsedDiskSpace();
    return bytes < 0 ? std::nullopt : std::optional(quint64(bytes));
}

void SyncStorage::SetUsedSyncStorageSpace(std::optional<quint64> bytes) {
    if (bytes) preferences_.SyncCachedUsedDiskSpace.Set(qint64(*bytes));
    else preferences_.SyncCachedUsedDiskSpace.Reset();
}

void SyncStorage::AddUsedSyncStorageSpace(qint64 bytes) {
    const auto together = preferences_.Together();  // no other thread adds between reading and writing
    if (const auto used = UsedSyncStorageSpace())
        SetUsedSyncStorageSpace(quint64(std::max(qint64(0), qint64(*used) + bytes)));
}

}  // namespace Tavu
