#pragma once

#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Pages/HomeContent.h>
#include <App/Pages/PageDataSource.h>
#include <App/Popups/ModelessMessage.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

struct MainPageState : PageDataSourceState {
    TavuNet::TavuContainerState hubs;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Hubs", hubs);
    }
};

/// The rows of the home page, as the primary server puts them together. The shell says when to load them.
class MainPageDataSource : public PageDataSource, public IHomeContent {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* hubs READ HubList CONSTANT)
    Q_PROPERTY(Tavu::ModelessMessageDataSource* modelessMessage READ ModelessMessage NOTIFY modelessMessageChanged)
    Q_PROPERTY(bool isLoading READ IsLoading NOTIFY isLoadingChanged)
    Q_PROPERTY(bool hasNothing READ HasNothing NOTIFY isLoadingChanged)

public:
    using State = MainPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    const TavuHubs& Rows() const { return *hubs_; }
    ListModel* HubList() const { return hubs_.get(); }
    std::vector<ListModel*> ItemLists() const override { return TileLists(*hubs_); }
    /// Null when there is nothing to say.
    ModelessMessageDataSource* ModelessMessage() const { return modelessMessage_.get(); }
    /// The server has yet to be found, or to answer: there are neither rows nor a message why there are none.
    bool IsLoading() const { return !container_ && !modelessMessage_; }
    /// The server has answered, but has nothing yet.
    bool HasNothing() const { return container_ && !modelessMessage_ && IsEmpty(); }

    bool IsEmpty() const override;
    void Clear() override;
    void StopWaitingForServer() override { EndAbsence(); }
    Async::Task<> RefreshStateAsync(PageRefreshReason reason) override;
    Async::Task<> RefreshStateAsync(std::stop_token) override {
        return RefreshStateAsync(PageRefreshReason::FullRefresh);
    }

    void OnNavigatedTo(NavigationMode mode) override;

signals:
    void modelessMessageChanged();
    void isLoadingChanged();

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
    void OnItemWatched(const EventManager::Item& item, int viewCount) override;
    void OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) override;
    void SetBreadcrumbs() override;

private:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    /// Shows a message when the server does not support them.
    bool CheckIfHubsAreSupported();
    Async::Task<> RefreshAsync(TavuNet::TavuClient::Pointer client, bool onlyTransient, std::stop_token run);
    void Show(const Container& container);
    Async::Task<> ShowUnsentStatesAsync(Container saved);
    void SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message);

    /// Whether the item is in a row of this kind.
    bool IsInRow(const TavuNet::TavuItem& item, bool (TavuHubDataSource::*kind)() const) const;

    const std::shared_ptr<TavuHubs> hubs_ = Async::Make<TavuHubs>();
    Container container_;  ///< the server's answer with the rows; null before the first one
    /// Something was played or watched since the rows were last asked for. When playback went on to the next episode,
    /// that one has no tile yet that could be updated.
    bool isStale_ = false;
    std::shared_ptr<ModelessMessageDataSource> modelessMessage_;
    Async::Latest run_{Token()};
};

}  // namespace Tavu
