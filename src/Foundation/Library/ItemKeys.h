#pragma once

#include <Net/Model/TavuItem.h>

/// Compares items that come from different documents.
namespace Tavu {

/// The server and the item's address there. The complete URL would not do: it changes with the connection to the
/// server, and with its token.
using ItemKey = std::pair<QString, QString>;
ItemKey KeyOf(const TavuNet::TavuItem& item);
/// Empty without an item.
ItemKey KeyOf(const std::shared_ptr<TavuNet::TavuItem>& item);

/// True for a season or an episode of a show, and for an album or a song of an artist.
bool IsPartOf(const TavuNet::TavuItem& item, const TavuNet::TavuItem& whole);
/// True for the deleted item itself and its parts.
bool IsGoneWith(const TavuNet::TavuItem& item, const TavuNet::TavuItem& deleted);

}  // namespace Tavu
