#include "SyncCommand.h"

#include "SyncActions.h"
#include "SyncItemPopup.h"
#include "TavuSyncItemFactory.h"

#include <App/Model/Items/Texts.h>
#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QPointer>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Where the original server has the content, also for a copy on this device.
OriginalPath GetOriginalPath(const SyncableContent& content) {
    if (!IsLocallySyncedItem(*content.item)) return {content.item->ServerId(), content.path};
    const auto original = ExtractOriginalPath(content.path);
    return {original ? original->serverId : QString(), ServerPathToOriginalServerPath(content.path)};
}

std::optional<TavuSyncItem> FindSyncItem(const SyncableContent& content) {
    return SyncListManager::Current()->GetSyncItem(GetOriginalPath(content));
}

/// Shows whether the page's content is on this device, or the progress until it is.
class SyncButton : public Command {
public:
    explicit SyncButton(const PageChrome& chrome) : chrome_(&chrome) {
        connect(&chrome, &PageChrome::syncableChanged, this, &SyncButton::Update);
        const auto* lists = SyncListManager::Current();
        Platform::Listen(lists, &SyncListManager::syncListUpdated, this, &SyncButton::Refresh);
        Platform::Listen(lists, &SyncListManager::syncItemAdded, this, &SyncButton::Refresh);
        Platform::Listen(lists, &SyncListManager::syncItemDeleted, this, &SyncButton::Refresh);
        // After a start the page may open before its server is found, and another user may be allowed to sync less.
        const auto* servers = TavuServerManager::Current();
        Platform::Listen(servers, &TavuServerManager::stateChanged, this, &SyncButton::Update);
        Platform::Listen(servers, &TavuServerManager::activeConnectionStateChanged, this, &SyncButton::Update);
        Platform::Listen(SyncStorage::Current(), &SyncStorage::storageLocationChanged, this, &SyncButton::Measure);
        FollowRuns();
        Update();
    }

private:
    void FollowRuns() {
        const auto* runs = SyncOperationManager::Current();
        if (!runs) return;  // a page of the last session may come back before sync has started
        runs->FollowNetworkUse(this, [this] { Show(); });
        Preferences::Current()->SyncWhenItemsReadyOnServer.Follow(this, [this] { Show(); });
        Platform::Listen(runs, &SyncOperationManager::operationStarted, this, [this] { Show(); });
        Platform::Listen(runs, &SyncOperationManager::idle, this, [this] {
            transferred_ = 0;
            Measure();
        });
        Platform::Listen(runs, &SyncOperationManager::stateChanged, this, [this](SyncOperationState previous) {
            if (previous == SyncOperationState::WalkingTree) Measure();  // the run has found all media
        });
        Platform::Listen(runs, &SyncOperationManager::partTransferProgress, this,
                         [this](const PartTransferProgress& transfer) {
                             if (!item_ || transfer.part.media.syncItemId != item_->id || transfer.size <= 0) return;
                             transferred_ = double(transfer.progress) / double(transfer.size);
                             isSynced_ = false;
                             Show();
                         });
        Platform::Listen(runs, &SyncOperationManager::mediaTransferCompleted, this,
                         [this](const SyncedMedia& media, SyncTransferOutcome outcome) {
                             if (!item_ || media.syncItemId != item_->id) return;
                             transferred_ = 0;
                             if (outcome == SyncTransferOutcome::Success) ++present_;
                             Show();
                         });
    }

    void Update() {
        const auto content = chrome_ ? chrome_->Syncable() : std::nullopt;  // the page is destroyed a little earlier
        const auto item = content ? FindSyncItem(*content) : std::nullopt;
        const bool isOffered = item || (content && !IsOnThisDevice(*content->item));
        SetHidden(!isOffered || !IsSyncFunctionalityVisible(*content->item));
        SetEnabled(content && content->canChange);
        const auto idOf = [](const auto& item) { return item ? item->id : TavuSyncItem::NewId; };
        if (idOf(std::exchange(item_, item)) != idOf(item)) {
            isSynced_ = false;
            present_ = count_ = 0;
            Measure();
        }
        Show();
    }
    void Refresh() {
        Update();
        Measure();
    }
    void Measure() { LogExceptionIfFaulted(MeasureAsync(measuring_.Begin())); }

