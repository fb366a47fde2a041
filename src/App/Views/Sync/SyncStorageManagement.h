#pragma once

#include <Async/Task.h>
#include <Foundation/Sync/SyncTransferOutcome.h>

#include <QString>

/// Moves and deletes the storage of synced media, and tells the user the result. A sync run ends first; after a move
/// another one is started. Main thread only.
namespace Tavu {

/// Moves the storage to a folder that the user has picked. A popup covers the page meanwhile.
Async::Task<SyncTransferOutcome> MoveSyncStorageFolderAsync(QString folder);
/// Moves the storage back to the application's own folder. When the present folder is missing, the user may begin with
/// an empty one.
Async::Task<SyncTransferOutcome> ResetSyncStorageFolderAsync();
/// Completes a move that was interrupted when the application ended. Call it at the start of the application.
Async::Task<> ResumeSuspendedSyncCacheMoveProcessAsync();

/// Deletes all sync items of this device and their files. When the account service does not answer, everything stays.
Async::Task<> DeleteAllSyncContentAsync();

}  // namespace Tavu
