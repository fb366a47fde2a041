#include "ItemRows.h"

namespace Tavu {

int GetMatchingRow(const ListModel& rows, const TavuNet::TavuItem& item) {
    const ItemKey key = KeyOf(item);
    for (int row = 0; row < rows.Count(); ++row) {
        const auto* shown = dynamic_cast<const ITavuItemDataSource*>(rows.ExistingObjectAt(row));
        if (shown && KeyOf(shown->Item()) == key) return row;
    }
    return -1;
}

}  // namespace Tavu
