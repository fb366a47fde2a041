#pragma once

#include <Async/Task.h>
#include <Foundation/Sync/SyncTransferOutcome.h>

#include <QString>

/// The place of the media that were taken along, as the user manages it: each tells him how it went. A run of sync that
/// is under way ends first, and begins anew afterwards. Main thread only.
namespace Tavu {

/// To a folder that he picked. Covers the page meanwhile.
Async::Task<SyncTransferOutcome> MoveSyncStorageFolderAsync(QString folder);
/// Back to the application's own folder. When the present one is not there, he may begin anew.
Async::Task<SyncTransferOutcome> ResetSyncStorageFolderAsync();
/// At the start of the application: finishes what the end of the last run cut off.
Async::Task<> ResumeSuspendedSyncCacheMoveProcessAsync();

/// All sync items of this device and their files. When the account service does not answer, everything stays.
Async::Task<> DeleteAllSyncContentAsync();

}  // namespace Tavu
