#pragma once

#include "CameraRoll.h"

#include <set>

/// Which files of the camera folder are at home already, known to all processes of ours. They are known by their place
/// on the disk, so that none is forgotten because it is older than others, came by a detour or while the clock was
/// wrong, and none is sent again because it has another name now. Main thread.
namespace Tavu {

using UploadedFiles = std::set<FileOnDisk>;

/// Empty where nobody can read it: the server knows its photos, too.
Async::Task<UploadedFiles> GetUploadedFilesAsync();
Async::Task<> AddUploadedFileAsync(FileOnDisk file);

/// From now on all of them are new.
Async::Task<> ForgetUploadedFilesAsync();

}  // namespace Tavu
