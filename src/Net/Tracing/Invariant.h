#pragma once

#include <source_location>
#include <string_view>

namespace TavuNet::Invariant {

/// The soft assertion: a false condition becomes a warning in the log and a crash-report message, and the program goes
/// on. Each place in the code reports once in a run, since a server's data may violate it thousands of times. Say in
/// `message` what was expected.
void Assert(bool condition, std::string_view message = {},
            std::source_location location = std::source_location::current());

}  // namespace TavuNet::Invariant
