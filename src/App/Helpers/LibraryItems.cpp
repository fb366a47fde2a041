#include "LibraryItems.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

using namespace TavuNet;

QString ToLibrarySectionIconGlyph(TavuItemType type) {
    switch (type) {
        case TavuItemType::MovieSection: return "film";
        case TavuItemType::ShowSection: return "tv";
        case TavuItemType::MusicSection: return "music-note-beamed";
        case TavuItemType::PhotoSection: return "image";
        default: return {};
    }
}

bool IsEligibleForOnDeck(const TavuItem& item) {
    return item.containerProperties.Find("identifier") == LibraryIdentifier && !item.IsCloudSyncItem() &&
           !item.IsExtra();
}

int RateConnectivity(const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    if (!client) return 0;
    int rating = 0;
    if (client->IsAvailable()) rating += 10'000;
    if (client->IsLocalServer()) rating += 1'000;
    const auto primary = TavuClient::FromPrimaryServer();
    if (primary && primary->DeviceId() == client->DeviceId()) rating += 100;
    // Otherwise equal servers have an order.
    const QString name = client->DeviceName().toLower();
    return name.isEmpty() ? rating : rating + name.front().unicode();
}

}  // namespace Tavu
