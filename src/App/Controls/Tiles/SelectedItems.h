#pragma once

#include <App/Binding/ObservableCollection.h>

namespace Tavu {

/// The items that the user has selected in a list, in the order of their selection. The page's data and the view share
/// one selection, and each may change it. Objects are compared by identity. Main thread only.
class SelectedItems : public ObservableCollection<BindableBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    bool Contains(const BindableBase& object) const { return RowOf(object) >= 0; }
    /// Adds an object, as the menu of a tile does to begin a selection.
    Q_INVOKABLE void Select(Tavu::BindableBase* object);
    Q_INVOKABLE void Clear() { ObservableCollection::Clear(); }
    /// Selects the object, or deselects it.
    void Toggle(BindableBase& object);

private:
    int RowOf(const BindableBase& object) const;
};

}  // namespace Tavu
