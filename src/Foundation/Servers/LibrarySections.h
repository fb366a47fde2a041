#pragma once

#include <Net/Model/TavuContainer.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// The sections of the primary server's library, as the menu shows them. Main thread only.
class LibrarySections : public Platform::ProcessWide<LibrarySections> {
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    /// Null until they are loaded.
    const Container& Get() const { return container_; }
    void Set(Container container) { container_ = std::move(container); }

    /// The section with this UUID; null when it is not known, and always in a process without a menu.
    static std::shared_ptr<TavuNet::TavuItem> Find(const QString& uuid);

private:
    Container container_;
};

}  // namespace Tavu
