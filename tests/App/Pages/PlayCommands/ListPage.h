#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <App/Pages/PlayCommands/PlayQueueableDataSource.h>
#include <App/Pages/SuspendResumePage.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

/// A plain page with everything that a server lists below an item, to play and to select.
class ListPageDataSource : public TavuItemCollectionDataSource<DetailedItemDataSourceBase>,
                           public IPlayQueueableDataSource {
    Q_OBJECT
    Q_PROPERTY(Tavu::PlayQueueableDataSource* playQueue READ PlayCommands CONSTANT)

public:
    PlayQueueableDataSource* PlayCommands() const { return playQueue_.get(); }
    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    std::shared_ptr<TavuNet::TavuContainer> Container() const override { return container_; }
    LibraryViewType ViewType() const override { return viewType; }
    TavuNet::TavuItemType LibraryType() const override { return item_->Type(); }

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override {
        item_ = std::any_cast<std::shared_ptr<TavuNet::TavuItem>>(parameter);
        const QString address = item_->IsLibrarySection() ? item_->Address() + "/all" : item_->Address();
        container_ = co_await TavuNet::TavuClient::FromItem(*item_)->GetContainerAsync(address, token);
        for (const auto& child : container_->Children()) Items().Append(Async::Make<DetailedItemDataSourceBase>(child));
        ShowTrail({NavigationItem(item_->GetTitle())});
        playQueue_->OnPropertiesChanged();
    }

    LibraryViewType viewType = LibraryViewType::None;

private:
    const std::shared_ptr<PlayQueueableDataSource> playQueue_ = Async::Make<PlayQueueableDataSource>(*this, "grid");
    std::shared_ptr<TavuNet::TavuItem> item_;
    std::shared_ptr<TavuNet::TavuContainer> container_;
};

class ListPage : public SuspendResumePage<ListPageDataSource> {
    Q_OBJECT

public:
    static constexpr auto Name = NavigationPage::SeasonPage;

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "list"}}; }
};

}  // namespace Tavu
