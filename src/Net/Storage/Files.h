#pragma once

#include <QString>

#include <optional>

/// Access to files and folders whose names come from servers, controllers and users. These functions may wait for the
/// disk, so call them on pool and service threads; from the main thread, use the pool:
///
///     co_await Async::RunInBackground([path] { return TryDelete(path); });
///
/// For sizes, dates and lists of files there are QFileInfo and QDir.
namespace TavuNet {

/// The path of `relativePath` in `folder`, whether or not it exists. None when it leads out of there (absolute, "..",
/// symbolic links), is the folder itself, or is too long for the system: 255 bytes a name, 4096 a path.
std::optional<QString> PathInFolder(const QString& folder, const QString& relativePath);

/// The path of an existing file or folder; none when it is missing, or when a file is a folder and vice versa.
std::optional<QString> TryGetFile(const QString& folder, const QString& relativePath);
std::optional<QString> TryGetFolder(const QString& folder, const QString& relativePath);

/// Deletes a file, or a folder with all that is in it, for good. False when it was missing or some of it is left.
bool TryDelete(const QString& path);

}  // namespace TavuNet
