#include "MediaFolder.h"

#include <Net/Tracing/Log.h>

#include <QFile>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>

#include <dirent.h>
#include <sys/stat.h>

namespace Tavu {

namespace {

constexpr TavuNet::Log folderLog{"LocalLibraryRequestHelper"};

/// Folders of this name hold copies that a photo editor made for itself.
bool IsBannedDirectoryName(const QByteArray& name) { return name.compare("Lightroom", Qt::CaseInsensitive) == 0; }

/// IMG_2 comes before IMG_10.
bool IsBefore(const QByteArray& one, const QByteArray& other) {
    return ::strverscmp(one.constData(), other.constData()) < 0;
}

/// When a file was last added, removed or renamed. 0 when that was just now, since the next change could have the same
/// time.
qint64 LastChange(const QByteArray& path) {
    using namespace std::chrono;
    constexpr auto resolution = 2s;  // of the coarsest file systems
    struct stat status;
    if (::stat(path.constData(), &status) != 0) return 0;
    const auto change = seconds(status.st_mtim.tv_sec) + nanoseconds(status.st_mtim.tv_nsec);
    return system_clock::now().time_since_epoch() - change > resolution ? change.count() : 0;
}

}  // namespace

MediaFolder::Entries MediaFolder::Read(const QByteArray& path, IsWanted isWanted) {
    folderLog.Verbose("Looking for files in {0}", path);
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(::opendir(path.constData()), ::closedir);
    if (!folder) {
        const int failure = errno;
        folderLog.Error("opening folder {0}: {1}", path, std::strerror(failure));
        return {.isComplete = failure == ENOENT};
    }
    Entries entries;
    const auto next = [&folder] {
        errno = 0;  // only this tells a failure from the end of the folder
        return ::readdir(folder.get());
    };
    while (const dirent* entry = next()) {
        const std::string_view name = entry->d_name;
        if (name.starts_with('.')) continue;  // hidden
        auto kind = entry->d_type;
        if (kind == DT_UNKNOWN) {  // some file systems do not say
            struct stat status;
            const bool isKnown = ::lstat((path + '/' + entry->d_name).constData(), &status) == 0;
            kind = !isKnown ? DT_UNKNOWN : S_ISDIR(status.st_mode) ? DT_DIR : S_ISREG(status.st_mode) ? DT_REG : DT_LNK;
        }
        // Links are not followed: they may lead out of the library, or in a circle.
        if (kind == DT_REG && isWanted(name)) entries.files.emplace_back(entry->d_name);
        if (kind != DT_DIR) continue;
        if (IsBannedDirectoryName(entry->d_name)) folderLog.Debug("Skipping {0} directory", entry->d_name);
        else entries.folders.push_back(path + '/' + entry->d_name);
    }
    entries.isComplete = errno == 0;
    std::ranges::sort(entries.files, IsBefore);
    std::ranges::sort(entries.folders, IsBefore);
    return entries;
}

bool MediaFolder::HasFiles(const QByteArray& path, IsWanted isWanted) {
    const Entries entries = Read(path, isWanted);
    return !entries.files.empty() ||
           std::ranges::any_of(entries.folders, [=](const auto& folder) { return HasFiles(folder, isWanted); });
}

MediaFolder::Pointer MediaFolder::Scan(const QByteArray& path, IsWanted isWanted, const Pointer& before) {
    MediaFolder now;
    now.path_ = path;
    // Taken before the scan, so that the next scan notices changes made during this one.
    now.changed_ = LastChange(path);
    const bool isSame = before && now.changed_ != 0 && before->changed_ == now.changed_;
    if (isSame) {
        for (const Pointer& folder : before->folders_) now.folders_.push_back(Scan(folder->path_, isWanted, folder));
        if (now.folders_ == before->folders_) return before;
        now.files_ = before->files_;
    } else {
        Entries entries = Read(path, isWanted);
        if (!entries.isComplete) {
            now.changed_ = 0;  // the folder may become readable without a new modification time
            now.unreadable_ = path;
        }
        now.files_ = std::move(entries.files);
        for (const QByteArray& folder : entries.folders) {
            Pointer known;
            if (before) {
                const auto found = std::ranges::lower_bound(before->folders_, folder, IsBefore, &MediaFolder::path_);
                if (found != before->folders_.end() && (*found)->path_ == folder) known = *found;
            }
            now.folders_.push_back(Scan(folder, isWanted, known));
        }
    }
    now.count_ = int(now.files_.size());
    for (const Pointer& folder : now.folders_) {
        now.count_ += folder->count_;
        if (now.unreadable_.isEmpty()) now.unreadable_ = folder->unreadable_;
    }
    return std::make_shared<const MediaFolder>(std::move(now));
}

QStringList MediaFolder::Files(int start, int count) const {
    QByteArrayList paths;
    Collect(start, count, paths);
    QStringList files;
    for (const QByteArray& path : paths) files << QFile::decodeName(path);
    return files;
}

QByteArrayList MediaFolder::Paths() const {
    QByteArrayList paths;
    int start = 0, count = count_;
    Collect(start, count, paths);
    return paths;
}

void MediaFolder::Collect(int& start, int& count, QByteArrayList& files) const {
    if (start >= count_) {
        start -= count_;
        return;
    }
    for (std::size_t i = std::size_t(std::min<qsizetype>(start, qsizetype(files_.size())));
         i < files_.size() && count > 0; ++i, --count)
        files << path_ + '/' + files_[i];
    start = std::max(0, start - int(files_.size()));
    for (const Pointer& folder : folders_)
        if (count > 0) folder->Collect(start, count, files);
}

QDateTime GetCreationDate(const QFileInfo& file) {
    return file.birthTime().isValid() ? file.birthTime() : file.lastModified();
}

}  // namespace Tavu
