#include "SyncItemDetailsPage.h"

#include "SyncItemCommands.h"

#include <App/Pages/Facets/ProgressBarFacet.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

SyncItemDetailsPage::SyncItemDetailsPage() {
    const auto edit = Async::Make<Command>("edit", tr("Edit"), "pencil");
    const auto remove = Async::Make<Command>("delete", tr("Delete"), "trash");
    remove->SetToolTip(tr("Delete from this device"));
    for (const auto& command : {edit, remove}) Chrome().Commands()->Add(command);
    AddStandardAppBar(StandardAppBarButton::NowPlaying | StandardAppBarButton::Players);
    AddFacet(Async::Make<ProgressBarFacet>());
    connect(edit.get(), &Command::triggered, this, [this] { EditSyncItem(*this, DataSource().SyncItem()); });
    connect(remove.get(), &Command::triggered, this, [this] {  // the data source closes the page afterwards
        LogExceptionIfFaulted(TryDeleteSyncItemAsync(this, DataSource().SyncItem()));
    });
}

MetricsRecord SyncItemDetailsPage::GetMetricsPageProperties() const {
    const auto type = EnumName(DataSource().SyncItem().metadataType);
    return {{"page", "sync item"}, {"type", QString::fromLatin1(type).toLower()}};
}

bool SyncItemDetailsPage::IsOpenedWith(const NavigationParameter& parameter) const {
    const auto* item = std::any_cast<TavuSyncItem>(&parameter);
    return item && item->id == DataSource().SyncItem().id;
}

void SyncItemDetailsPage::Open(SyncSubItemDataSource* row) {
    SetSelectedItem(row);
    const auto& items = DataSource().Items();
    const auto found = std::ranges::find(items, row, [](const auto& other) { return other.get(); });
    if (found != items.end()) LogExceptionIfFaulted(OpenAsync(*found, PageScope().Token()));
}

Async::Task<> SyncItemDetailsPage::OpenAsync(std::shared_ptr<const SyncSubItemDataSource> row, std::stop_token token) {
    QString failure;
    try {
        const ProgressBarScope busy(this);
        const auto item = co_await DataSource().GetNavigationItemAsync(row, token);
        if (item) co_await NavigateByItemAsync(*this, item);
        co_return;
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
    }
    co_await ShowSimpleDialogAsync(tr("Unable to navigate to sync item"), failure);
}

}  // namespace Tavu
