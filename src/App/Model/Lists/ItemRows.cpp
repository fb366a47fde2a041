#include "ItemRows.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

ItemKey KeyOf(const TavuNet::TavuItem& item) {
    const auto& client = item.Client();
    if (!client) return {{}, item.Address()};
    const QString& device = client->DeviceId();
    return {device.isEmpty() ? client->Address().toString() : device, item.Address()};
}

ItemKey KeyOf(const std::shared_ptr<TavuNet::TavuItem>& item) { return item ? KeyOf(*item) : ItemKey(); }

int GetMatchingRow(const ListModel& rows, const TavuNet::TavuItem& item) {
    const ItemKey key = KeyOf(item);
    for (int row = 0; row < rows.Count(); ++row) {
        const auto* shown = dynamic_cast<const ITavuItemDataSource*>(rows.ExistingObjectAt(row));
        if (shown && KeyOf(shown->Item()) == key) return row;
    }
    return -1;
}

}  // namespace Tavu
