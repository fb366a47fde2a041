#pragma once

#include <Async/Task.h>

#include <QString>

#include <optional>

namespace Tavu {

/// The user's name and password, with which the next start can sign in. They are stored in the desktop's Secret Service
/// and nowhere else: without one the user has to type them again. Failures are logged. Main thread only.
struct Credentials {
    QString userName;
    QString password;

    /// These calls run one after the other, in the order in which they were made.
    static Async::Task<> AddAsync(QString userName, QString password);
    static Async::Task<std::optional<Credentials>> GetAsync();
    static Async::Task<> RemoveAsync();
};

}  // namespace Tavu
