#pragma once

#include <Async/Task.h>

#include <QByteArray>
#include <QString>

/// What the desktop keeps for this user, encrypted with the password of his session. Nothing here makes it ask him for
/// anything: where it would, there is no service. All of these fail with a `std::runtime_error` then.
namespace Platform::SecretService {

/// Null when nothing has this name.
Async::Task<QByteArray> ReadAsync(QString name, std::stop_token token);
Async::Task<> WriteAsync(QString name, QByteArray secret, std::stop_token token);
/// Fails also when nothing has this name.
Async::Task<> RemoveAsync(QString name, std::stop_token token);

}  // namespace Platform::SecretService
