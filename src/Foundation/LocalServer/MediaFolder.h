#pragma once

#include <QByteArrayList>
#include <QFileInfo>
#include <QStringList>

#include <memory>
#include <string_view>
#include <vector>

namespace Tavu {

/// The photos or the videos in a folder and below it, as they were when somebody looked. Nobody changes it, so a later
/// look shares all that is still the same, and costs one question to the disk for each folder, however many files are
/// in it. Reads the disk: for the thread pool.
class MediaFolder {
public:
    using Pointer = std::shared_ptr<const MediaFolder>;
    /// By the name of a file.
    using IsWanted = bool (*)(std::string_view name);

    /// `before` comes from the last look, or is null; the same comes back when nothing has changed since.
    static Pointer Look(const QByteArray& path, IsWanted isWanted, const Pointer& before);
    /// Whether there is one at all, for who need not know more.
    static bool HasFiles(const QByteArray& path, IsWanted isWanted);

    int Count() const { return count_; }
    /// In the order of their names, those of a folder before those below it: up to `count` from the one numbered
    /// `start` on.
    QStringList Files(int start, int count) const;
    /// All of them, by the paths that the disk knows: not every name is text.
    QByteArrayList Paths() const;
    /// One whose files are missing here since the disk does not show them; empty when there is none.
    const QByteArray& UnreadableFolder() const { return unreadable_; }

private:
    /// What stands in a folder itself.
    struct Entries {
        std::vector<QByteArray> files;
        std::vector<QByteArray> folders;  ///< with their paths
        bool isComplete = false;          ///< otherwise the disk did not tell all
    };
    static Entries Read(const QByteArray& path, IsWanted isWanted);

    void Collect(int& start, int& count, QByteArrayList& files) const;

    QByteArray path_;
    qint64 changed_ = 0;  ///< in nanoseconds; 0 when that does not say what is in it
    QByteArray unreadable_;
    std::vector<QByteArray> files_;
    std::vector<Pointer> folders_;
    int count_ = 0;
};

/// When a file came to this disk, as far as that is known.
QDateTime GetCreationDate(const QFileInfo& file);

}  // namespace Tavu
