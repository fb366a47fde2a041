#pragma once

#include <Async/Task.h>

#include <QByteArray>

#include <functional>

namespace Platform {

/// Makes bytes unreadable for all but the processes of this user. The key rests in the Secret Service where there is
/// one that is unlocked, else in a file that only he can read. Any thread.
class DataProtection {
public:
    /// Finds the keys, or makes the first one. Fails while a locked Secret Service has the only one and nobody asks the
    /// user. Main thread.
    static Async::Task<DataProtection> OpenAsync(std::stop_token token);

    /// Asks the user whether he wants to unlock the Secret Service, which has the key, and calls `UnlockAsync` if he
    /// does. Set by the window; when that closes meanwhile, the task is cancelled, and nobody goes on with another key.
    static inline std::function<Async::Task<>()> offerToUnlock;
    /// Has the desktop ask for the password. Takes as long as the user does, but for `token`.
    static Async::Task<> UnlockAsync(std::stop_token token);

    QByteArray Protect(const QByteArray& bytes) const;
    /// Fails when they were protected with another key, or changed since.
    QByteArray Unprotect(const QByteArray& bytes) const;

private:
    /// The first one protects. Others keep readable what was protected while there was no Secret Service.
    QByteArrayList keys_;
};

}  // namespace Platform
