#include "StatusPageDataSource.h"

#include <App/Views/CameraUpload/CameraUploadStatusDataSource.h>
#include <App/Views/Friends/FriendsPageDataSource.h>
#include <App/Views/Sync/SyncStatusPageDataSource.h>
#include <Async/Together.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/EnumNames.h>

namespace Tavu {

namespace {

Async::Task<> FinishAsync(std::shared_ptr<StatusPane> pane, Async::Task<> load) {
    co_await load;
    pane->OnLoadedState();
}

}  // namespace

// In the order of `StatusPivot`.
StatusPageDataSource::StatusPageDataSource() {
    panes_->Append(Async::Make<SyncStatusPageDataSource>());
    panes_->Append(Async::Make<CameraUploadStatusDataSource>());
    if (!TavuNet::TavuServerManager::Current()->MyTavuAccount().isRestricted)
        panes_->Append(Async::Make<FriendsPageDataSource>());
}

StatusPageState StatusPageDataSource::SaveState() const {
    State state;
    state.selectedIndex = selected_;
    return state;
}

bool StatusPageDataSource::RestoreState(const StatusPageState& state) {
    selected_ = std::clamp(state.selectedIndex, 0, panes_->Count() - 1);
    return true;
}

void StatusPageDataSource::Select(int index) {
    if (index < 0 || index >= panes_->Count()) return;
    if (!SetProperty(selected_, index, &StatusPageDataSource::selectedChanged)) return;
    const auto name = QString::fromLatin1(TavuNet::EnumName(Selected()->Pivot()));
    ReportPageNavigation({{"page", "status"}, {"pane", name.toLower()}});
}

void StatusPageDataSource::SetPage(PageBase* page) {
    PageDataSource::SetPage(page);
    for (const auto& pane : *panes_) pane->SetPage(page);
}

void StatusPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    if (const auto* pivot = std::any_cast<StatusPivot>(&parameter))
        SetProperty(selected_, IndexOf(*pivot), &StatusPageDataSource::selectedChanged);
}

Async::Task<> StatusPageDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    return LoadPanesAsync([&](StatusPane& pane) { return pane.LoadStateAsync({}, token); });
}

Async::Task<> StatusPageDataSource::RefreshStateAsync(std::stop_token token) {
    return LoadPanesAsync([&](StatusPane& pane) { return pane.RefreshStateAsync(token); });
}

Async::Task<> StatusPageDataSource::LoadPanesAsync(const std::function<Async::Task<>(StatusPane&)>& load) {
    SetBreadcrumbs();
    std::vector<Async::Task<>> loads;
    for (const auto& pane : *panes_) loads.push_back(FinishAsync(pane, load(*pane)));
    return Async::All(std::move(loads));
}

void StatusPageDataSource::OnNavigatedTo(NavigationMode mode) {
    PageDataSource::OnNavigatedTo(mode);
    for (const auto& pane : *panes_) pane->OnNavigatedTo(mode);
}

void StatusPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    PageDataSource::OnNavigatedFrom(mode);
    for (const auto& pane : *panes_) pane->OnNavigatedFrom(mode);
}

void StatusPageDataSource::OnAppResumed() {
    PageDataSource::OnAppResumed();
    for (const auto& pane : *panes_) pane->OnAppResumed();
}

}  // namespace Tavu
