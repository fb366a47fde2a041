#pragma once

#include <QString>

#include <stop_token>

/// Folders that may hold hundreds of gigabytes, and must not lose one byte when the process is killed. For the thread
/// pool. Failures are `std::system_error`s, an end by the token is `Async::OperationCanceled`.
namespace Tavu {

/// Whether `path` is `folder` or lies in it, whether they exist or not.
bool IsInFolder(const QString& path, const QString& folder);

/// Gives `to` what `from` has. On one disk the folder just moves; else it is copied, and stays. What an earlier attempt
/// has brought is used. When this returns, all of it is safely on the disk.
void BringFolder(const QString& from, const QString& to, std::stop_token token);

/// Deletes a folder, and then those around it that are empty, but not `last`.
void RemoveFolder(const QString& folder, const QString& last);

}  // namespace Tavu
