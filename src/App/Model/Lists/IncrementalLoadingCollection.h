#pragma once

#include "IncrementalLoadingList.h"

#include <App/Model/Base/ObservableCollection.h>

namespace Tavu {

/// A list that fetches its items while people scroll. Where they come from is said by the classes that derive from it;
/// `IncrementalLoadingContainer` asks a server. Main thread only.
template <class T>
class IncrementalLoadingCollection : public ObservableCollection<T, IncrementalLoadingList> {
public:
    using Pointer = std::shared_ptr<T>;

    /// `maxItems` is the most that it fetches; 0 is no limit.
    explicit IncrementalLoadingCollection(int maxItems = 0)
        : ObservableCollection<T, IncrementalLoadingList>(maxItems) {}

    /// Empties the list, which then begins again.
    void Clear() {
        ObservableCollection<T, IncrementalLoadingList>::Clear();
        this->StartOver();
    }

protected:
    /// Brings the next items, `count` or about as many; none when there are no more. When it fails, it has changed
    /// nothing, so that the next call fetches the same.
    virtual Async::Task<std::vector<Pointer>> FetchItemsAsync(int count, std::stop_token token) = 0;

private:
    Async::Task<> AppendItemsAsync(int count, std::stop_token token) override {
        auto items = co_await FetchItemsAsync(count, token);
        if (items.empty()) this->SetIsComplete(true);
        this->Append(std::move(items));
    }
};

}  // namespace Tavu
