#include "SelectedItems.h"

namespace Tavu {

void SelectedItems::Select(BindableBase* object) {
    if (object && !Contains(*object)) Toggle(*object);
}

void SelectedItems::Toggle(BindableBase& object) {
    if (const int row = RowOf(object); row >= 0) Remove(row);
    else Append(Pointer(std::const_pointer_cast<void>(object.KeepAlive()), &object));
}

int SelectedItems::RowOf(const BindableBase& object) const {
    const auto found = std::ranges::find(*this, &object, &Pointer::get);
    return found == end() ? -1 : int(found - begin());
}

}  // namespace Tavu
