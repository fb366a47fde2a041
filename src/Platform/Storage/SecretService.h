#pragma once

#include <Async/Task.h>

#include <QByteArray>
#include <QString>

/// What the desktop keeps for this user, encrypted with the password of his session. Only `UnlockAsync` makes it ask
/// him for that: for the others a locked service is none. They fail with a `std::runtime_error` then.
namespace Platform::SecretService {

/// Null when nothing has this name.
Async::Task<QByteArray> ReadAsync(QString name, std::stop_token token);
Async::Task<> WriteAsync(QString name, QByteArray secret, std::stop_token token);
/// Fails also when nothing has this name.
Async::Task<> RemoveAsync(QString name, std::stop_token token);

/// Whether the service has something of this name, but is locked.
Async::Task<bool> IsLockedAsync(QString name, std::stop_token token);
/// Has the desktop ask the user for the password with which he unlocks what has this name. Ends when he has answered,
/// whatever he wants.
Async::Task<> UnlockAsync(QString name, std::stop_token token);

}  // namespace Platform::SecretService
