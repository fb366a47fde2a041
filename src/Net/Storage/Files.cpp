#include "Files.h"

#include <Net/TavuException.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

#include <QFileInfo>

#include <climits>
#include <filesystem>

namespace TavuNet {

namespace {

std::filesystem::path Native(const QString& path) { return QFile::encodeName(path).toStdString(); }

/// False when the folder is there already.
bool Create(const QString& path) {
    std::error_code failure;
    const bool isNew = std::filesystem::create_directories(Native(path), failure);
    if (failure) throw TavuException(path + ": " + QString::fromStdString(failure.message()));
    return isNew;
}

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

std::optional<QString> GetOrCreateFolder(const QString& folder, const QString& relativePath) {
    const auto path = PathInFolder(folder, relativePath);
    if (!path || QFileInfo(*path).isFile()) return std::nullopt;
    Create(*path);
    return path;
}

std::optional<QString> TryGetOrCreateFolder(const QString& folder, const QString& relativePath) {
    try {
        return GetOrCreateFolder(folder, relativePath);
    } catch (const TavuException&) {
        return std::nullopt;
    }
}

std::optional<QString> TryCreateFolder(const QString& folder, const QString& desiredName,
                                       CreationCollisionOption option) {
    try {
        auto path = PathInFolder(folder, desiredName);
        if (option == CreationCollisionOption::GenerateUniqueName)
            for (int number = 2; path && QFileInfo::exists(*path); ++number)
                path = PathInFolder(folder, desiredName + " (" + QString::number(number) + ')');
        if (!path) throw TavuException(QStringLiteral("The name leads out of the folder or is too long"));
        if (option == CreationCollisionOption::ReplaceExisting) TryDelete(*path);
        if (!Create(*path) && option != CreationCollisionOption::OpenIfExists)
            throw TavuException(QStringLiteral("There is one already"));
        return path;
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - {1} creating new folder '{2}' in '{3}': {4}", "StorageFolder",
                         GetInnerExceptionChainText(std::current_exception()), desiredName,
                         QFileInfo(folder).fileName(), failure.what());
        return std::nullopt;
    }
}

bool TryDelete(const QString& path) {
    std::error_code failure;
    const auto deleted = std::filesystem::remove_all(Native(path), failure);
    return deleted > 0 && !failure;
}

}  // namespace TavuNet
