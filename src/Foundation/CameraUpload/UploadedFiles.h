#pragma once

#include "CameraRoll.h"

#include <map>

/// Which files of the camera folder are at home already, known to all processes of ours. They are known by their place
/// on the disk, so that none is forgotten because it is older than others, came by a detour or while the clock was
/// wrong, and none is sent again because it has another name now. Main thread.
///
/// What nobody can remember must not be sent: these functions fail with a `Platform::SqliteException` when the disk is
/// full, or another program keeps the database for itself. The first one needs no room on the disk once there are some.
namespace Tavu {

/// With what arrived of each, as far as that is known.
using UploadedFiles = std::map<FileOnDisk, std::vector<FileContent>>;

Async::Task<UploadedFiles> GetUploadedFilesAsync();

/// Also after an edit. But where a path is all that a disk knows a file by, one with the time of an uploaded one and
/// another size is another photo, which has its name now.
bool IsUploaded(const UploadedFiles& uploaded, const FileOnDisk& file, const FileContent& content);

struct CameraAlbum {
    QString section;  ///< and its server
    QString folder;   ///< there; may be empty
};
/// Where the file goes, below the album. The server takes two photos of one path and second for one, so they belong
/// there for good to the first file that took them, also when it has another name now, or when only the server still
/// has it. A file that changes after all of it has arrived gets another path: it may be another picture. So does one
/// that changes before, when the server seems to keep what it has of the old one. Any thread with an event loop.
Async::Task<QString> FindPathAsync(StorageFileWithPath file, CameraAlbum album);
/// The server is about to get it at its `relativePath`, and has `sizeThere` already, which is negative when it does not
/// say. Where the upload goes on: at 0, unless that is known to be of the same content. Any thread with an event loop.
Async::Task<qint64> TakePathAsync(StorageFileWithPath file, CameraAlbum album, qint64 sizeThere);
/// The server has all of it at its `relativePath`. Any thread with an event loop.
Async::Task<> AddUploadedFileAsync(StorageFileWithPath file, CameraAlbum album);

/// From now on all of them are new.
Async::Task<> ForgetUploadedFilesAsync();

}  // namespace Tavu
