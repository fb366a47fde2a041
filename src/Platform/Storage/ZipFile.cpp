#include "ZipFile.h"

#include <QDateTime>
#include <QFile>

#include <stdexcept>

#include <minizip/zip.h>

namespace Platform {

namespace {

void Check(int result, const char* step) {
    if (result != ZIP_OK) throw std::runtime_error(std::string("Writing an archive: ") + step);
}

zip_fileinfo CreatedNow() {
    const QDateTime now = QDateTime::currentDateTime();
    zip_fileinfo information{};
    information.tmz_date = {.tm_sec = uInt(now.time().second()),
                            .tm_min = uInt(now.time().minute()),
                            .tm_hour = uInt(now.time().hour()),
                            .tm_mday = uInt(now.date().day()),
                            .tm_mon = uInt(now.date().month() - 1),
                            .tm_year = uInt(now.date().year())};
    return information;
}

}  // namespace

void ZipFile::Closer::operator()(void* file) const { zipClose(file, nullptr); }

ZipFile::ZipFile(const QString& path) : file_(zipOpen64(QFile::encodeName(path).constData(), APPEND_STATUS_CREATE)) {
    if (!file_) throw std::runtime_error("Cannot create " + path.toStdString());
}

void ZipFile::Add(const QString& name, const QByteArray& content) {
    constexpr uLong namesAreUtf8 = 1 << 11;
    const zip_fileinfo information = CreatedNow();
    Check(zipOpenNewFileInZip4_64(file_.get(), name.toUtf8().constData(), &information, nullptr, 0, nullptr, 0, nullptr,
                                  Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
                                  nullptr, 0, 0, namesAreUtf8, 0),
          "a new entry");
    Check(zipWriteInFileInZip(file_.get(), content.constData(), unsigned(content.size())), "an entry");
    Check(zipCloseFileInZip(file_.get()), "the end of an entry");
}

void ZipFile::Close() { Check(zipClose(file_.release(), nullptr), "its end"); }

}  // namespace Platform
