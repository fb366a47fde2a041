#pragma once

#include "ChannelStoreItemDataSource.h"

#include <App/Model/Lists/TopItemsObservableCollection.h>
#include <App/Pages/PageDataSource.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// A group of the channel store, such as "Popular". The store's page shows its first channels, a page of its own all of
/// them.
class ChannelStorePageGroupDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(Tavu::ListModel* items READ TopItemList CONSTANT)

public:
    ChannelStorePageGroupDataSource(QString title, QString address)
        : title_(std::move(title)), address_(std::move(address)) {}

    const QString& Title() const { return title_; }
    const QString& Address() const { return address_; }
    ChannelStoreItems& Items() const { return *items_; }

    /// The server's last answer; null before the first.
    const std::shared_ptr<TavuNet::TavuContainer>& Container() const { return container_; }
    void Show(std::shared_ptr<TavuNet::TavuContainer> container);

private:
    ListModel* TopItemList() const { return topItems_.get(); }

    const QString title_;
    const QString address_;
    const std::shared_ptr<ChannelStoreItems> items_ = Async::Make<ChannelStoreItems>();
    const std::shared_ptr<ChannelStoreItems> topItems_ =
        Async::Make<TopItemsObservableCollection<ChannelStoreItemDataSource>>(*items_, 12);
    std::shared_ptr<TavuNet::TavuContainer> container_;
};

struct ChannelStorePageState : PageDataSourceState {
    QList<TavuNet::TavuContainerState> groups;  ///< of all groups, in their order; empty when not loaded

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Groups", groups);
    }
};

/// The channel store of a server. The navigation parameter is the server's `TavuClient`. Main thread only.
class ChannelStorePageDataSource : public Tavu::PageDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* groups READ GroupList CONSTANT)

public:
    using Group = ChannelStorePageGroupDataSource;

    ChannelStorePageDataSource();

    using State = ChannelStorePageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    const TavuNet::TavuClient::Pointer& Client() const { return client_; }
    /// The groups that have channels. Each appears as soon as it is loaded, at its place in a fixed order.
    const ObservableCollection<Group>& Groups() const { return *groups_; }
    /// The container with the background picture of the page, which is the first one that was loaded; null before.
    const std::shared_ptr<TavuNet::TavuContainer>& Art() const { return art_; }
    bool HasFilters(const Group& group) const { return &group == sourceGroups_.back().get(); }

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnResumedState() override;

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
    void SetBreadcrumbs() override;

private:
    ListModel* GroupList() const { return groups_.get(); }
    Async::Task<> LoadGroupAsync(std::shared_ptr<Group> group, std::stop_token run);
    void Show(Group& group, std::shared_ptr<TavuNet::TavuContainer> container);

    const std::vector<std::shared_ptr<Group>> sourceGroups_;
    const std::shared_ptr<ObservableCollection<Group>> groups_ = Async::Make<ObservableCollection<Group>>();
    TavuNet::TavuClient::Pointer client_;
    std::shared_ptr<TavuNet::TavuContainer> art_;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
