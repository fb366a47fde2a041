#pragma once

#include <QFlags>
#include <QStringList>

#include <algorithm>
#include <array>
#include <charconv>
#include <functional>
#include <optional>

/// The names of enumerators in the code, for messages and for the texts of servers and files that contain these names.
/// Works for the values from 0 to 63 and for all single bits.
namespace TavuNet {

namespace Detail {

/// Empty for a value without a name, for which the compiler writes "(TavuNet::MediaType)17".
template <auto value>
consteval std::string_view EnumeratorName() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_suffix(1);
    text.remove_prefix(text.find("value = ") + 8);
    return text.starts_with('(') ? std::string_view() : text.substr(text.rfind(':') + 1);
}

template <class Enum>
struct Enumerator {
    Enum value;
    std::string_view name;
};

template <class Enum, std::size_t... indices>
consteval auto MakeEnumerators(std::index_sequence<indices...>) {
    constexpr auto value = [](std::size_t index) {
        return static_cast<Enum>(static_cast<std::uint32_t>(index < 64 ? index : std::uint64_t(1) << (index - 58)));
    };
    return std::array{Enumerator<Enum>{value(indices), EnumeratorName<value(indices)>()}...};
}

template <class Enum>
inline constexpr auto enumerators = MakeEnumerators<Enum>(std::make_index_sequence<64 + 26>());

}  // namespace Detail

/// Empty for a value without a name.
template <class Enum>
std::string_view EnumName(Enum value) {
    const auto found = std::ranges::find(Detail::enumerators<Enum>, value, &Detail::Enumerator<Enum>::value);
    return found == Detail::enumerators<Enum>.end() ? std::string_view() : found->name;
}

/// Parses the name of an enumerator, ignoring case, or its number.
template <class Enum>
std::optional<Enum> ParseEnum(std::string_view text) {
    std::underlying_type_t<Enum> number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc() && end == text.data() + text.size()) return static_cast<Enum>(number);
    for (const auto& [value, name] : Detail::enumerators<Enum>)
        if (!text.empty() && QLatin1StringView(text).compare(QLatin1StringView(name), Qt::CaseInsensitive) == 0)
            return value;
    return std::nullopt;
}

/// Parses "name,name", leaving out unknown names. `transform` converts a name in the text to the name in the code.
template <class Enum>
QFlags<Enum> ToFlags(const QString& text, const std::function<QString(const QString&)>& transform = {}) {
    QFlags<Enum> flags;
    for (const QString& name : text.split(','))
        if (const auto flag = ParseEnum<Enum>((transform ? transform(name) : name).trimmed().toStdString()))
            flags |= *flag;
    return flags;
}

}  // namespace TavuNet
