#pragma once

#include <optional>
#include <string_view>
#include <utility>

namespace TavuNet {

/// A whole number in any form that other players write: " 1,200 ", "+12", "12-", "(12)", "12.0" and "1.2e1".
std::optional<long long> ParseLenientInteger(std::string_view text);

/// The same for any integer type; none for a number out of its range.
template <class Integer>
std::optional<Integer> ParseLenient(std::string_view text) {
    const auto number = ParseLenientInteger(text);
    return number && std::in_range<Integer>(*number) ? std::optional(static_cast<Integer>(*number)) : std::nullopt;
}

}  // namespace TavuNet
