#pragma once

#include <Async/Task.h>
#include <Net/Model/ItemTypes.h>

#include <QString>

#include <chrono>
#include <optional>
#include <vector>

class QFile;

namespace Tavu {

class MediaFolder;

/// Identifies a file on its disk, whatever it is called.
struct FileOnDisk {
    qint64 number = 0;
    std::chrono::milliseconds created{};  ///< when the file was created on this disk, since 1970
    /// `number` is a hash of the path, since the disk numbers its files anew each time it is mounted, as FAT and exFAT
    /// do.
    bool isPath = false;

    bool operator==(const FileOnDisk&) const = default;
};

/// File data that stays equal as long as the content does. Renaming a file or changing its permissions makes it differ,
/// too.
struct FileContent {
    FileContent() = default;
    explicit FileContent(const QFile& file);  ///< `file` must be open; `QFile` itself returns cached data
    explicit FileContent(const QByteArray& diskPath);
    bool operator==(const FileContent&) const = default;

    qint64 size = 0;
    /// Modification time since 1970; an editor may give a changed photo its old one.
    std::chrono::nanoseconds lastChange{};
    std::chrono::nanoseconds touched{};  ///< inode change time since 1970, which no program can set
    QString fingerprint;                 ///< see `FindFingerprint`; empty until somebody sets it

private:
    FileContent(int folder, const char* path, int flags);
};

/// A photo or video in the camera folder.
struct StorageFileWithPath {
    QByteArray diskPath;   ///< opens the file
    QString path;          ///< for people to read; older devices gave names that are not UTF-8
    QString relativePath;  ///< path below the album on the server: "2017/May/sun.jpg"
    TavuNet::MetadataType fileType = TavuNet::MetadataType::Unknown;  ///< `Photo` or `Clip`
    FileOnDisk onDisk;
    FileContent content;

    /// In the unit of the preference "_CameraUploadLastDate".
    qint64 CreatedSecond() const { return std::chrono::floor<std::chrono::seconds>(onDisk.created).count(); }
};

/// None for an empty or missing file. Any thread.
std::optional<FileOnDisk> FindOnDisk(const QByteArray& diskPath);

/// A hash of some parts of an open file, which tells photos of the same size apart. It stays the same when the file
/// only gets other times, as when it is copied back from a backup. Any thread.
QString FindFingerprint(QFile& file);

/// The photos and videos of the camera folder that were not uploaded yet, the oldest first. After an upload that gave
/// up at refused files, those behind them come first. `folder` may be null. Fails with a `Platform::SqliteException`
/// when the record of uploads cannot be read. Main thread.
Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(std::shared_ptr<const MediaFolder> folder,
                                                              std::stop_token token);

/// Scans the camera folder. Returns the object `before` itself when no file was added or removed since that scan. Null
/// without a camera folder. Main thread.
Async::Task<std::shared_ptr<const MediaFolder>> ScanCameraFolderAsync(
    std::shared_ptr<const MediaFolder> before = nullptr);

}  // namespace Tavu
