#include "StatusPage.h"

#include <App/Pages/Facets/ProgressBarFacet.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tools/Text.h>

namespace Tavu {

StatusPage::StatusPage() { AddFacet(Async::Make<ProgressBarFacet>()); }

TavuNet::MetricsRecord StatusPage::GetMetricsPageProperties() const {
    if (!DataSource().IsDataLoaded()) return {};
    const auto pane = QString::fromLatin1(TavuNet::EnumName(DataSource().Selected()->Pivot()));
    return {{"page", "status"}, {"pane", TavuNet::ToCamelCaseInvariant(pane)}};
}

Async::Task<> StatusPage::RefreshDataSourceAsync(StatusPivot pivot) {
    co_await DataSource().GetPivotDataSource(pivot).TryRefreshStateAsync(DataSource().PageAndSubPageScope().Token());
}

void StatusPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    connect(&DataSource(), &StatusPageDataSource::selectedChanged, scope.Context(), [this] { ShowCommands(); });
    ShowCommands();
}

void StatusPage::ShowCommands() {
    StatusPane* pane = DataSource().Selected();
    auto& commands = commands_[pane];
    if (!commands) {
        using enum StandardAppBarButton;
        commands = Async::Make<PageCommands>();
        for (const auto& command : pane->Commands()) commands->Add(command);
        AddStandardCommands(*commands, *this, NowPlaying | Players);
    }
    Chrome().SetCommands(commands);
}

}  // namespace Tavu
