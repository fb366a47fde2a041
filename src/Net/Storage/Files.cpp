#include "Files.h"

#include <QFileInfo>

#include <climits>
#include <filesystem>

namespace TavuNet {

namespace {

std::filesystem::path Native(const QString& path) { return QFile::encodeName(path).toStdString(); }

}  // namespace

std::optional<QString> PathInFolder(const QString& folder, const QString& relativePath) {
    const QStringList names = relativePath.split('/', Qt::SkipEmptyParts);
    if (folder.isEmpty() || names.isEmpty() || relativePath.startsWith('/')) return std::nullopt;
    QString path = folder;
    for (const QString& name : names) {
        if (name == QLatin1String(".") || name == QLatin1String("..") || name.contains(QChar::Null))
            return std::nullopt;
        if (QFile::encodeName(name).size() > NAME_MAX) return std::nullopt;
        path += '/' + name;
        if (QFileInfo(path).isSymLink()) return std::nullopt;
    }
    if (QFile::encodeName(path).size() >= PATH_MAX) return std::nullopt;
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
