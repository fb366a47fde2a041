#include "SyncCommand.h"

#include "SyncItemPopup.h"
#include "TavuSyncItemFactory.h"

#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QPointer>

namespace Tavu {

using namespace TavuNet;

namespace {

/// A copy stands for what it was made of.
OriginalPath GetOriginalPath(const SyncableContent& content) {
    if (!IsLocallySyncedItem(*content.item)) return {content.item->ServerId(), content.path};
    const auto original = ExtractOriginalPath(content.path);
    return {original ? original->serverId : QString(), ServerPathToOriginalServerPath(content.path)};
}

std::optional<TavuSyncItem> FindSyncItem(const SyncableContent& content) {
    return SyncListManager::Current()->GetSyncItem(GetOriginalPath(content));
}

void Show(Command& sync, const std::optional<SyncableContent>& content) {
    const bool isSynced = content && FindSyncItem(*content);
    const bool isOffered = isSynced || (content && !IsOnThisDevice(*content->item));
    sync.SetHidden(!isOffered || !IsSyncFunctionalityVisible(*content->item));
    sync.SetEnabled(content && content->canChange);
    sync.SetToggled(isSynced);
    sync.SetGlyph(isSynced ? "cloud-check" : "download");
    sync.SetText(
        Resources::GetString(isSynced ? "PageBase_SetSyncButtonState_Synced" : "PageBase_AddStandardAppBar_Sync"));
}

struct Refusal {
    QString title;
    QString reason;
};

std::optional<Refusal> GetRefusal(const SyncableContent& content) {
    if (content.path.isEmpty()) return Refusal{QObject::tr("Error"), QObject::tr("The current item cannot be synced")};
    switch (GetSyncableStatusFor(*content.item)) {
        case SyncableStatus::SharedSectionSyncNotAllowed:
            return Refusal{QObject::tr("Sync Disabled"),
                           QObject::tr("Syncing this item is not allowed. The owner of this server can modify this "
                                       "restriction in sharing settings.")};
        case SyncableStatus::UserIsNotOwner:
            return Refusal{QObject::tr("Sync Not Allowed"),
                           QObject::tr("User %1 has synced content on this device. That content must be deleted before "
                                       "you can sync with your current account.")
                               .arg(Preferences::Current()->SyncCurrentUsername())};
        default: break;
    }
    if (content.metadataType == TavuSyncItemMetadataType::Unknown && !FindSyncItem(content))
        return Refusal{QObject::tr("Error"), QObject::tr("The media type of the current item could not be determined")};
    return std::nullopt;
}

void OnTriggered(PageBase& page) {
    const SyncableContent& content = *page.Wishes().Syncable();
    page.ReportClick("sync", ToMetricsType(*content.item));
    if (const auto refusal = GetRefusal(content))
        return LogExceptionIfFaulted(ShowSimpleDialogAsync(refusal->title, refusal->reason));
    if (!page.CanShowPopup()) return;
    const auto known = FindSyncItem(content);
    if (!known) TavuTrace::Debug("[{0}] - Creating new sync item to {1}", page.ClassName(), content.path);
    const auto popup =
        Async::Make<SyncItemPopup>(known ? *known : CreateSyncItemFromDefaults(content), SyncItemPopup::Deletion::Here);
    LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

}  // namespace

void SyncCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto sync = Async::Make<Command>(QString());
    // The command goes a little later than its page.
    const auto show = [command = sync.get(), wishes = QPointer(&page.Wishes())] {
        if (wishes) Show(*command, wishes->Syncable());
    };
    QObject::connect(&page.Wishes(), &PageWishes::syncableChanged, sync.get(), show);
    const auto* lists = SyncListManager::Current();
    QObject::connect(lists, &SyncListManager::syncListUpdated, sync.get(), show);
    QObject::connect(lists, &SyncListManager::syncItemAdded, sync.get(), show);
    QObject::connect(lists, &SyncListManager::syncItemDeleted, sync.get(), show);
    // After a start the page may be there before its server, and another user may have less to take along.
    const auto* servers = TavuServerManager::Current();
    QObject::connect(servers, &TavuServerManager::stateChanged, sync.get(), show);
    QObject::connect(servers, &TavuServerManager::activeConnectionStateChanged, sync.get(), show);
    QObject::connect(sync.get(), &Command::triggered, &page, [&page] { OnTriggered(page); });
    show();
    // On a page about one thing it stands among what one can do with that.
    using enum PageCommands::Place;
    commands.Add(sync, commands.In(NarrowBar).empty() ? Bar : NarrowBar);
}

}  // namespace Tavu
