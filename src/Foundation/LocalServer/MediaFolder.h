#pragma once

#include <QByteArrayList>
#include <QFileInfo>
#include <QStringList>

#include <memory>
#include <string_view>
#include <vector>

namespace Tavu {

/// The photos or the videos in a folder and its subfolders, as of a scan. Immutable: a later scan shares the subfolders
/// that have not changed, and asks the disk only once for each folder, however many files are in it. Reads the disk, so
/// it belongs on the thread pool.
class MediaFolder {
public:
    using Pointer = std::shared_ptr<const MediaFolder>;
    /// Decides by the name of a file whether it belongs to the list.
    using IsWanted = bool (*)(std::string_view name);

    /// `before` is the result of the last scan, or null. It is returned again when nothing has changed since.
    static Pointer Scan(const QByteArray& path, IsWanted isWanted, const Pointer& before);
    /// Whether there is any such file. Faster than a scan.
    static bool HasFiles(const QByteArray& path, IsWanted isWanted);

    int Count() const { return count_; }
    /// Up to `count` files from the index `start` on. They are ordered by name, those of a folder before those of its
    /// subfolders.
    QStringList Files(int start, int count) const;
    /// All files, with their paths as the disk has them: not every name is valid text.
    QByteArrayList Paths() const;
    /// A folder that could not be read, so that its files are missing here; empty when there is none.
    const QByteArray& UnreadableFolder() const { return unreadable_; }

private:
    /// The entries of a single folder.
    struct Entries {
        std::vector<QByteArray> files;
        std::vector<QByteArray> folders;  ///< full paths
        bool isComplete = false;          ///< false when the disk could not be read to the end
    };
    static Entries Read(const QByteArray& path, IsWanted isWanted);

    void Collect(int& start, int& count, QByteArrayList& files) const;

    QByteArray path_;
    qint64 changed_ = 0;  ///< modification time in nanoseconds; 0 when it does not prove that the content is the same
    QByteArray unreadable_;
    std::vector<QByteArray> files_;
    std::vector<Pointer> folders_;
    int count_ = 0;
};

/// When a file was created on this disk, as far as that is known.
QDateTime GetCreationDate(const QFileInfo& file);

}  // namespace Tavu
