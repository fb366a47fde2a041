#include "Folders.h"

#include <QDir>
#include <QStandardPaths>

#include <filesystem>

namespace Platform {

namespace {

/// Also returns a folder that cannot be changed: on a read-only disk, its files can still be read.
QString Own(const QString& base) {
    const QString path = base + QStringLiteral("/tavu");
    const std::filesystem::path folder = QFile::encodeName(path).toStdString();
    std::error_code failure;
    const auto present = std::filesystem::status(folder, failure);  // one system call, since this is called often
    if (is_directory(present) && present.permissions() == std::filesystem::perms::owner_all) return path;
    std::filesystem::create_directories(folder, failure);
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all, failure);
    return path;
}

/// Qt has no location for XDG_STATE_HOME.
QString StateHome() {
    const QString home = qEnvironmentVariable("XDG_STATE_HOME");
    return QDir::isAbsolutePath(home) ? home : QDir::homePath() + QStringLiteral("/.local/state");
}

/// A user who wants no folder for this kind of files has the home folder set instead, which must not be taken for one.
QString OfUser(QStandardPaths::StandardLocation location) {
    const QDir folder(QStandardPaths::writableLocation(location));
    return folder == QDir::home() ? QString() : folder.canonicalPath();
}

}  // namespace

QString ConfigFolder() { return Own(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)); }
QString DataFolder() { return Own(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)); }
QString StateFolder() { return Own(StateHome()); }
QString CacheFolder() { return Own(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation)); }
QString RuntimeFolder() { return Own(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)); }

QString PicturesFolder() { return OfUser(QStandardPaths::PicturesLocation); }
QString VideosFolder() { return OfUser(QStandardPaths::MoviesLocation); }
QString CameraFolder() {
    const QString pictures = PicturesFolder();
    return pictures.isEmpty() ? pictures : QDir(pictures + "/Camera").canonicalPath();
}
void MakeCameraFolder() {
    const QDir pictures(QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
    if (pictures != QDir::home()) pictures.mkpath("Camera");
}

}  // namespace Platform
