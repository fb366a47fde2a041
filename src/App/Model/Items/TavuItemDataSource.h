#pragma once

#include "ITavuItemDataSource.h"

#include <App/Binding/BindableBase.h>

namespace Tavu {

/// Base of every row and tile that shows one item. Two are equal when their items are. Main thread only.
class TavuItemDataSource : public BindableBase, public ITavuItemDataSource {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit TavuItemDataSource(std::shared_ptr<TavuNet::TavuItem> item = nullptr) : item_(std::move(item)) {}

    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    /// Replaces the item, as after a refresh, and announces the change.
    void SetItem(std::shared_ptr<TavuNet::TavuItem> item);

    /// Shows the item that the page was opened with.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    void OnPropertiesChanged() override { BindableBase::OnPropertiesChanged(); }

    bool operator==(const TavuItemDataSource& other) const;

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
};

}  // namespace Tavu
