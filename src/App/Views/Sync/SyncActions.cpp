#include "SyncActions.h"

#include <App/Popups/Dialogs.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Why no run was started; empty when the user needs no explanation.
QString ToMessage(StartSyncOutcome outcome) {
    const auto text = [](const char* reason) {
        return Resources::GetString(QStringLiteral("StartSyncOperationAsync_UnableToSyncDialog_Message_") +
                                    QLatin1StringView(reason));
    };
    switch (outcome) {
        case StartSyncOutcome::DisabledNotSignedIn: return text("DisabledNotSignedIn");
        case StartSyncOutcome::DisabledWrongUserAccount:
            return text("DisabledWrongUserAccount").arg(Preferences::Current()->SyncCurrentUsername());
        case StartSyncOutcome::DisabledOnCellularNetwork: return text("DisabledOnCellularNetwork");
        default: return {};
    }
}

/// False when the account service does not know the item any more.
Async::Task<bool> TrySaveAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
    const ProgressBarScope busy(std::move(progressBar));
    try {
        co_await SyncListManager::Current()->AddOrUpdateSyncItemAsync(item);
        co_return true;
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404 || !item.HasValidId()) throw;
    }
    LogExceptionIfFaulted(SyncListManager::Current()->TryRefreshAsync());
    co_return false;
}

}  // namespace

Async::Task<> StartSyncOperationAsync() {
    const StartSyncOutcome outcome = SyncOperationManager::Current()->StartSync();
    Log("SyncOperationManager").Debug("StartSync returned {0}", EnumName(outcome));
    if (const QString message = ToMessage(outcome); !message.isEmpty())
        co_await ShowSimpleDialogAsync(Resources::GetString("StartSyncOperationAsync_UnableToSyncDialog_Title"),
                                       message);
}

QString DescribeObstacle() {
    const auto& preferences = *Preferences::Current();
    if (preferences.SyncLastSyncOperationDiskFull()) return QObject::tr("sync is out of disk space");
    if (preferences.SyncLastSyncOperationDiskQuotaReached())
        return QObject::tr("sync has reached the configured storage limit");
    if (preferences.SyncLastSyncOperationDiskUnavailable())
        return QObject::tr("sync cannot access the sync storage location");
    if (preferences.SyncLastSyncOperationMetadataFailed()) return QObject::tr("a server error occurred during sync");
    return {};
}

QString DescribeServerFailure(const TavuSyncItem& item) {
    if (item.state == TavuSyncItemState::Failed) return QObject::tr("server processing failed");
    if (const int failed = item.ItemsFailedOnServerCount().value_or(0))
        return failed == 1 ? QObject::tr("1 item failed conversion")
                           : QObject::tr("%1 items failed conversion").arg(failed);
    return item.IsGoneFromServer() ? QObject::tr("no longer on the server") : QString();
}

bool IsServerAvailable(const TavuSyncItem& item) {
    const auto server = TavuServerManager::Current()->FindServer(item.serverId);
    return server && server->IsAvailable() && server->ActiveConnection()->HasConnectivity();
}

QString DescribeWait(const QString& usual) {
    const auto* runs = SyncOperationManager::Current();  // null when the application ends
    return runs && !runs->MayUseNetwork() ? QObject::tr("waiting for an unmetered network") : usual;
}

Async::Task<bool> DeleteSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
    if (!HasInternetConnectivity()) {
        co_await ShowSimpleDialogAsync(Resources::GetString("DeleteSyncItemAsync_UnableToDeleteItemDialog_Title"),
                                       Resources::GetString("DeleteSyncItemAsync_UnableToDeleteItemDialog_Message"));
        co_return false;
    }
    auto question = SimpleYesNoDialog(QObject::tr("Delete %1").arg(item.title),
                                      QObject::tr("Are you sure you want to delete this sync item?"));
    question.destructive = SimpleYesNoDialogOutcome::Yes;
    if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::No) co_return false;
    const ProgressBarScope busy(std::move(progressBar));
    co_await SyncListManager::Current()->DeleteSyncItemAsync(item);
    co_return true;
}

Async::Task<bool> AddOrEditSyncItemAsync(TavuSyncItem item, std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
    const bool isOnline = HasInternetConnectivity();
    if (isOnline && !item.HasValidId() && SyncListManager::Current()->HasUnlistedContent()) {
        auto question = SimpleYesNoDialog(QObject::tr("Replace synced media?"),
                                          QObject::tr("Your account no longer lists the media on this device. If you "
                                                      "sync %1, that media will be deleted.")
                                              .arg(item.title));
        question.destructive = SimpleYesNoDialogOutcome::Yes;
        if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::No) co_return false;
    }
    if (isOnline && co_await TrySaveAsync(item, std::move(progressBar))) co_return true;
    const QString reason = isOnline ? QObject::tr("The Sync Item no longer exists")
                                    : Resources::GetString("AddOrEditSyncItemAsync_UnableToSaveItemDialog_Message");
    co_await ShowSimpleDialogAsync(Resources::GetString("AddOrEditSyncItemAsync_UnableToSaveItemDialog_Title"), reason);
    co_return false;
}

}  // namespace Tavu
