#include "ChannelStoreBrowsePageDataSource.h"

#include <App/Pages/PageBase.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

ChannelStoreBrowsePageDataSource::ChannelStoreBrowsePageDataSource()
    : filters_(Async::Make<FiltersDataSource>(std::vector<FiltersDataSource::Filter>{
          {tr("All"), "/system/appstore/apps"},
          {tr("Photos"), "/system/appstore/types/Photos"},
          {tr("Video"), "/system/appstore/types/Video"},
          {tr("Music"), "/system/appstore/types/Music"},
          {tr("Foreign (Region-Restricted)"), "/system/appstore/international"},
          {tr("Metadata Agents"), "/system/tavuonline/agents"},
          {tr("Installed"), "/system/appstore/installed"},
      })) {
    connect(filters_.get(), &FiltersDataSource::currentChanged, this, &ChannelStoreBrowsePageDataSource::ApplyFilter);
}

ChannelStoreBrowsePageState ChannelStoreBrowsePageDataSource::SaveState() const {
    State state;
    state.groupTitle = group_.groupTitle;
    state.address = group_.address;
    state.allowFilters = group_.allowFilters;
    state.filter = filters_->Current();
    if (container_) state.items = ToState(*container_);
    return state;
}

bool ChannelStoreBrowsePageDataSource::RestoreState(const State& state) {
    const auto container = ToContainer(state.items);
    if (!container) return false;
    group_ = {state.groupTitle, container->Client(), state.address, container, state.allowFilters};
    filters_->SetCurrent(state.filter);
    Show(container);
    return true;
}

QString ChannelStoreBrowsePageDataSource::Subtitle() const {
    if (!container_) return {};
    const auto count = Items().Count();
    return count == 1 ? tr("1 channel") : tr("%1 channels").arg(count);
}

void ChannelStoreBrowsePageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    group_ = std::any_cast<ChannelStoreBrowsePageNavigationParams>(parameter);
    SetBreadcrumbs();
    OnResumedState();
}

Async::Task<> ChannelStoreBrowsePageDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    return RefreshStateAsync(token);
}

Async::Task<> ChannelStoreBrowsePageDataSource::RefreshStateAsync(std::stop_token) {
    return AwaitAndIgnoreCancellation(LoadAsync(run_.Begin()));
}

void ChannelStoreBrowsePageDataSource::ApplyFilter() {
    if (!Page()) return;
    Items().Clear();  // they belong to the former filter
    container_.reset();
    OnPropertiesChanged();
    LogExceptionIfFaulted(Page()->RefreshAsync());
}

Async::Task<> ChannelStoreBrowsePageDataSource::LoadAsync(std::stop_token run) {
    SetLoadFailed(false);
    try {
        Show(co_await FetchAsync(run));
    } catch (const std::exception&) {
        // After a change of the filter there are no channels to keep on the page, although the page itself was loaded
        // before.
        SetLoadFailed(!container_ && !IsOperationCanceledException(std::current_exception()));
        throw;
    }
}

Async::Task<TavuClient::Container> ChannelStoreBrowsePageDataSource::FetchAsync(std::stop_token run) {
    constexpr std::chrono::seconds timeForFilter{30};
    if (!IsFiltered()) return group_.client->GetContainerAsync(group_.address, run);
    return group_.client->DownloadContainerAsync(HttpVerb::Get, filters_->Key(), {.timeout = timeForFilter}, run);
}

void ChannelStoreBrowsePageDataSource::Show(std::shared_ptr<TavuContainer> container) {
    container_ = std::move(container);
    Tavu::Show(Items(), *container_);
    OnPropertiesChanged();
}

void ChannelStoreBrowsePageDataSource::OnResumedState() { SetBackgroundArt(group_.art, {"art"}); }

void ChannelStoreBrowsePageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    FollowInstallations(scope, [this] { return std::vector{&Items()}; });
}

void ChannelStoreBrowsePageDataSource::SetBreadcrumbs() {
    if (group_.client)
        ShowTrail({NavigationItem(tr("Channel Store - %1 (%2)").arg(group_.groupTitle, group_.client->DeviceName()))});
}

}  // namespace Tavu
