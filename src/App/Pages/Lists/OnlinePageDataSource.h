#pragma once

#include "SimpleIncrementalLoadingPageDataSource.h"

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Popups/ModelessMessage.h>

namespace Tavu {

struct OnlinePageState : PageDataSourceState {
    TavuNet::TavuContainerState items;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Items", items);
    }
};

/// The data of the pages for online content: a list of the account or of a server, or a message that says why it is
/// empty.
class OnlinePageDataSource : public SimpleIncrementalLoadingPageDataSource<DetailedItemDataSourceBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ModelessMessageDataSource* modelessMessage READ Message NOTIFY modelessMessageChanged)
    // With another filter, an empty list may have items.
    Q_PROPERTY(bool isFiltered READ IsFiltered NOTIFY modelessMessageChanged)

public:
    using State = OnlinePageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    /// Null when there is nothing to say.
    const std::shared_ptr<ModelessMessageDataSource>& ModelessMessage() const { return modelessMessage_; }

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;

    /// Opens the item of a tile.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);

signals:
    void modelessMessageChanged();

protected:
    /// `emptyText` is the resource key of the message for an empty list.
    OnlinePageDataSource(NavigationPage page, const char* emptyText);

    std::shared_ptr<DetailedItemDataSourceBase> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) override;
    void SetBreadcrumbs() override;
    virtual bool IsFiltered() const { return false; }

private:
    ModelessMessageDataSource* Message() const { return modelessMessage_.get(); }
    void SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message);
    void OnListAtRest();

    const NavigationPage page_;
    const char* const emptyText_;
    std::shared_ptr<ModelessMessageDataSource> modelessMessage_;
};

}  // namespace Tavu
