#include "PlayQueueEntries.h"

#include <QHash>

namespace Tavu {

using namespace TavuNet;

QString ToEntries(const TavuContainer::Items& items) {
    QStringList entries;
    for (const auto& item : items) entries << item->Get("playQueueItemID") + ' ' + item->Get("ratingKey");
    return entries.join(',');
}

bool IsSameQueue(const QString& knownEntries, const TavuContainer::Items& part) {
    QHash<QString, QString> known;
    for (const QString& entry : knownEntries.split(',', Qt::SkipEmptyParts))
        known.insert(entry.section(' ', 0, 0), entry.section(' ', 1));
    bool isKnown = known.isEmpty() || part.empty();
    for (const auto& item : part) {
        const auto entry = known.constFind(item->Get("playQueueItemID"));
        if (entry == known.cend()) continue;
        if (*entry != item->Get("ratingKey")) return false;
        isKnown = true;
    }
    return isKnown;
}

}  // namespace Tavu
