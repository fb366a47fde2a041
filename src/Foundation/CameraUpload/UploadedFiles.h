#pragma once

#include "CameraRoll.h"

#include <map>

/// Records which files of the camera folder were uploaded, for all processes of ours. Files are identified by their
/// inode, so that none is left out because it is older than others, was copied here late or was taken while the clock
/// was wrong, and none is sent again because it was renamed. Main thread.
///
/// A file whose upload cannot be recorded must not be sent: these functions fail with a `Platform::SqliteException`
/// when the disk is full, or another program has locked the database. `GetUploadedFilesAsync` needs no space on the
/// disk once the tables exist.
namespace Tavu {

/// A content of a file that has arrived.
struct UploadedFile {
    std::chrono::milliseconds created{};
    FileContent content;
};
/// By `FileOnDisk::number`.
using UploadedFiles = std::multimap<qint64, UploadedFile>;

Async::Task<UploadedFiles> GetUploadedFilesAsync();

/// Whether a server has got the file with its present content: another photo may have been copied over an uploaded one.
/// The fingerprint tells. The times of the file only save reading it; where they differ, this function reads the file
/// and sets the fingerprint, for `RenewUploadedFilesAsync`. Any thread that may wait for the disk.
bool IsUploaded(const UploadedFiles& uploaded, const QByteArray& diskPath, const FileOnDisk& file,
                FileContent& content);
/// Records the present times of uploaded files, so that these files need not be read again.
Async::Task<> RenewUploadedFilesAsync(std::vector<std::pair<FileOnDisk, FileContent>> files);

struct CameraAlbum {
    QString section;  ///< the server's identifier and the section's
    QString folder;   ///< within the section; may be empty
};
/// Returns the path below the album to which the file is uploaded. The server takes two photos with the same path and
/// second for one, so a path belongs for good to the first file that was sent there, even when that file was renamed
/// since, or only the server still has it. A file that changes after it has arrived completely gets another path, since
/// it may show another picture. So does one that changes before, when the server seems to keep the part that it has of
/// the old content. Any thread with an event loop.
Async::Task<QString> FindPathAsync(StorageFileWithPath file, CameraAlbum album);
/// Records that the file is about to be sent to its `relativePath`. `sizeThere` is how much the server says it has
/// already; negative when it does not say. Returns the offset at which the upload continues: 0, unless the part on the
/// server is known to have the same content. Any thread with an event loop.
Async::Task<qint64> TakePathAsync(StorageFileWithPath file, CameraAlbum album, qint64 sizeThere);
/// Records that the server has the whole file at its `relativePath`. Any thread with an event loop.
Async::Task<> AddUploadedFileAsync(StorageFileWithPath file, CameraAlbum album);

/// Forgets all uploads, so that every file counts as new. An upload that runs meanwhile, in any process, ends.
Async::Task<> ForgetUploadedFilesAsync();

}  // namespace Tavu
