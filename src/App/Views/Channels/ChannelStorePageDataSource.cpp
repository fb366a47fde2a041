#include "ChannelStorePageDataSource.h"

#include <Async/Together.h>
#include <Net/Tools/Cancellation.h>

namespace Tavu {

using namespace TavuNet;

void ChannelStorePageGroupDataSource::Show(std::shared_ptr<TavuContainer> container) {
    container_ = std::move(container);
    Tavu::Show(*items_, *container_);
}

ChannelStorePageDataSource::ChannelStorePageDataSource()
    : sourceGroups_{Async::Make<Group>(tr("Featured"), "/system/appstore/featured"),
                    Async::Make<Group>(tr("New"), "/system/appstore/new"),
                    Async::Make<Group>(tr("Popular"), "/system/appstore/popular"),
                    Async::Make<Group>(tr("Recently Updated"), "/system/appstore/updated"),
                    Async::Make<Group>(tr("All"), "/system/appstore/apps")} {}

ChannelStorePageState ChannelStorePageDataSource::SaveState() const {
    State state;
    for (const auto& group : sourceGroups_)
        state.groups << (group->Container() ? ToState(*group->Container()) : TavuContainerState());
    return state;
}

bool ChannelStorePageDataSource::RestoreState(const State& state) {
    for (std::size_t i = 0; i < sourceGroups_.size() && i < std::size_t(state.groups.size()); ++i) {
        const auto container = ToContainer(state.groups[qsizetype(i)]);
        if (!container) continue;
        client_ = container->Client();
        Show(*sourceGroups_[i], container);
    }
    return client_ != nullptr;
}

Async::Task<> ChannelStorePageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    client_ = std::any_cast<TavuClient::Pointer>(parameter);
    SetBreadcrumbs();
    return RefreshStateAsync(token);
}

/// Loads all groups. When one of them fails, the others are shown nevertheless, together with the error.
Async::Task<> ChannelStorePageDataSource::RefreshStateAsync(std::stop_token) {
    const std::stop_token run = run_.Begin();
    std::vector<Async::Task<>> loads;
    for (const auto& group : sourceGroups_) loads.push_back(LoadGroupAsync(group, run));
    return AwaitAndIgnoreCancellation(Async::All(std::move(loads)));
}

Async::Task<> ChannelStorePageDataSource::LoadGroupAsync(std::shared_ptr<Group> group, std::stop_token run) {
    Show(*group, co_await client_->GetContainerAsync(group->Address(), run));
}

void ChannelStorePageDataSource::Show(Group& group, std::shared_ptr<TavuContainer> container) {
    group.Show(container);
    std::vector<std::shared_ptr<Group>> shown;
    std::ranges::copy_if(sourceGroups_, std::back_inserter(shown),
                         [](const auto& group) { return !group->Items().IsEmpty(); });
    SmartRefresh(*groups_, shown,
                 Merge{
                     .key = [](const std::shared_ptr<Group>& group) { return group->Address(); },
                     .rowKey = [](const Group& row) { return row.Address(); },
                     .make = [](const std::shared_ptr<Group>& group) { return group; },
                     .update = [](const Group&, const std::shared_ptr<Group>&) {},
                 });
    if (art_ || groups_->IsEmpty()) return;
    art_ = (*groups_)[0]->Container();
    OnResumedState();
}

void ChannelStorePageDataSource::OnResumedState() { SetBackgroundArt(art_, {"art"}); }

void ChannelStorePageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    FollowInstallations(scope, [this] {
        std::vector<ChannelStoreItems*> lists;
        for (const auto& group : sourceGroups_) lists.push_back(&group->Items());
        return lists;
    });
}

void ChannelStorePageDataSource::SetBreadcrumbs() {
    if (client_) ShowTrail({NavigationItem(tr("Channel Store (%1)").arg(client_->DeviceName()))});
}

}  // namespace Tavu
