#include "ItemKeys.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

using TavuNet::TavuItem;

ItemKey KeyOf(const TavuItem& item) {
    const QString address = item.Address();
    const auto& client = item.Client();
    // Items in the lists of the account service have a complete address, which may lead to any server and identifies
    // them alone.
    if (!client || TavuNet::PathHasScheme(address)) return {{}, address};
    const QString& device = client->DeviceId();
    return {device.isEmpty() ? client->Address().toString() : device, address};
}

ItemKey KeyOf(const std::shared_ptr<TavuItem>& item) { return item ? KeyOf(*item) : ItemKey(); }

bool IsPartOf(const TavuItem& item, const TavuItem& whole) {
    const QString key = whole.Get("ratingKey");
    if (key.isEmpty() || (item.Get("parentRatingKey") != key && item.Get("grandparentRatingKey") != key)) return false;
    // Copies on this device come from many servers, which the beginning of their addresses names.
    const auto placeOf = [](const TavuItem& any) {
        const auto [server, address] = KeyOf(any);
        return std::pair(server, address.section("/library/metadata/", 0, 0));
    };
    return placeOf(item) == placeOf(whole);
}

bool IsGoneWith(const TavuItem& item, const TavuItem& deleted) {
    return KeyOf(item) == KeyOf(deleted) || IsPartOf(item, deleted);
}

}  // namespace Tavu
