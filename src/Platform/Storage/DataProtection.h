#pragma once

#include <Async/Task.h>

#include <QByteArray>

namespace Platform {

/// Makes bytes unreadable for all but the processes of this user. The key rests in the Secret Service where that
/// answers without asking the user for anything, else in a file that only he can read. Any thread.
class DataProtection {
public:
    /// Finds the keys, or makes the first one. On a thread with an event loop.
    static Async::Task<DataProtection> OpenAsync(std::stop_token token);

    QByteArray Protect(const QByteArray& bytes) const;
    /// Fails when they were protected with another key, or changed since.
    QByteArray Unprotect(const QByteArray& bytes) const;

private:
    /// The first one protects. Others keep readable what was protected while there was no Secret Service.
    QByteArrayList keys_;
};

}  // namespace Platform
