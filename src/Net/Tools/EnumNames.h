#pragma once

#include <QFlags>

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>
#include <string_view>

/// The names of enumerators as they stand in the code: for messages, and to read them where servers and saved files
/// write them. Knows the values from 0 to 63 and those of a single bit.
namespace TavuNet {

namespace Detail {

/// Empty when `value` has no name; the compiler then writes "(TavuNet::MediaType)17".
template <auto value>
consteval std::string_view EnumeratorName() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_suffix(1);
    text.remove_prefix(text.find("value = ") + 8);
    return text.starts_with('(') ? std::string_view() : text.substr(text.rfind(':') + 1);
}

constexpr char ToLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

consteval std::uint32_t NamedValue(std::size_t index) {
    return static_cast<std::uint32_t>(index < 64 ? index : std::uint64_t(1) << (index - 64 + 6));
}

template <class Enum>
struct EnumTable {
    struct Entry {
        Enum value;
        std::string_view name;
    };

    template <std::size_t... indices>
    static consteval auto Make(std::index_sequence<indices...>) {
        return std::array{
            Entry{static_cast<Enum>(NamedValue(indices)), EnumeratorName<static_cast<Enum>(NamedValue(indices))>()}...};
    }
    static constexpr auto entries = Make(std::make_index_sequence<64 + 26>());
};

}  // namespace Detail

/// Empty for a value without a name.
template <class Enum>
constexpr std::string_view EnumName(Enum value) {
    const auto& entries = Detail::EnumTable<Enum>::entries;
    const auto entry = std::ranges::find(entries, value, &Detail::EnumTable<Enum>::Entry::value);
    return entry == entries.end() ? std::string_view() : entry->name;
}

/// From a name, in whichever case, or from the number of a value.
template <class Enum>
std::optional<Enum> ParseEnum(std::string_view text) {
    std::underlying_type_t<Enum> number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc() && end == text.data() + text.size()) return static_cast<Enum>(number);
    const auto isNamed = [&](const auto& entry) {
        return !text.empty() && std::ranges::equal(entry.name, text, {}, &Detail::ToLower, &Detail::ToLower);
    };
    const auto& entries = Detail::EnumTable<Enum>::entries;
    const auto entry = std::ranges::find_if(entries, isNamed);
    return entry == entries.end() ? std::nullopt : std::optional(entry->value);
}

}  // namespace TavuNet
