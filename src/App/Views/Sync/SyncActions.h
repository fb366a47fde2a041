#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <Foundation/Sync/TavuSyncItem.h>

/// What the user does about the media that he takes along, with the dialogs that say why something cannot be. Where he
/// does it, `progressBar` shows that it goes on. Main thread only.
namespace Tavu {

/// Begins to fetch what he wants to have here.
Async::Task<> StartSyncOperationAsync();

/// Asks before it does so. False when the item stays; fails like `SyncListManager::DeleteSyncItemAsync`.
Async::Task<bool> DeleteSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar);
/// One that is new, too. False when that was not possible; fails like `SyncListManager::AddOrUpdateSyncItemAsync`.
Async::Task<bool> AddOrEditSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar);

}  // namespace Tavu
