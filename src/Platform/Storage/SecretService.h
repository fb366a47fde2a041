#pragma once

#include <Async/Task.h>

#include <QByteArray>
#include <QString>

/// The secrets that the desktop keeps for this user, encrypted with the password of the session. Only `UnlockAsync`
/// makes the desktop ask for that password: the other functions treat a locked service as missing, and fail with a
/// `std::runtime_error` then.
namespace Platform::SecretService {

/// Null when there is no secret with this name.
Async::Task<QByteArray> ReadAsync(QString name, std::stop_token token);
Async::Task<> WriteAsync(QString name, QByteArray secret, std::stop_token token);
/// Fails also when there is no secret with this name.
Async::Task<> RemoveAsync(QString name, std::stop_token token);

/// Whether the service has a secret with this name, but is locked.
Async::Task<bool> IsLockedAsync(QString name, std::stop_token token);
/// Makes the desktop ask the user for the password that unlocks the secret with this name. Ends when the user has
/// answered, whatever the answer.
Async::Task<> UnlockAsync(QString name, std::stop_token token);

}  // namespace Platform::SecretService
