#include "FileLock.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QThread>

#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace Platform {

FileLock::FileLock(const QString& file, std::chrono::milliseconds patience)
    : file_(::open(QFile::encodeName(file), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    const auto isRefused = [this] { return ::flock(file_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
    const QDeadlineTimer deadline(patience);
    while ((isTaken_ = file_ >= 0 && isRefused()) && !deadline.hasExpired()) QThread::msleep(5);
}

FileLock::FileLock(FileLock&& other) noexcept : file_(std::exchange(other.file_, -1)), isTaken_(other.isTaken_) {}

FileLock::~FileLock() {
    if (file_ >= 0) ::close(file_);
}

}  // namespace Platform
