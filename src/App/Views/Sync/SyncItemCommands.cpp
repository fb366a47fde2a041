#include "SyncItemCommands.h"

#include "SyncActions.h"
#include "SyncItemPopup.h"

#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void EditSyncItem(PageBase& page, const TavuSyncItem& item) {
    if (!page.CanShowPopup()) return;
    // The account service refuses to change an older version, and a server may not know which is the latest.
    const TavuSyncItem latest = SyncListManager::Current()->GetSyncItem(item.id).value_or(item);
    LogExceptionIfFaulted(Async::Make<SyncItemPopup>(latest)->ShowAsync(page.PageScope().Token()));
}

Async::Task<bool> TryDeleteSyncItemAsync(PageBase* page, TavuSyncItem item) {
    const std::stop_token visit = page->PageScope().Token();
    QString failure;
    try {
        co_return co_await DeleteSyncItemAsync(item, page->ProgressBar());
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Log("SyncItemCommands").Failed("deleting sync item {0}", item.id);
        failure = FailureText();
    }
    if (!visit.stop_requested()) co_await ShowSimpleDialogAsync(QObject::tr("Unable to delete sync item"), failure);
    co_return false;
}

}  // namespace Tavu
