#pragma once

#include "ListModel.h"

#include <algorithm>
#include <concepts>
#include <memory>
#include <utility>
#include <vector>

namespace Tavu {

/// A list model that emits one signal for each change, however many rows that has, and names only the rows that
/// changed. `Base` is for lists with signals of their own, which a template cannot declare.
template <class T, std::derived_from<ListModel> Base = ListModel>
class ObservableCollection : public Base {
public:
    using Pointer = std::shared_ptr<T>;

    using Base::Base;

    int Count() const override { return int(rows_.size()); }
    BindableBase* ObjectAt(int row) const override { return rows_.at(std::size_t(row)).get(); }
    void RemoveItem(int row) override { Remove(row); }

    const Pointer& operator[](int row) const { return rows_.at(std::size_t(row)); }
    auto begin() const { return rows_.begin(); }
    auto end() const { return rows_.end(); }
    bool IsEmpty() const { return rows_.empty(); }

    void Append(Pointer object) { Insert(Count(), {std::move(object)}); }
    void Append(std::vector<Pointer> objects) { Insert(Count(), std::move(objects)); }
    void Insert(int row, std::vector<Pointer> objects) {
        if (objects.empty()) return;
        this->beginInsertRows({}, row, row + int(objects.size()) - 1);
        rows_.insert(rows_.begin() + row, std::make_move_iterator(objects.begin()),
                     std::make_move_iterator(objects.end()));
        this->endInsertRows();
    }
    void Replace(int row, Pointer object) {
        const Pointer replaced = std::exchange(rows_.at(std::size_t(row)), std::move(object));
        emit this->dataChanged(this->index(row), this->index(row));
    }
    void Move(int from, int to) {
        if (from == to) return;
        this->beginMoveRows({}, from, from, {}, to > from ? to + 1 : to);
        const auto first = rows_.begin();
        if (to > from) std::rotate(first + from, first + from + 1, first + to + 1);
        else std::rotate(first + to, first + from, first + from + 1);
        this->endMoveRows();
    }
    void Remove(int row, int count = 1) {
        if (count <= 0) return;
        this->beginRemoveRows({}, row, row + count - 1);
        const auto first = rows_.begin() + row;
        const std::vector<Pointer> removed(std::make_move_iterator(first), std::make_move_iterator(first + count));
        rows_.erase(first, first + count);
        this->endRemoveRows();  // views drop the objects before they are destroyed
    }
    template <class Predicate>
    void RemoveAll(const Predicate& isUnwanted) {
        for (int end = Count(); end > 0; --end) {
            int begin = end;
            while (begin > 0 && isUnwanted(std::as_const(*rows_[std::size_t(begin - 1)]))) --begin;
            Remove(begin, end - begin);
            end = std::max(begin, 1);
        }
    }
    void Clear() {
        if (rows_.empty()) return;
        this->beginResetModel();
        const auto removed = std::exchange(rows_, {});
        this->endResetModel();
    }

private:
    std::vector<Pointer> rows_;
};

}  // namespace Tavu
