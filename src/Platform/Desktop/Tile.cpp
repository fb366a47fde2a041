#include "Tile.h"

#include <Platform/Storage/FileLock.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QCryptographicHash>
#include <QDir>
#include <QXmlStreamReader>

#include <filesystem>
#include <stdexcept>

namespace Platform {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

const QString documentName = QStringLiteral("tile.xml");
const QString unfinished = QStringLiteral(".new");  // hidden, so that it is not listed as a notification

/// Its modification time is also the time when the tile was last cleared.
QString LockFile() { return CacheFolder() + QStringLiteral("/Tile.lock"); }
FileLock Lock() { return FileLock(LockFile(), std::chrono::seconds(5)); }
QDateTime LastClear() { return QFileInfo(LockFile()).lastModified(); }

/// One folder for each notification, the newest first.
QFileInfoList Notifications() {
    return QDir(TileFolder()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Time);
}

fs::path Native(const QFileInfo& file) { return QFile::encodeName(file.filePath()).toStdString(); }

TileNotification Read(const QString& folder) {
    QFile file(folder + '/' + documentName);
    if (!file.open(QIODevice::ReadOnly)) return {};
    // All bindings of a document show the same, so the first text is enough.
    QXmlStreamReader document(&file);
    while (!document.atEnd())
        if (document.readNextStartElement() && document.name() == QLatin1StringView("text"))
            return {document.readElementText(), folder + '/' + TileUpdater::PictureName};
    return {};
}

}  // namespace

QString TileFolder() { return CacheFolder() + QStringLiteral("/Tile"); }

TileUpdater::TileUpdater() {
    const auto lock = Lock();
    lastClear_ = LastClear();
    if (!QDir().mkpath(TileFolder()) || !QFileInfo(TileFolder()).isWritable())
        throw std::runtime_error(TileFolder().toStdString() + " cannot be written");
}

void TileUpdater::Update(const QByteArray& document, const QByteArray& picture) const {
    const auto lock = Lock();
    if (LastClear() != lastClear_) return;
    const QString name = QCryptographicHash::hash(document + picture, QCryptographicHash::Sha1).toHex();
    QDir tile(TileFolder()), fresh(tile.filePath(unfinished));
    fresh.removeRecursively();
    tile.mkpath(unfinished);
    WriteWholeFile(fresh.filePath(PictureName), picture);
    WriteWholeFile(fresh.filePath(documentName), document);
    QDir(tile.filePath(name)).removeRecursively();
    const QFileInfoList before = Notifications();
    if (!tile.rename(unfinished, name)) throw std::runtime_error(tile.filePath(name).toStdString() + " cannot be made");
    // Their order is that of their times, and the kernel's clock for files stands still for some milliseconds.
    auto time = fs::file_time_type::clock::now();
    if (!before.isEmpty()) time = std::max(time, fs::last_write_time(Native(before.front())) + 1ms);
    fs::last_write_time(Native(QFileInfo(tile.filePath(name))), time);
    for (const QFileInfo& old : Notifications().mid(QueueLength)) QDir(old.filePath()).removeRecursively();
}

void TileUpdater::Clear() {
    const auto lock = Lock();
    QFile file(LockFile());
    if (file.open(QIODevice::ReadWrite)) file.setFileTime(QDateTime::currentDateTime(), QFile::FileModificationTime);
    QDir(TileFolder()).removeRecursively();
}

std::vector<TileNotification> ReadTile() {
    std::vector<TileNotification> notifications;
    for (const QFileInfo& folder : Notifications())
        if (auto notification = Read(folder.filePath()); !notification.picture.isEmpty())
            notifications.push_back(std::move(notification));
    return notifications;
}

}  // namespace Platform
