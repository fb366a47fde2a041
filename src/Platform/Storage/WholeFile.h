#pragma once

#include <QString>

#include <functional>
#include <system_error>

class QFile;
class QIODevice;

namespace Platform {

/// `Everybody` stands for all users who have access to the folder.
enum class Readers { User, Everybody };

/// Replaces the content of `path`. When this returns, the content is safely on the disk; when it fails, with a
/// std::runtime_error or what `write` throws, the file is unchanged. Other processes always read the old or the new
/// content, never a part. `write` need not check whether its device has accepted everything.
///
/// Waits for the disk, so it is for the thread pool.
void WriteWholeFile(const QString& path, const std::function<void(QIODevice& file)>& write,
                    Readers readers = Readers::User);

/// The same for a content that is in memory already.
void WriteWholeFile(const QString& path, const QByteArray& content, Readers readers = Readers::User);

/// Does the same without waiting for the disk, for copies of what can be loaded again: after a power failure, the file
/// may be damaged. `beside` is a new file in the same folder, which takes the place of `path`. Returns why that failed;
/// null when it worked.
QString ReplaceFile(const QString& path, const QByteArray& content, QFile& beside);

/// Renames a file. One that has the new name already is replaced.
std::error_code MoveFile(const QString& from, const QString& to);

/// To be called after a file was renamed: until this returns, a power failure could bring its old name back.
void KeepName(const QString& path);

}  // namespace Platform
