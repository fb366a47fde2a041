#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Scope.h>

#include <vector>

namespace Tavu {

/// The items that the user has selected in a list, in the order of their selection; a range is in the order of the
/// list. The page's data and the view share one selection, and each may change it. Objects are compared by identity.
/// Main thread only.
class SelectedItems : public ObservableCollection<BindableBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    bool Contains(const BindableBase& object) const { return RowOf(object) >= 0; }
    /// Adds an object, as the menu of a tile does to begin a selection.
    Q_INVOKABLE void Select(Tavu::BindableBase* object);
    Q_INVOKABLE void Clear();
    /// Selects the object, or deselects it.
    void Toggle(BindableBase& object);
    /// Selects the rows from `first` to `last` of a list, in this order, also when one of them was selected before.
    /// Rows that a long list has not loaded yet are loaded first, and selected then. A selection that is cleared
    /// meanwhile ends that: 50,000 films take half a minute. When they cannot be loaded, nothing is selected any more.
    void SelectRows(ListModel& list, int first, int last);
    /// Waits until `SelectRows` has selected all rows. Canceled when the selection is cleared or changed instead.
    Async::Task<> WaitUntilCompleteAsync();
    void Deselect(const std::vector<BindableBase*>& objects);

private:
    /// False when others are not loaded yet.
    bool SelectLoadedRows(const ListModel& list, int first, int last);
    Async::Task<> LoadAndSelectAsync(std::shared_ptr<ListModel> list, QPersistentModelIndex first,
                                     QPersistentModelIndex last, std::stop_token token);
    void EndLoad();
    int RowOf(const BindableBase& object) const;

    Async::Latest load_{Token()};
    std::optional<Async::Task<>> loading_;
};

}  // namespace Tavu
