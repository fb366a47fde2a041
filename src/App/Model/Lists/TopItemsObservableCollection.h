#pragma once

#include "SmartRefresh.h"

namespace Tavu {

/// The first rows of another list, as they change.
template <class T>
class TopItemsObservableCollection : public ObservableCollection<T> {
public:
    template <class Base>
    TopItemsObservableCollection(const ObservableCollection<T, Base>& source, int count) {
        const auto follow = [this, &source, count] {
            using Pointer = std::shared_ptr<T>;
            const std::vector<Pointer> top(source.begin(), source.begin() + std::min(count, source.Count()));
            if (std::ranges::equal(top, *this)) return;
            SmartRefresh(*this, top,
                         Merge{
                             .key = [](const Pointer& row) { return static_cast<const T*>(row.get()); },
                             .rowKey = [](const T& row) { return &row; },
                             .make = [](const Pointer& row) { return row; },
                             .update = [](const T&, const Pointer&) {},
                         });
        };
        QObject::connect(&source, &QAbstractItemModel::rowsInserted, this, follow);
        QObject::connect(&source, &QAbstractItemModel::rowsRemoved, this, follow);
        QObject::connect(&source, &QAbstractItemModel::rowsMoved, this, follow);
        QObject::connect(&source, &QAbstractItemModel::dataChanged, this, follow);
        QObject::connect(&source, &QAbstractItemModel::modelReset, this, follow);
        follow();
    }
};

}  // namespace Tavu
