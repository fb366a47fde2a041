#include "Files.h"

#include <Net/Tools/Text.h>

#include <QFileInfo>

#include <climits>
#include <filesystem>

#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace TavuNet {

namespace {

std::filesystem::path Native(const QString& path) { return QFile::encodeName(path).toStdString(); }

/// Whether the path exists and contains no symbolic links, checked with a single system call. Also false when the
/// kernel does not support the call, or when there is a link above the folder in question.
bool ExistsWithoutLinks(const QByteArray& path) {
    const open_how how{.flags = O_PATH | O_CLOEXEC, .resolve = RESOLVE_NO_SYMLINKS};
    const auto file = int(::syscall(SYS_openat2, AT_FDCWD, path.constData(), &how, sizeof(how)));
    if (file >= 0) ::close(file);
    return file >= 0;
}

/// Whether any part of `path` behind its first `length` bytes is a symbolic link.
bool ContainsLink(QByteArray path, qsizetype length) {
    if (ExistsWithoutLinks(path)) return false;
    for (qsizetype end = length; end >= 0;) {
        end = path.indexOf('/', end + 1);
        if (end >= 0) path[end] = '\0';
        struct stat status{};
        if (::lstat(path.constData(), &status) != 0) return false;  // so nothing below exists either
        if (S_ISLNK(status.st_mode)) return true;
        if (end >= 0) path[end] = '/';
    }
    return false;
}

}  // namespace

std::optional<QString> PathInFolder(const QString& folder, const QString& relativePath) {
    const QStringList names = relativePath.split('/', Qt::SkipEmptyParts);
    if (folder.isEmpty() || names.isEmpty() || relativePath.startsWith('/')) return std::nullopt;
    for (const QString& name : names) {
        if (name == QLatin1String(".") || name == QLatin1String("..") || name.contains(QChar::Null))
            return std::nullopt;
        if (IsLongerInUtf8(name, NAME_MAX)) return std::nullopt;
    }
    const QString path = folder + '/' + names.join('/');
    const QByteArray native = QFile::encodeName(path);
    if (native.size() >= PATH_MAX || ContainsLink(native, QFile::encodeName(folder).size())) return std::nullopt;
    return path;
}

std::optional<QString> TryGetFile(const QString& folder, const QString& relativePath) {
    const auto path = PathInFolder(folder, relativePath);
    return path && QFileInfo(*path).isFile() ? path : std::nullopt;
}

std::optional<QString> TryGetFolder(const QString& folder, const QString& relativePath) {
    const auto path = PathInFolder(folder, relativePath);
    return path && QFileInfo(*path).isDir() ? path : std::nullopt;
}

bool TryDelete(const QString& path) {
    std::error_code failure;
    const auto deleted = std::filesystem::remove_all(Native(path), failure);
    return deleted > 0 && !failure;
}

}  // namespace TavuNet
