#pragma once

#include <QString>

#include <chrono>

namespace Platform {

/// Keeps out whoever else takes the lock on the same file, in this process or another. Ends with this object, and
/// however the process ends. The file is private to the user, says nothing and stays.
class FileLock {
public:
    /// Waits for the holder, at most so long.
    FileLock(const QString& file, std::chrono::milliseconds patience);
    FileLock(FileLock&& other) noexcept;
    FileLock& operator=(FileLock&&) = delete;
    ~FileLock();

    /// Somebody else still has it. False also where there can be no lock, as on a disk that nobody may write to.
    bool IsTaken() const { return isTaken_; }

private:
    int file_;
    bool isTaken_ = false;
};

}  // namespace Platform
