#pragma once

#include <QString>

#include <functional>

class QIODevice;

namespace Platform {

/// Everybody means whoever may look into the folder.
enum class Readers { User, Everybody };

/// Gives `path` a new content. When this returns, the content is safely on the disk; when it fails, with a
/// std::runtime_error or what `write` throws, the file is as before. Whoever reads meanwhile gets the old or the new
/// one, never a part. `write` need not look whether its device takes everything.
///
/// It waits for the disk, so it is for the thread pool.
void WriteWholeFile(const QString& path, const std::function<void(QIODevice& file)>& write,
                    Readers readers = Readers::User);

/// The same for a content that is there already.
void WriteWholeFile(const QString& path, const QByteArray& content, Readers readers = Readers::User);

/// For a file that has just been renamed: until this returns, a power failure could bring its old name back.
void KeepName(const QString& path);

}  // namespace Platform
