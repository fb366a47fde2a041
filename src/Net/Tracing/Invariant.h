#pragma once

#include <source_location>
#include <string_view>

namespace TavuNet::Invariant {

/// The soft assertion: a false condition becomes a warning in the log and a crash-report message, and the program goes
/// on. A place reports once in a run, since a server may send thousands of such things. Say in `message` what was
/// expected.
void Assert(bool condition, std::string_view message = {},
            std::source_location location = std::source_location::current());

}  // namespace TavuNet::Invariant
