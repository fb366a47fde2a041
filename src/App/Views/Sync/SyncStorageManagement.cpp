#include "SyncStorageManagement.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/GenericProgressPopup.h>
#include <App/Popups/Toast.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/Folders.h>

#include <QDir>

namespace Tavu {

using namespace TavuNet;

namespace {

using Outcome = SyncTransferOutcome;

constexpr Log controllerLog{"SyncStorageManagementController"};

bool IsMoved(Outcome outcome) { return outcome == Outcome::Success || outcome == Outcome::AlreadyTransferred; }

void Tell(Outcome outcome, const QString& success, const QString& failure, const QString& reason) {
    if (IsMoved(outcome)) Toast::Show({.title = QObject::tr("Success"), .content = success});
    else
        Toast::Show(
            {.type = MessageType::Error, .title = QObject::tr("Sync Error"), .content = failure + "\n\n" + reason});
}

Async::Task<std::any> EndOf(Async::Task<Outcome> work) {
    co_await work.Ended();
    co_return {};
}

/// Shows a popup with the progress. `work` goes on when the user closes the popup, and also where none can be shown.
Async::Task<Outcome> ShowProgressDuring(Async::Task<Outcome> work) {
    const auto popup =
        Async::Make<GenericProgressPopup>(QObject::tr("Moving synced media"), [work] { return EndOf(work); });
    LogExceptionIfFaulted(popup->ShowAsync({}));
    return work;
}

Async::Task<Outcome> MoveToPickedFolderAsync(QString folder) {
    const Outcome outcome = co_await SyncStorage::Current()->MoveSyncStorageFolderAsync(folder);
    Tell(outcome, QObject::tr("Sync content has been moved to the new location"),
         QObject::tr("Unable to move sync content to the new location."),
         (outcome == Outcome::MaxPathError ? QObject::tr("The target path (%1) is too long.")
                                           : QObject::tr("Please make sure there is enough free space at %1."))
             .arg(QDir::toNativeSeparators(folder)));
    co_return outcome;
}

Async::Task<Outcome> MoveBackAsync(bool isOldFolderThere) {
    const Outcome outcome = co_await SyncStorage::Current()->MoveSyncStorageFolderAsync(Platform::DataFolder());
    Tell(outcome,
         isOldFolderThere ? QObject::tr("Sync content has been moved back to the application folder")
                          : QObject::tr("Sync location has been reset to the application folder"),
         QObject::tr("Unable to move sync content back to the application folder."),
         outcome == Outcome::MaxPathError ? QObject::tr("The target path is too long.")
                                          : QObject::tr("Please make sure there is enough free space."));
    co_return outcome;
}

Async::Task<bool> IsStorageThereAsync() {
    return Async::RunInBackground([storage = SyncStorage::Current()] { return storage->Initialized(); });
}

}  // namespace

Async::Task<Outcome> MoveSyncStorageFolderAsync(QString folder) {
    return ShowProgressDuring(MoveToPickedFolderAsync(std::move(folder)));
}

Async::Task<Outcome> ResetSyncStorageFolderAsync() {
    const bool isThere = co_await IsStorageThereAsync();
    if (!isThere) {
        const auto question = SimpleYesNoDialog(
            QObject::tr("Sync Warning"),
            QObject::tr("The external sync location is not available. If you continue, the data will not be moved and "
                        "the new sync location will be empty. Do you want to continue?"));
        if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::No) co_return Outcome::Cancelled;
    }
    co_return co_await ShowProgressDuring(MoveBackAsync(isThere));
}

Async::Task<> ResumeSuspendedSyncCacheMoveProcessAsync() {
    const auto target = SyncStorage::Current()->InterruptedMove();
    if (!target) co_return;
    if (*target == Platform::DataFolder()) {
        // When the disk with the content is missing, the next start tries again.
        if (co_await IsStorageThereAsync()) co_await ShowProgressDuring(MoveBackAsync(true));
        co_return;
    }
    const bool isTargetThere =
        co_await Async::RunInBackground([target] { return SyncStorage::IsThere(*target, std::nullopt); });
    if (isTargetThere) {
        co_await MoveSyncStorageFolderAsync(*target);
        co_return;
    }
    controllerLog.Error("resuming sync storage copy from suspended state: {0} is missing", *target);
    co_await ShowSimpleDialogAsync(QObject::tr("Error"),
                                   QObject::tr("Unable to move local sync content to new location.") + "\n\n" +
                                       QObject::tr("Please make sure it is still available and there is enough free "
                                                   "space."));
}

Async::Task<> DeleteAllSyncContentAsync() {
    bool isDeletedAtService = false;
    try {
        co_await SyncListManager::Current()->DeleteAllSyncItemsAsync();
        isDeletedAtService = true;
    } catch (const TavuException&) {
        controllerLog.Failed("deleting all sync items");
    }
    QString problem;
    if (!isDeletedAtService)
        problem = QObject::tr("Unable to delete all sync items from %1").arg(MyTavuHosts::MyTavuUrl().host());
    else if (!co_await SyncListManager::Current()->DeleteAllContentAsync())
        problem = QObject::tr("Unable to delete all local sync content");
    if (!problem.isEmpty()) co_await ShowSimpleDialogAsync(QObject::tr("Error"), problem);
}

}  // namespace Tavu
