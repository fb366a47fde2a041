#pragma once

#include "CameraRoll.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

enum class CameraUploadResult {
    Invalid = 0,
    Success = 1,
    GeneralFailure = 2,        ///< the server, or the way there: nothing else goes through, either
    FileMissingOrCorrupt = 3,  ///< this file is empty, cannot be read, or is still being written
};

/// Sends a photo or video, or what the server does not have of it yet. A plain value: set what differs and run it on a
/// service thread, since it reads the disk itself.
struct CameraFileUpload {
    TavuNet::TavuClient::Pointer client;
    QString sectionId;
    QString locationId;
    QString folder;  ///< in the section; may be empty
    StorageFileWithPath file;
    /// Hears, from 0 to 100, how much of the file is on the server.
    std::function<void(double percent)> progressed = {};

    /// Fails with a `TavuHttpException` when the server refuses the file, with a `Platform::SqliteException` when it
    /// cannot be remembered, and by cancellation. Everything else is in the log.
    Async::Task<CameraUploadResult> RunAsync(std::stop_token token) const;
};

}  // namespace Tavu
