#include "CameraRoll.h"

#include "UploadedFiles.h"

#include <Async/Cancellation.h>
#include <Foundation/LocalServer/MediaFolder.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/Sqlite.h>

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QtEndian>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <tuple>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log rollLog{"CameraUploadManager"};

MetadataType TypeOf(const QMimeType& type) {
    return type.name().startsWith("image/")   ? MetadataType::Photo
           : type.name().startsWith("video/") ? MetadataType::Clip
                                              : MetadataType::Unknown;
}

/// Whether a file may be a photo or video by its name. Without an extension the content decides later.
bool MayBeWanted(std::string_view name) {
    if (name.find('.') == std::string_view::npos) return true;
    const QString text = QString::fromUtf8(name.data(), qsizetype(name.size()));
    return TypeOf(QMimeDatabase().mimeTypeForFile(text, QMimeDatabase::MatchExtension)) != MetadataType::Unknown;
}

/// Whether files keep their inode numbers when the disk is mounted again. The file systems below assign new ones.
bool HasLastingNumbers(const QByteArray& file) {
    struct statfs disk{};
    ::statfs(file.constData(), &disk);
    return disk.f_type != MSDOS_SUPER_MAGIC && disk.f_type != EXFAT_SUPER_MAGIC && disk.f_type != FUSE_SUPER_MAGIC;
}

}  // namespace

FileContent::FileContent(const QFile& file) : FileContent(file.handle(), "", AT_EMPTY_PATH) {}
FileContent::FileContent(const QByteArray& diskPath) : FileContent(AT_FDCWD, diskPath.constData(), 0) {}

FileContent::FileContent(int folder, const char* path, int flags) {
    struct stat status{};
    ::fstatat(folder, path, &status, flags);
    const auto sinceEpoch = [](const timespec& time) {
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    };
    size = status.st_size;
    lastChange = sinceEpoch(status.st_mtim);
    touched = sinceEpoch(status.st_ctim);
}

std::optional<FileOnDisk> FindOnDisk(const QByteArray& diskPath) {
    struct statx status{};
    if (::statx(AT_FDCWD, diskPath.constData(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) {
        rollLog.Error("opening {0}: {1}", diskPath, std::strerror(errno));
        return {};
    }
    if (status.stx_size == 0) {
        rollLog.Error("File stream size of {0} is zero, which may indicate that the file is corrupt", diskPath);
        return {};
    }
    const auto& created = status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime;
    const bool isPath = !HasLastingNumbers(diskPath);
    const qint64 number =
        isPath ? qFromBigEndian<qint64>(QCryptographicHash::hash(diskPath, QCryptographicHash::Sha1).data())
               : qint64(status.stx_ino);
    return FileOnDisk{number, std::chrono::milliseconds(created.tv_sec * 1000 + created.tv_nsec / 1'000'000), isPath};
}

QString FindFingerprint(QFile& file) {
    constexpr qint64 partSize = 64 * 1024;
    const qint64 end = std::max<qint64>(file.size() - partSize, 0);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (const qint64 begin : {qint64(0), end / 2, end})
        if (file.seek(begin)) hash.addData(file.read(partSize));
    return QString::fromLatin1(hash.result().toHex());
}

namespace {

/// Most names that are not UTF-8 are Latin-1. Each folder of a path is decoded on its own, since different devices may
/// have created them.
QString ToText(const QByteArray& diskPath) {
    QStringList names;
    for (const QByteArray& name : diskPath.split('/'))
        names << (name.isValidUtf8() ? QFile::decodeName(name) : QString::fromLatin1(name));
    return names.join('/');
}

/// Some servers take "\" for a separator of folders.
QString ToServerPath(QString path) {
    path.replace('\\', '_');
    return QFileInfo(path).suffix().isEmpty() ? path + ".jpg" : path;
}

MediaFolder::Pointer ScanCameraFolder(const MediaFolder::Pointer& before) {
    const QString folder = Platform::CameraFolder();
    return folder.isEmpty() ? nullptr : MediaFolder::Scan(QFile::encodeName(folder), MayBeWanted, before);
}

using Contents = std::vector<std::pair<FileOnDisk, FileContent>>;

/// `renewed` receives uploaded files whose record is out of date.
std::vector<StorageFileWithPath> FindNewFiles(const MediaFolder& folder, const UploadedFiles& uploaded,
                                              Contents& renewed) {
    std::vector<StorageFileWithPath> files;
    const qsizetype folderSize = QFile::encodeName(Platform::CameraFolder() + '/').size();
    for (const QByteArray& diskPath : folder.Paths()) {
        const auto onDisk = FindOnDisk(diskPath);
        if (!onDisk) continue;
        FileContent content(diskPath);
        if (IsUploaded(uploaded, diskPath, *onDisk, content)) {
            if (!content.fingerprint.isEmpty()) renewed.emplace_back(*onDisk, content);
            continue;
        }
        const QString path = ToText(diskPath);
        QFile file;
        file.open(::open(diskPath.constData(), O_RDONLY | O_CLOEXEC), QIODevice::ReadOnly, QFile::AutoCloseHandle);
        const MetadataType type = TypeOf(QMimeDatabase().mimeTypeForFileNameAndData(path, &file));
        if (type == MetadataType::Unknown) continue;
        files.push_back({diskPath, path, ToServerPath(ToText(diskPath.mid(folderSize))), type, *onDisk, content});
    }
    // Among photos of the same second, those whose names differ on the server come last, so that the others keep their
    // names.
    std::ranges::sort(files, {}, [](const auto& file) {
        const bool isRenamed = !file.diskPath.endsWith('/' + file.relativePath.toUtf8());
        return std::tuple(file.CreatedSecond(), isRenamed, file.onDisk.created, file.diskPath);
    });
    return files;
}

}  // namespace

Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(MediaFolder::Pointer folder, std::stop_token token) {
    if (!folder) co_return {};
    const UploadedFiles uploaded = co_await GetUploadedFilesAsync();
    Contents renewed;
    auto files = co_await Async::RunInBackground([&] { return FindNewFiles(*folder, uploaded, renewed); });
    try {
        if (!renewed.empty()) co_await RenewUploadedFilesAsync(std::move(renewed));
    } catch (const Platform::SqliteException&) {  // on a full disk the files are read again next time
    }
    Async::ThrowIfCanceled(token);
    const qint64 first = Preferences::Current()->CameraUploadFirst();
    if (!files.empty()) std::ranges::rotate(files, files.begin() + first % qint64(files.size()));
    co_return std::move(files);
}

Async::Task<MediaFolder::Pointer> ScanCameraFolderAsync(MediaFolder::Pointer before) {
    return Async::RunInBackground([before] { return ScanCameraFolder(before); });
}

}  // namespace Tavu
