#include "LibrarySections.h"

namespace Tavu {

std::shared_ptr<TavuNet::TavuItem> LibrarySections::Find(const QString& uuid) {
    const auto* known = Current();
    if (!known || !known->container_ || uuid.isEmpty()) return nullptr;
    const auto& sections = known->container_->Children();
    const auto found =
        std::ranges::find(sections, uuid, [](const auto& section) { return section->LibrarySectionUuid(); });
    return found == sections.end() ? nullptr : *found;
}

}  // namespace Tavu