    Async::Task<> MeasureAsync([[maybe_unused]] std::stop_token token) {
        if (!item_) co_return;
        const TavuSyncItem item = *item_;
        isPart_ = GetServerPathForSyncItem(item).contains('?');
        failure_ = co_await LocalDatabase::Current()->GetMostSevereLocalSyncErrorAsync(item.id);
        auto* lists = SyncListManager::Current();
        const SyncedLeaves leaves = co_await lists->FindFilesAsync(item);
        present_ = leaves.present ? int(leaves.present->Children().size()) : 0;
        count_ = leaves.count;
        const auto known = lists->GetSyncItem(item.id);
        isSynced_ = known && known->IsSynced() && present_ >= *known->itemsCount;
        // After a change of quality the old files are still here. Only the server knows that they are old.
        const auto server = TavuServerManager::Current()->FindServer(item.serverId);
        if (server && server->IsAvailable() && known)
            present_ = std::min(present_, known->itemsDownloadedCount.value_or(present_));
        Show();
    }

    void Show() {
        // `itemsCount` is too high for filtered parts: a film in two of them is downloaded for one only.
        const int promised = item_ && !isPart_ ? item_->itemsCount.value_or(0) : 0;
        const int count = std::max({count_, promised, 1});
        // The copies of another user cannot be read, nor does a run bring more of them.
        const bool isOthers = !SyncListManager::IsOwnerSignedIn();
        const bool isHere = item_ && (isSynced_ || isOthers || present_ >= count);
        SetToggled(isHere);
        SetTextNeeded(item_ && !isHere);
        SetGlyph(isHere ? "cloud-check" : item_ ? "cloud-arrow-down" : "download");
        if (isHere) return SetText(Resources::GetString("PageBase_SetSyncButtonState_Synced"));
        if (!item_) return SetText(Resources::GetString("PageBase_AddStandardAppBar_Sync"));
        if (const QString failure = DescribeFailure(); !failure.isEmpty()) return SetText(failure);
        SetText(QObject::tr("Syncing, %1%").arg(int(100 * std::min(present_ + transferred_, double(count)) / count)));
    }

    /// What the status page says about the last run, and about the server; empty while a run may bring the rest.
    QString DescribeFailure() const {
        const auto* runs = SyncOperationManager::Current();  // null when the application ends
        if (!runs || runs->IsBusy()) return {};
        QString text = IsLocalError(failure_) ? ToOutcomeString(failure_) : DescribeObstacle();
        if (text.isEmpty()) text = DescribeWait({});
        // While the server prepares other media, their progress says more.
        const bool isServerDone = item_->IsComplete() || item_->state == TavuSyncItemState::Failed;
        if (text.isEmpty() && isServerDone && !item_->HasReadyItems()) text = DescribeServerFailure(*item_);
        if (text.isEmpty()) text = DescribePause(*runs);
        return Texts::capitalised(text);
    }

    /// What the status page says while no download may begin by itself; empty otherwise.
    QString DescribePause(const SyncOperationManager& runs) const {
        const bool isAvailable = IsServerAvailable(*item_);
        if (isAvailable && runs.ExtentOfAutomaticRun() == SyncExtent::Everything) return {};
        if (item_->HasReadyItems()) return QObject::tr("awaiting transfer");
        return isAvailable ? QString() : QObject::tr("server is not available");
    }

    const QPointer<const PageChrome> chrome_;
    std::optional<TavuSyncItem> item_;  ///< that syncs the content of the page; none until the user creates it
    bool isPart_ = false;               ///< `item_` is a filtered part of a library; other parts may be synced, too
    /// Nothing is left to download, though `count_` may include episodes that were watched since the last run.
    bool isSynced_ = false;
    SyncTransferOutcome failure_ = SyncTransferOutcome::Success;  ///< the most severe one of the item's transfers
    int present_ = 0;                                             ///< media that are completely downloaded
    int count_ = 0;                                               ///< all media that the last run has found
    double transferred_ = 0;                                      ///< share of the present download, from 0 to 1
    Async::Latest measuring_{Token()};
};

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
    const SyncableContent& content = *page.Chrome().Syncable();
    page.ReportClick("sync", ToMetricsType(*content.item));
    if (const auto refusal = GetRefusal(content))
        return LogExceptionIfFaulted(ShowSimpleDialogAsync(refusal->title, refusal->reason));
    if (!page.CanShowPopup()) return;
    const auto known = FindSyncItem(content);
    if (!known) page.Trace().Debug("Creating new sync item to {0}", content.path);
    const auto popup =
        Async::Make<SyncItemPopup>(known ? *known : CreateSyncItemFromDefaults(content), SyncItemPopup::Deletion::Here);
    LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

}  // namespace

void SyncCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto sync = Async::Make<SyncButton>(page.Chrome());
    QObject::connect(sync.get(), &Command::triggered, &page, [&page] { OnTriggered(page); });
    // Pages about a single item have their commands for it in the narrow bar.
    using enum PageCommands::Place;
    commands.Add(sync, commands.In(NarrowBar).empty() ? Bar : NarrowBar);
}

}  // namespace Tavu
