#include "PictureFiles.h"

#include <Platform/Storage/WholeFile.h>

#include <QCryptographicHash>
#include <QDateTime>
#include <QDirIterator>
#include <QTemporaryFile>

#include <atomic>

namespace Tavu {

namespace {

bool IsOld(const QDateTime& written) {
    return written < QDateTime::currentDateTime().addDuration(-PictureFiles::MaximumAge);
}

}  // namespace

PictureFiles::PictureFiles(const QString& folder) : folder_(folder) { QDir().mkpath(folder); }

QByteArray PictureFiles::Read(const QByteArray& what) const {
    QFile file(FileName(what));
    if (!file.open(QIODevice::ReadOnly)) return {};
    return IsOld(file.fileTime(QFileDevice::FileModificationTime)) ? QByteArray() : file.readAll();
}

void PictureFiles::Write(const QByteArray& what, const QByteArray& picture) const {
    static std::atomic<int> written = 0;
    if (++written % WritesBetweenRemovals == 0) RemoveOld();  // a program may run for weeks

    QTemporaryFile file(folder_ + "/new-XXXXXX");
    // On a full disk the picture is just not cached.
    if (Platform::ReplaceFile(FileName(what), picture, file).isNull()) file.setAutoRemove(false);
}

void PictureFiles::RemoveOld() const {
    for (QDirIterator files(folder_, QDir::Files); files.hasNext();) {
        files.next();
        if (IsOld(files.fileInfo().lastModified())) QFile::remove(files.filePath());
    }
}

void PictureFiles::RemoveAll() const {
    for (QDirIterator files(folder_, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        QFile::remove(files.next());
}

QString PictureFiles::FileName(const QByteArray& what) const {
    const QByteArray hash = QCryptographicHash::hash(what, QCryptographicHash::Sha256);
    return folder_ + '/' + QString::fromLatin1(hash.toHex());
}

}  // namespace Tavu
