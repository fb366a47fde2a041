#pragma once

#include "ChannelStoreItemDataSource.h"

#include <App/Pages/Lists/FiltersDataSource.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// What the page of a single shelf is opened with.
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

/// All channels on one shelf of a store. Main thread only.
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

    /// Null for a shelf that has none.
    std::shared_ptr<FiltersDataSource> Filters() const { return shelf_.allowFilters ? filters_ : nullptr; }
    /// How many there are; empty before anybody knows.
    QString Subtitle() const;
    bool IsFiltered() const { return shelf_.allowFilters && filters_->Current() != 0; }

    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    /// What is chosen now.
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

    ChannelStoreBrowsePageNavigationParams shelf_;
    const std::shared_ptr<FiltersDataSource> filters_;
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< null before the first answer
    Async::Latest run_{Token()};
};

}  // namespace Tavu
