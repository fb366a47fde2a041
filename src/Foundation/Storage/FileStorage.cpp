#include "FileStorage.h"

#include <Net/Storage/Files.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QDir>

namespace Tavu {

namespace {

QString PathOf(const QString& filename) {
    const auto path = TavuNet::PathInFolder(Platform::DataFolder(), filename);
    if (!path) throw TavuNet::TavuException("There is no place for it in the data folder");
    return *path;
}

/// Called while an exception is handled: logs it, and throws a `FileStorageException` in its place.
[[noreturn]] void Fail(const char* work, const QString& filename, std::string_view type) {
    TavuNet::Log("FileStorage").Failed("{0} {1} to {2}", work, filename, type);
    throw FileStorageException(QString::fromStdString(TavuNet::GetMessage(std::current_exception())));
}

}  // namespace

bool Detail::IsSavedFile(const QString& filename) {
    return TavuNet::TryGetFile(Platform::DataFolder(), filename).has_value();
}

void Detail::ReadSavedFile(const QString& filename, std::string_view type,
                           const std::function<void(QIODevice&)>& read) {
    try {
        QFile file(PathOf(filename));
        if (!file.open(QIODevice::ReadOnly)) throw TavuNet::TavuException(file.errorString());
        read(file);
    } catch (...) {
        Fail("deserializing", filename, type);
    }
}

void Detail::WriteSavedFile(const QString& filename, std::string_view type,
                            const std::function<void(QIODevice&)>& write, OldVersion old) {
    try {
        const QString path = PathOf(filename);
        QDir().mkpath(QFileInfo(path).path());
        try {
            Platform::WriteWholeFile(path, write);
        } catch (const std::exception&) {
            if (old == OldVersion::Stays || !QFile::remove(path)) throw;
            Platform::WriteWholeFile(path, write);  // without the old file there may be enough room
        }
    } catch (...) {
        Fail("serializing", filename, type);
    }
}

void Detail::RemoveSavedFile(const QString& filename, std::string_view type) {
    try {
        QFile file(PathOf(filename));
        if (!file.remove() && file.exists()) throw TavuNet::TavuException(file.errorString());
    } catch (...) {
        Fail("removing", filename, type);
    }
}

}  // namespace Tavu
