#include "FolderMove.h"

#include <Async/Task.h>

#include <QDir>
#include <QScopeGuard>

#include <filesystem>

#include <fcntl.h>
#include <sys/sendfile.h>
#include <unistd.h>

namespace Tavu {

namespace {

namespace fs = std::filesystem;

fs::path Native(const QString& path) { return QFile::encodeName(path).toStdString(); }

[[noreturn]] void Fail(const fs::path& path) { throw std::system_error(errno, std::generic_category(), path.string()); }

int Open(const fs::path& path, int flags) {
    const int file = ::open(path.c_str(), flags | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) Fail(path);
    return file;
}

/// The name of a copy until it is complete. One file is copied at a time.
constexpr char UnfinishedCopy[] = ".copy";

/// Copies have the modification time of their original, while another version of the file has its own.
bool IsCopied(const fs::directory_entry& from, const fs::path& to) {
    constexpr std::chrono::seconds roundingOfOldFileSystems{2};
    std::error_code missing;
    const fs::directory_entry copy(to, missing);
    return !missing && copy.is_regular_file(missing) && copy.file_size() == from.file_size() &&
           abs(copy.last_write_time() - from.last_write_time()) <= roundingOfOldFileSystems;
}

void CopyFile(const fs::directory_entry& from, const fs::path& to, const std::stop_token& token) {
    constexpr std::size_t piece = 8 << 20;
    const fs::path unfinished = to.parent_path() / UnfinishedCopy;
    {
        const int source = Open(from.path(), O_RDONLY);
        const auto closeSource = qScopeGuard([=] { ::close(source); });
        const int target = Open(unfinished, O_WRONLY | O_CREAT | O_TRUNC);
        const auto closeTarget = qScopeGuard([=] { ::close(target); });
        while (const ssize_t size = ::sendfile(target, source, nullptr, piece)) {
            if (size < 0) Fail(to);
            Async::ThrowIfCanceled(token);
        }
    }
    fs::last_write_time(unfinished, from.last_write_time());
    fs::rename(unfinished, to);
}

/// What only `to` has stays, since it may be wanted: it may come from a disk that was missing for a while.
void Copy(const fs::path& from, const fs::path& to, const std::stop_token& token) {
    fs::create_directories(to);
    for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
        Async::ThrowIfCanceled(token);
        if (entry.is_symlink()) continue;  // sync never creates symbolic links
        const fs::path copy = to / entry.path().filename();
        if (fs::symlink_status(copy).type() != entry.symlink_status().type()) fs::remove_all(copy);
        if (entry.is_directory()) Copy(entry.path(), copy, token);
        else if (entry.is_regular_file() && !IsCopied(entry, copy)) CopyFile(entry, copy, token);
    }
}

void RemoveCopies(const fs::path& from, const fs::path& to) {
    for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
        if (entry.is_symlink()) continue;
        const fs::path copy = to / entry.path().filename();
        if (entry.is_directory()) RemoveCopies(entry.path(), copy);
        else if (IsCopied(entry, copy)) fs::remove(copy);
    }
    fs::remove(to / UnfinishedCopy);
    std::error_code isNotEmpty;
    fs::remove(to, isNotEmpty);
}

/// Waits until everything written to the disk of `folder` is stored. False when that failed.
bool Flush(const fs::path& folder) {
    const int file = Open(folder, O_RDONLY | O_DIRECTORY);
    const auto close = qScopeGuard([=] { ::close(file); });
    return ::syncfs(file) == 0;
}

}  // namespace

bool IsInFolder(const QString& path, const QString& folder) {
    const QString inner = QDir::cleanPath(path) + '/', outer = QDir::cleanPath(folder);
    return outer == "/" || inner.startsWith(outer + '/');
}

void MoveOrCopyFolder(const QString& from, const QString& to, std::stop_token token) {
    const fs::path source = Native(from), target = Native(to);
    fs::create_directories(target.parent_path());
    std::error_code isOnOtherDisk;
    if (!fs::exists(target)) fs::rename(source, target, isOnOtherDisk);
    if (fs::exists(source)) Copy(source, target, token);
    if (fs::exists(target) && !Flush(target)) Fail(target);
}

void RemoveCopies(const QString& from, const QString& to, const QString& last) {
    if (fs::exists(Native(from))) RemoveCopies(Native(from), Native(to));
    if (!fs::exists(Native(to))) RemoveFolder(to, last);
}

void RemoveFolder(const QString& folder, const QString& last) {
    fs::remove_all(Native(folder));
    std::error_code isNotEmpty;
    for (QString around = QFileInfo(folder).path(); around != last && !isNotEmpty; around = QFileInfo(around).path())
        fs::remove(Native(around), isNotEmpty);
}

}  // namespace Tavu
