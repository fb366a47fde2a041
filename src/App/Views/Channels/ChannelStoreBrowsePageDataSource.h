#pragma once

#include "ChannelStoreItemDataSource.h"

#include <App/Pages/Lists/FiltersDataSource.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// The navigation parameter for the page of a single group.
struct ChannelStoreBrowsePageNavigationParams {
    QString groupTitle;
    TavuNet::TavuClient::Pointer client;
    QString address;
    std::shared_ptr<TavuNet::TavuContainer> art;
    bool allowFilters = false;
};

struct ChannelStoreBrowsePageState : PageDataSourceState {
    QString groupTitle;
    QString address;
    bool allowFilters = false;
    int filter = 0;
    TavuNet::TavuContainerState items;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("GroupTitle", groupTitle);
        saved("Address", address);
        saved("AllowFilters", allowFilters);
        saved("Filter", filter);
        saved("Items", items);
    }
};

/// All channels of one group of the channel store. Main thread only.
class ChannelStoreBrowsePageDataSource : public TavuItemCollectionDataSource<ChannelStoreItemDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(bool isFiltered READ IsFiltered NOTIFY propertiesChanged)

public:
    ChannelStoreBrowsePageDataSource();

    using State = ChannelStoreBrowsePageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    /// Null for a group without filters.
    std::shared_ptr<FiltersDataSource> Filters() const { return group_.allowFilters ? filters_ : nullptr; }
    /// "5 channels"; empty before the channels are loaded.
    QString Subtitle() const;
    bool IsFiltered() const { return group_.allowFilters && filters_->Current() != 0; }

    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    /// Loads the group with the chosen filter.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnResumedState() override;

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
    void SetBreadcrumbs() override;

private:
    void ApplyFilter();
    Async::Task<> LoadAsync(std::stop_token run);
    Async::Task<TavuNet::TavuClient::Container> FetchAsync(std::stop_token run);
    void Show(std::shared_ptr<TavuNet::TavuContainer> container);

    ChannelStoreBrowsePageNavigationParams group_;
    const std::shared_ptr<FiltersDataSource> filters_;
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< null before the channels are loaded
    Async::Latest run_{Token()};
};

}  // namespace Tavu
