#pragma once

#include "CameraRoll.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

enum class CameraUploadResult {
    Invalid = 0,
    Success = 1,
    GeneralFailure = 2,        ///< the server is not available, so no other file would get through either
    FileMissingOrCorrupt = 3,  ///< this file is empty, cannot be read, or is still being written
};

/// Uploads a photo or video, or the part of it that the server does not have yet. A plain value: set what differs and
/// run it on a service thread, since it reads the disk itself.
struct CameraFileUpload {
    TavuNet::TavuClient::Pointer client;
    QString sectionId;
    QString locationId;
    QString folder;  ///< in the section; may be empty
    StorageFileWithPath file;
    /// Called with the percentage of the file that is on the server.
    std::function<void(double percent)> progressed = {};

    /// Fails with a `TavuHttpException` when the server refuses the file, with a `TavuException` around the reason when
    /// it has a problem or cannot be reached, with a `Platform::SqliteException` when the upload cannot be recorded,
    /// and by cancellation.
    Async::Task<CameraUploadResult> RunAsync(std::stop_token token) const;
};

}  // namespace Tavu
