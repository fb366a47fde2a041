#include "SyncItemPopup.h"

#include "SyncActions.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <Net/TavuException.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

SyncItemPopup::SyncItemPopup(TavuSyncItem item, Deletion deletion)
    : dataSource_(Async::Make<SyncItemPopupDataSource>(std::move(item))),
      canDelete_(deletion == Deletion::Here && dataSource_->IsEdit()) {}

void SyncItemPopup::Save() {
    if (isWorking_) return;
    LogExceptionIfFaulted(
        FinishAsync(AddOrEditSyncItemAsync(dataSource_->SyncItem(), progressBar_),
                    dataSource_->IsEdit() ? SyncItemPopupOutcome::Edited : SyncItemPopupOutcome::Created,
                    tr("Unable to save sync item")));
}

void SyncItemPopup::Delete() {
    if (isWorking_) return;
    LogExceptionIfFaulted(FinishAsync(DeleteSyncItemAsync(dataSource_->SyncItem(), progressBar_),
                                      SyncItemPopupOutcome::Deleted, tr("Unable to delete sync item")));
}

Async::Task<> SyncItemPopup::FinishAsync(Async::Task<bool> work, SyncItemPopupOutcome outcome, QString failureTitle) {
    SetProperty(isWorking_, true, &SyncItemPopup::isWorkingChanged);
    const auto end = qScopeGuard([this] { SetProperty(isWorking_, false, &SyncItemPopup::isWorkingChanged); });
    QString problem;
    try {
        if (!co_await work || !IsOpen()) co_return;
        if (outcome != SyncItemPopupOutcome::Deleted) dataSource_->UpdateSyncDefaultPreferences();
        outcome_ = outcome;
        CloseByItself();
    } catch (const TavuException&) {
        problem = FailureText();
    }
    if (!problem.isEmpty() && IsOpen()) co_await ShowSimpleDialogAsync(failureTitle, problem);
}

}  // namespace Tavu
