#pragma once

#include <Async/Task.h>

#include <QByteArray>

#include <functional>

namespace Platform {

/// Encrypts bytes for the processes of this user. The key is in the Secret Service if there is one that is unlocked,
/// else in a file that only the user can read. Any thread.
class DataProtection {
public:
    /// Finds the keys, or makes the first one. Fails while a locked Secret Service has the only one and the user is not
    /// asked to unlock it. Main thread.
    static Async::Task<DataProtection> OpenAsync(std::stop_token token);

    /// Asks the user whether to unlock the Secret Service, which has the key, and calls `UnlockAsync` for a yes. Set by
    /// the window; when that closes meanwhile, the task is canceled, and no other key is used.
    static inline std::function<Async::Task<>()> offerToUnlock;
    /// Makes the desktop ask for the password. Takes as long as the user does, unless `token` stops.
    static Async::Task<> UnlockAsync(std::stop_token token);

    QByteArray Protect(const QByteArray& bytes) const;
    /// Fails when the bytes were protected with another key, or changed since.
    QByteArray Unprotect(const QByteArray& bytes) const;

private:
    /// The first key encrypts. The others decrypt what was encrypted while there was no Secret Service.
    QByteArrayList keys_;
};

}  // namespace Platform
