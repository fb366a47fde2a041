#pragma once

#include <Async/Task.h>

#include <QString>

#include <optional>

namespace Tavu {

/// What the user signed in with, so that the next start can do it for him. It rests in the desktop's Secret Service and
/// nowhere else: without one nothing is kept, and he types it again. What goes wrong is logged. Main thread only.
struct Credentials {
    QString userName;
    QString password;

    /// These happen in the order in which they are called.
    static Async::Task<> AddAsync(QString userName, QString password);
    static Async::Task<std::optional<Credentials>> GetAsync();
    static Async::Task<> RemoveAsync();
};

}  // namespace Tavu
