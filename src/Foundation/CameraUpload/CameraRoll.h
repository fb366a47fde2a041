#pragma once

#include <Async/Task.h>
#include <Net/Model/ItemTypes.h>

#include <QString>

#include <chrono>
#include <optional>
#include <vector>

namespace Tavu {

/// By what a disk knows a file, whatever it is called.
struct FileOnDisk {
    qint64 number = 0;  ///< stands for the path on file systems that number their files anew each time
    std::chrono::milliseconds created{};  ///< on this disk, since 1970

    auto operator<=>(const FileOnDisk&) const = default;
};

/// A photo or video in the camera folder.
struct StorageFileWithPath {
    QString path;
    QString relativePath;  ///< of its folder, below the camera folder: "2017/May"; empty for one that lies there itself
    TavuNet::MetadataType fileType = TavuNet::MetadataType::Unknown;  ///< `Photo` or `Clip`
    FileOnDisk onDisk;

    /// As "_CameraUploadLastDate" counts.
    qint64 CreatedSecond() const { return std::chrono::floor<std::chrono::seconds>(onDisk.created).count(); }
};

/// `Photo`, `Clip`, or `Unknown` for what is neither. Any thread.
TavuNet::MetadataType GetFileType(const QString& path);

/// None for a file without content, and for one that cannot be read. Any thread.
std::optional<FileOnDisk> FindOnDisk(const QString& path);

/// What is in the camera folder and was not uploaded, the oldest first. Main thread.
Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(std::stop_token token);

}  // namespace Tavu
