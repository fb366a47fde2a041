#pragma once

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// The entries of a queue that a server keeps, each with its number and its item: "1024 55,1025 56".
QString ToEntries(const TavuNet::TavuContainer::Items& items);

/// Whether what a server sends under the number of a known queue is a part of that queue still. A server that was
/// restarted has lost its queues and numbers new ones from the beginning, their entries, too: somebody else's may have
/// the number by now. But an entry never becomes another item, and no part is without any known entry. Of a long queue,
/// that holds for the part around a known entry. Always true when nothing is known or nothing is left.
bool IsSameQueue(const QString& knownEntries, const TavuNet::TavuContainer::Items& part);

}  // namespace Tavu
