#pragma once

#include <Async/Task.h>
#include <Net/Model/ItemTypes.h>

#include <QString>

#include <chrono>
#include <optional>
#include <tuple>
#include <vector>

class QFile;

namespace Tavu {

class MediaFolder;

/// By what a disk knows a file, whatever it is called.
struct FileOnDisk {
    qint64 number = 0;
    std::chrono::milliseconds created{};  ///< on this disk, since 1970
    /// `number` stands for the path, since the disk numbers its files anew each time, as those of Windows do. So
    /// another photo of the same moment may get it later.
    bool isPath = false;

    auto operator<=>(const FileOnDisk& other) const {
        return std::tie(number, created) <=> std::tie(other.number, other.created);
    }
    bool operator==(const FileOnDisk& other) const { return (*this <=> other) == 0; }
};

/// Equal for a file with the same content as before. Another name or other rights make it look new, too.
struct FileContent {
    FileContent() = default;
    explicit FileContent(const QFile& file);  ///< which is open: `QFile` itself remembers what it once saw
    bool operator==(const FileContent&) const = default;

    qint64 size = 0;
    std::chrono::nanoseconds lastChange{};  ///< since 1970; editors may leave a photo the time that it had
    std::chrono::nanoseconds touched{};     ///< likewise, but nobody can set it
};

/// A photo or video in the camera folder.
struct StorageFileWithPath {
    QByteArray diskPath;   ///< opens it
    QString path;          ///< for people; older devices gave names that are no UTF-8
    QString relativePath;  ///< below the album on the server: "2017/May/sun.jpg"
    TavuNet::MetadataType fileType = TavuNet::MetadataType::Unknown;  ///< `Photo` or `Clip`
    FileOnDisk onDisk;
    FileContent content;

    /// As "_CameraUploadLastDate" counts.
    qint64 CreatedSecond() const { return std::chrono::floor<std::chrono::seconds>(onDisk.created).count(); }
};

/// None for a file without content, and for one that is gone. Any thread.
std::optional<FileOnDisk> FindOnDisk(const QByteArray& diskPath);

/// What is in the camera folder, which may be null, and was not uploaded: the oldest first. Fails with a
/// `Platform::SqliteException` when nobody can tell what was. Main thread.
Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(std::shared_ptr<const MediaFolder> folder,
                                                              std::stop_token token);

/// What is in the camera folder, to be compared with what was there `before`: the same comes back when nothing came and
/// nothing went. Null without a camera folder. Main thread.
Async::Task<std::shared_ptr<const MediaFolder>> LookAtCameraFolderAsync(
    std::shared_ptr<const MediaFolder> before = nullptr);

}  // namespace Tavu
