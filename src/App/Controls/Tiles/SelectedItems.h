#pragma once

#include <App/Binding/ObservableCollection.h>

namespace Tavu {

/// What people chose in a list, in the order in which they did. The page's data and the view have the same one, and
/// each may change it. Equal objects are not the same here. Main thread only.
class SelectedItems : public ObservableCollection<BindableBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    bool Contains(const BindableBase& object) const { return RowOf(object) >= 0; }
    /// Chooses the first one, as menus offer it, or one more.
    Q_INVOKABLE void Select(Tavu::BindableBase* object);
    Q_INVOKABLE void Clear() { ObservableCollection::Clear(); }
    /// Takes it in, or out again.
    void Toggle(BindableBase& object);

private:
    int RowOf(const BindableBase& object) const;
};

}  // namespace Tavu
