#pragma once

#include <QStringList>

#include <optional>

/// The reports that wait to be sent: a file each, named after its event, in a folder that only the user can read. Any
/// thread, any number of processes. All of it touches the disk, so none of it is for the main thread.
namespace CrashClient::CrashStorageClient {

/// When this returns, the report is safely on the disk. Throws when it cannot be written.
void StoreException(const QString& eventId, const QByteArray& report);

/// The events whose reports wait.
QStringList ListStoredExceptions();

/// None when the report has gone; a damaged one goes here.
std::optional<QByteArray> GetPayloadById(const QString& eventId);

void DeleteStoredException(const QString& eventId);
/// Those that are being written, too.
void DeleteStoredExceptions();

}  // namespace CrashClient::CrashStorageClient
