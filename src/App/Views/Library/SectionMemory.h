#pragma once

#include <Net/Devices/TavuServer.h>

namespace TavuNet {
class TavuItem;
}

namespace Tavu {

/// What the user chose in a section the last time. It is kept with the section's server, so that the next visit begins
/// where this one ends. Main thread only.
class SectionMemory {
public:
    static constexpr char ViewType[] = "ViewType";
    static constexpr char MetadataType[] = "MetadataType";
    static constexpr char SortField[] = "SortField";
    static constexpr char EnabledFilterFields[] = "EnabledFilterFields";
    static constexpr char ActivePivotName[] = "ActivePivotName";

    /// Remembers nothing for a section whose server nobody knows.
    explicit SectionMemory(const TavuNet::TavuItem& section);

    /// Empty when there is nothing.
    QString Get(const char* name) const;
    /// An empty value forgets it.
    void Set(std::initializer_list<std::pair<const char*, QString>> values) const;

private:
    std::string MakeName(const char* name) const;

    std::shared_ptr<TavuNet::TavuServer> server_;
    std::string uuid_;
};

}  // namespace Tavu
