#pragma once

#include <QString>

#include <stop_token>

/// Moves and deletes folders that may hold hundreds of gigabytes. No file is lost when the process is killed. For the
/// thread pool. Failures are `std::system_error`s, a cancellation is `Async::OperationCanceled`.
namespace Tavu {

/// Whether `path` is `folder` or lies in it, whether they exist or not.
bool IsInFolder(const QString& path, const QString& folder);

/// Brings the content of `from` to `to`. On the same disk the folder is renamed; otherwise it is copied, and `from`
/// stays, as does what only `to` has. Files that an earlier attempt copied are not copied again. On return everything
/// is flushed to the disk.
void MoveOrCopyFolder(const QString& from, const QString& to, std::stop_token token);

/// Deletes the files in `to` that were copied from `from`, also by an attempt that was interrupted. When the folder is
/// empty then, deletes it and its parent folders as long as they are empty, but not `last`.
void RemoveCopies(const QString& from, const QString& to, const QString& last);

/// Deletes a folder, then its parent folders as long as they are empty, but not `last`.
void RemoveFolder(const QString& folder, const QString& last);

}  // namespace Tavu
