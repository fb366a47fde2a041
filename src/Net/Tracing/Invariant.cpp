#include "Invariant.h"

#include "TavuTrace.h"

namespace TavuNet::Invariant {

void Assert(bool condition, std::string_view message, std::source_location location) {
    if (!condition) TavuTrace::Warning("{0}: {1}", location.file_name(), message);
}

}  // namespace TavuNet::Invariant
