#pragma once

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Describes the entries of a server's queue, each by its number and that of its item: "1024 55,1025 56".
QString ToEntries(const TavuNet::TavuContainer::Items& items);

/// Whether `part`, which a server sends under the number of a known queue, still belongs to that queue. A restarted
/// server has lost its queues, and numbers new queues and entries from the beginning, so that the number may now be
/// that of another user's queue. But an entry never changes its item, and each part contains a known entry; of a long
/// queue, this is only certain for the part around a known entry. Always true when nothing is known or nothing is left.
bool IsSameQueue(const QString& knownEntries, const TavuNet::TavuContainer::Items& part);

}  // namespace Tavu
