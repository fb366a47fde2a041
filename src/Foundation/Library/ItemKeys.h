#pragma once

#include <Net/Model/TavuItem.h>

/// Which item it is, whatever document it came in.
namespace Tavu {

/// Server and address. No complete address: that changes with the way to the server, and with its token.
using ItemKey = std::pair<QString, QString>;
ItemKey KeyOf(const TavuNet::TavuItem& item);
/// Empty without an item.
ItemKey KeyOf(const std::shared_ptr<TavuNet::TavuItem>& item);

/// A season or an episode of a show, an album or a song of an artist.
bool IsPartOf(const TavuNet::TavuItem& item, const TavuNet::TavuItem& whole);
/// It is the deleted item or a part of it.
bool IsGoneWith(const TavuNet::TavuItem& item, const TavuNet::TavuItem& deleted);

}  // namespace Tavu
