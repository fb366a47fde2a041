#pragma once

#include <QByteArray>

namespace Platform {

/// Encrypts bytes so that only this process can read them, such as addresses that QML may print. Equal bytes give equal
/// results, which contain only characters that an address may hold. Any thread.
QByteArray Seal(const QByteArray& bytes);

/// Null for bytes that this process has not sealed.
QByteArray Unseal(const QByteArray& sealed);

}  // namespace Platform
