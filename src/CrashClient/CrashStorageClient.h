#pragma once

#include <QStringList>

#include <optional>

/// The reports that wait to be sent: a file each, named after its event, in a folder that only the user can read. Any
/// thread, any number of processes. All functions access the disk, so none is for the main thread.
namespace CrashClient::CrashStorageClient {

/// When this returns, the report is safely on the disk. Throws when it cannot be written.
void StoreException(const QString& eventId, const QByteArray& report);

/// The events whose reports are stored.
QStringList ListStoredExceptions();

/// None when the report does not exist. A damaged one is deleted.
std::optional<QByteArray> GetPayloadById(const QString& eventId);

void DeleteStoredException(const QString& eventId);
/// Deletes also the reports that are being written.
void DeleteStoredExceptions();

}  // namespace CrashClient::CrashStorageClient
