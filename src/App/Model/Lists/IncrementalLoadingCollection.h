#pragma once

#include "IncrementalLoadingList.h"
#include "ItemRows.h"

namespace Tavu {

/// A list that fetches its items while people scroll, and shows each as a `T`:
///
///     const auto films = Async::Make<IncrementalLoadingCollection<FilmTile>>(
///         [](const auto& item) { return Async::Make<FilmTile>(item); });
///     films->Show(Async::Make<IncrementalLoadingContainer>(client, "/library/sections/1/all"));
template <class T>
class IncrementalLoadingCollection : public ObservableCollection<T, IncrementalLoadingList> {
public:
    using Factory = std::function<std::shared_ptr<T>(const std::shared_ptr<TavuNet::TavuItem>&)>;

    /// It stops fetching when it has `maxItems`; 0 is no limit.
    explicit IncrementalLoadingCollection(Factory factory, int maxItems = 0)
        : ObservableCollection<T, IncrementalLoadingList>(maxItems), factory_(std::move(factory)) {}

    void RemoveItem(int row) override { IncrementalLoadingList::RemoveItem(row); }

private:
    void AppendItems(const TavuNet::TavuContainer::Items& items) override {
        std::vector<std::shared_ptr<T>> rows;
        rows.reserve(items.size());
        for (const auto& item : items) rows.push_back(factory_(item));
        this->Append(std::move(rows));
    }
    void RemoveItems() override { this->Clear(); }
    void RemoveRow(int row) override { this->Remove(row); }
    void ReplaceItems(const TavuNet::TavuContainer::Items& items) override {
        SmartRefresh(*this, items, MergeItems(factory_));
    }

    const Factory factory_;
};

}  // namespace Tavu
