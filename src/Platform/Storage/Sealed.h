#pragma once

#include <QByteArray>

namespace Platform {

/// Makes bytes unreadable for all but this very process: for what only travels through other hands, like addresses that
/// QML may print. Equal bytes give equal results, as letters that an address may hold. Any thread.
QByteArray Seal(const QByteArray& bytes);

/// Null for what this process has not sealed.
QByteArray Unseal(const QByteArray& sealed);

}  // namespace Platform
