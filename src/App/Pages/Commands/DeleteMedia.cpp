#include "DeleteMedia.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PageDataSource.h>
#include <App/Popups/TryOrTell.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

enum class DeleteMediaConfirmationDialogOutcome { Delete = 0, Cancel = 1 };

Question<DeleteMediaConfirmationDialogOutcome> DeleteMediaConfirmationDialog(const TavuItem& item) {
    using enum DeleteMediaConfirmationDialogOutcome;
    const QString question =
        item.IsRecommendedItem() ? QObject::tr("Are you sure you want to delete %1 from Recommended?")
        : item.IsMyTavuItem()    ? QObject::tr("Are you sure you want to delete %1 from Watch Later?")
                                 : QObject::tr("Are you sure you want to delete %1 from your library?");
    return {.name = "DeleteMediaConfirmationDialog",
            .title = QObject::tr("Delete Media"),
            .content = question.arg(item.GetTitle()),
            .commands = {{QObject::tr("Delete"), Delete}, {QObject::tr("Cancel"), Cancel}},
            .defaultOutcome = Cancel,
            .destructive = Delete};
}

/// A restricted user may not delete what belongs to the whole home, even if the server would do it.
bool MayDelete(const TavuItem& item) {
    return item.CanDelete() && (item.IsMyTavuItem() || !TavuServerManager::Current()->MyTavuAccount().isRestricted);
}

/// Whether its server would delete it, too.
bool CanDelete(const TavuItem& item) {
    const auto client = MayDelete(item) ? TavuClient::FromItem(item) : nullptr;
    return client &&
           (client->IsMyTavu() || IsSupported(client->Connection(), ConnectionCapability::AllowMediaDeletion));
}

/// Returns false when the item did not exist any more, for example because the answer to an earlier request was lost.
Async::Task<bool> DeleteAsync(std::shared_ptr<TavuItem> item) {
    std::exception_ptr refusal;
    try {
        co_await ItemOperationClient(item).DeleteAsync();
        co_return true;
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;
        if (item->IsMyTavuItem()) co_return false;  // another device took it off the list
        refusal = std::current_exception();
    }
    if (!co_await ItemOperationClient(item).IsGoneAsync()) std::rethrow_exception(refusal);
    co_return false;
}

bool IsDataLoaded(const PageBase& page) {
    const auto* data = qobject_cast<PageDataSource*>(page.UntypedDataSource());
    return data && data->IsDataLoaded();
}

}  // namespace

Async::Task<> DeleteMediaAsync(PageBase& page, std::shared_ptr<TavuItem> item) {
    if (!IsDataLoaded(page) || !item || !CanDelete(*item)) co_return;
    const auto outcome = co_await Dialogs::AskAsync(DeleteMediaConfirmationDialog(*item));
    if (outcome != DeleteMediaConfirmationDialogOutcome::Delete) co_return;
    const auto deletion = DeleteAsync(item);
    if (!co_await TryOrTellAsync(QObject::tr("Error"), deletion, page.ProgressBar())) co_return;
    if (!deletion.Get() && page.Token().stop_requested()) co_return;  // a second press, after the page has closed
    auto* events = EventManager::Current();
    emit events->itemDeleted(item);
    if (page.Frame()) page.Frame()->Forget(*item);
}

DeleteCommand::DeleteCommand(PageBase& page) : Command("delete", tr("Delete"), "trash") {
    SetHidden(true);
    connect(this, &Command::triggered, &page, [this, &page] { LogExceptionIfFaulted(DeleteMediaAsync(page, item_)); });
}

void DeleteCommand::SetItem(std::shared_ptr<TavuItem> item) {
    item_ = std::move(item);
    const bool mayDelete = item_ && MayDelete(*item_);
    SetToolTip(mayDelete && !item_->IsMyTavuItem() ? tr("Delete from server") : QString());
    SetHidden(!mayDelete);
    SetEnabled(mayDelete && CanDelete(*item_));
}

}  // namespace Tavu
