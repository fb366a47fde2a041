#pragma once

#include <Async/Task.h>
#include <Net/Model/ItemTypes.h>

#include <QString>

#include <chrono>
#include <vector>

namespace Tavu {

/// A photo or video in the camera folder.
struct StorageFileWithPath {
    QString path;
    QString relativePath;  ///< of its folder, below the camera folder: "2017/May"; empty for one that lies there itself
    TavuNet::MetadataType fileType = TavuNet::MetadataType::Unknown;  ///< `Photo` or `Clip`
    std::chrono::milliseconds created{};                              ///< on this disk, since 1970

    /// As "_CameraUploadLastDate" counts.
    qint64 CreatedSecond() const { return std::chrono::floor<std::chrono::seconds>(created).count(); }
};

/// `Photo`, `Clip`, or `Unknown` for what is neither. Any thread.
TavuNet::MetadataType GetFileType(const QString& path);

/// What came into the camera folder after the second `minDate`, the oldest first. The present second may still bring
/// more, so this may wait for its end.
Async::Task<std::vector<StorageFileWithPath>> LoadImagesAsync(qint64 minDate, std::stop_token token);

}  // namespace Tavu
