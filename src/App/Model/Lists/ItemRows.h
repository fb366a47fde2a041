#pragma once

#include "SmartRefresh.h"

#include <App/Model/Items/TavuItemDataSource.h>
#include <Foundation/Library/ItemKeys.h>

/// For lists whose rows show items: finds the row that shows the same thing as a refreshed item or the item of an
/// event.
namespace Tavu {

/// `SmartRefresh(*tiles, container->Children(), MergeItems([](const auto& item) { return Async::Make<Tile>(item); }));`
template <class Make>
auto MergeItems(Make make) {
    return Merge{
        .key = [](const std::shared_ptr<TavuNet::TavuItem>& item) { return KeyOf(item); },
        .rowKey = [](const TavuItemDataSource& row) { return KeyOf(row.Item()); },
        .make = std::move(make),
        .update = [](TavuItemDataSource& row, const std::shared_ptr<TavuNet::TavuItem>& item) { row.SetItem(item); },
    };
}

/// The first row that shows `item`; -1 when there is none.
int GetMatchingRow(const ListModel& rows, const TavuNet::TavuItem& item);

template <class T, class Base>
std::shared_ptr<T> GetMatchingItem(const ObservableCollection<T, Base>& rows, const TavuNet::TavuItem& item) {
    const int row = GetMatchingRow(rows, item);
    return row < 0 ? nullptr : rows[row];
}

}  // namespace Tavu
