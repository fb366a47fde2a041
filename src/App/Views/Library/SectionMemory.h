#pragma once

#include <Net/Devices/TavuServer.h>

namespace TavuNet {
class TavuItem;
}

namespace Tavu {

/// What the user chose in a section the last time, such as view type and filters. It is saved in the properties of the
/// section's server and restored at the next visit. Main thread only.
class SectionMemory {
public:
    static constexpr char ViewType[] = "ViewType";
    static constexpr char MetadataType[] = "MetadataType";
    static constexpr char SortField[] = "SortField";
    static constexpr char EnabledFilterFields[] = "EnabledFilterFields";
    static constexpr char ActivePivotName[] = "ActivePivotName";

    /// Saves nothing for a section whose server is unknown.
    explicit SectionMemory(const TavuNet::TavuItem& section);

    /// Empty when nothing is saved.
    QString Get(const char* name) const;
    /// An empty value deletes the saved one.
    void Set(std::initializer_list<std::pair<const char*, QString>> values) const;

private:
    std::string MakeName(const char* name) const;

    std::shared_ptr<TavuNet::TavuServer> server_;
    std::string uuid_;
};

}  // namespace Tavu
