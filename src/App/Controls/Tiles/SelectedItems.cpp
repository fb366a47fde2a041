#include "SelectedItems.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <unordered_set>

namespace Tavu {

namespace {

template <class Object>
std::shared_ptr<Object> Share(Object& object) {
    return {std::const_pointer_cast<void>(object.KeepAlive()), &object};
}

}  // namespace

void SelectedItems::Select(BindableBase* object) {
    if (object && !Contains(*object)) Toggle(*object);
}

void SelectedItems::Clear() {
    EndLoad();
    ObservableCollection::Clear();
}

void SelectedItems::Toggle(BindableBase& object) {
    EndLoad();  // or a row that the user deselects now would be selected again
    if (const int row = RowOf(object); row >= 0) Remove(row);
    else Append(Share(object));
}

void SelectedItems::SelectRows(ListModel& list, int first, int last) {
    EndLoad();
    if (!SelectLoadedRows(list, first, last))
        TavuNet::LogExceptionIfFaulted(
            loading_.emplace(LoadAndSelectAsync(Share(list), list.index(first), list.index(last), load_.Begin())));
}

Async::Task<> SelectedItems::WaitUntilCompleteAsync() {
    if (loading_) co_await *loading_;
}

void SelectedItems::EndLoad() {
    loading_.reset();
    load_.End();
}

bool SelectedItems::SelectLoadedRows(const ListModel& list, int first, int last) {
    std::unordered_set<const BindableBase*> selected;
    for (const Pointer& object : *this) selected.insert(object.get());
    std::vector<Pointer> added;
    bool areAllLoaded = true;
    for (int row = first; row <= last; ++row) {
        BindableBase* object = list.IsLoaded(row) ? list.ObjectAt(row) : nullptr;
        if (!object) areAllLoaded = false;
        else if (selected.insert(object).second) added.push_back(Share(*object));
        else if (!added.empty()) Insert(RowOf(*object), std::exchange(added, {}));
    }
    Append(std::move(added));
    return areAllLoaded;
}

Async::Task<> SelectedItems::LoadAndSelectAsync(std::shared_ptr<ListModel> list, QPersistentModelIndex first,
                                                QPersistentModelIndex last, std::stop_token token) {
    const bool isWholeList = first.row() == 0 && last.row() == list->Count() - 1;
    co_await list->LoadRowsAsync(first.row(), last.row(), token);
    // The server may have more items by now, which belong to the whole list, too.
    for (int end = last.row(); isWholeList && end < list->Count() - 1;) {
        end = list->Count() - 1;
        co_await list->LoadRowsAsync(0, end, token);
    }
    // The server may have fewer items by now. Without its ends, a range keeps what it has got.
    bool isComplete = true;
    if (isWholeList) isComplete = SelectLoadedRows(*list, 0, list->Count() - 1);
    else if (first.isValid() && last.isValid()) isComplete = SelectLoadedRows(*list, first.row(), last.row());
    if (isComplete) co_return;
    Clear();  // or commands would take a part for the whole
    throw Async::OperationCanceled();
}

void SelectedItems::Deselect(const std::vector<BindableBase*>& objects) {
    const std::unordered_set<const BindableBase*> unwanted(objects.begin(), objects.end());
    RemoveAll([&](const BindableBase& object) { return unwanted.contains(&object); });
}

int SelectedItems::RowOf(const BindableBase& object) const {
    const auto found = std::ranges::find(*this, &object, &Pointer::get);
    return found == end() ? -1 : int(found - begin());
}

}  // namespace Tavu
