#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <Foundation/Sync/TavuSyncItem.h>

/// What the user can do with sync items, including the dialogs that explain why something is not possible.
/// `progressBar` is busy meanwhile. Main thread only.
namespace Tavu {

/// Starts a sync run.
Async::Task<> StartSyncOperationAsync();
/// Why the last run did not bring everything: "sync is out of disk space". Empty when it did.
QString DescribeObstacle();
/// What the server can't prepare for this device: "1 item failed conversion". Empty when all is well.
QString DescribeServerFailure(const TavuSyncItem& item);
/// Whether the server of the item can be reached now.
bool IsServerAvailable(const TavuSyncItem& item);
/// What is said about media that are ready to be downloaded: `usual`, unless sync waits for another network.
QString DescribeWait(const QString& usual);

/// Asks for confirmation first. False when the item stays; fails like `SyncListManager::DeleteSyncItemAsync`.
Async::Task<bool> DeleteSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar);
/// Adds a new item, or changes an existing one. False when the user or something else prevented that; fails like
/// `SyncListManager::AddOrUpdateSyncItemAsync`.
Async::Task<bool> AddOrEditSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar);

}  // namespace Tavu
