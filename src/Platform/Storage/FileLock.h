#pragma once

#include <QString>

#include <chrono>

namespace Platform {

/// An exclusive lock on a file, among all threads and processes that lock the same one. It ends with this object, and
/// however the process ends. The file is empty and private to the user, and is not deleted.
class FileLock {
public:
    /// Waits for the present holder, at most for `patience`.
    FileLock(const QString& file, std::chrono::milliseconds patience);
    FileLock(FileLock&& other) noexcept;
    FileLock& operator=(FileLock&&) = delete;
    ~FileLock();

    /// Another holder still has the lock. False also where no lock is possible, as on a read-only disk.
    bool IsTaken() const { return isTaken_; }

private:
    int file_;
    bool isTaken_ = false;
};

}  // namespace Platform
