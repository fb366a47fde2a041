#include "WholeFile.h"

#include <QFileInfo>
#include <QSaveFile>

#include <filesystem>
#include <stdexcept>

#include <fcntl.h>
#include <unistd.h>

namespace Platform {

namespace {

/// QSaveFile reports no error when the disk has room for only a part of what is written at once.
class CompleteFile : public QSaveFile {
public:
    using QSaveFile::QSaveFile;

protected:
    qint64 writeData(const char* data, qint64 size) override {
        qint64 written = 0;
        while (written < size) {
            const qint64 part = QSaveFile::writeData(data + written, size - written);
            if (part <= 0) return -1;
            written += part;
        }
        return written;
    }
};

}  // namespace

void KeepName(const QString& path) {
    const int folder = ::open(QFile::encodeName(QFileInfo(path).path()), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    ::fsync(folder);
    ::close(folder);
}

void WriteWholeFile(const QString& path, const std::function<void(QIODevice& file)>& write, Readers readers) {
    const auto fail = [&](const QString& reason) { throw std::runtime_error((path + ": " + reason).toStdString()); };
    CompleteFile file(path);
    if (!file.open(QIODevice::WriteOnly)) fail(file.errorString());
    if (readers == Readers::User && !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner))
        fail(file.errorString());
    write(file);
    if (file.error() != QFileDevice::NoError) fail(file.errorString());  // later steps lose the error of a full disk
    // `commit` overlooks a failure of these two, and on a full disk would replace the file by an empty one.
    if (!file.flush()) fail(file.errorString());
    if (::fsync(file.handle()) != 0) fail(qt_error_string());
    if (!file.commit()) fail(file.errorString());
    KeepName(path);
}

void WriteWholeFile(const QString& path, const QByteArray& content, Readers readers) {
    WriteWholeFile(path, [&](QIODevice& file) { file.write(content); }, readers);
}

QString ReplaceFile(const QString& path, const QByteArray& content, QFile& beside) {
    const bool isWritten =
        beside.open(QIODevice::WriteOnly) && beside.write(content) == content.size() && beside.flush();
    beside.close();
    if (!isWritten) return beside.errorString();
    const auto failure = MoveFile(beside.fileName(), path);
    return failure ? QString::fromStdString(failure.message()) : QString();
}

std::error_code MoveFile(const QString& from, const QString& to) {
    std::error_code failure;
    std::filesystem::rename(QFile::encodeName(from).toStdString(), QFile::encodeName(to).toStdString(), failure);
    return failure;
}

}  // namespace Platform
