#include "SensitiveLogDataObfuscator.h"

#include <QLatin1StringView>

#include <algorithm>
#include <string_view>

namespace TavuNet::SensitiveLogDataObfuscator {

namespace {

constexpr std::string_view mask = "xxxxxxxxxxxxxxxxxxxx";

/// The delimiters around the value of a parameter: in an address, in an address that is itself a parameter, and in one
/// inside that.
struct Escaping {
    std::string_view equals, ampersand;
};
constexpr Escaping escapings[] = {{"=", "&"}, {"%3D", "%26"}, {"%253D", "%2526"}};

bool IsSame(std::string_view a, std::string_view b) {
    return QLatin1StringView(a).compare(QLatin1StringView(b), Qt::CaseInsensitive) == 0;
}

/// "X-Tavu-Token", "queryToken", "password" and the like at the end of `text`.
bool EndsWithSecretName(std::string_view text) {
    return std::ranges::any_of(std::initializer_list<std::string_view>{"token", "password", "cookies"}, [&](auto name) {
        return text.size() >= name.size() && IsSame(text.substr(text.size() - name.size()), name);
    });
}

/// Where the secret begins and ends whose name ends at `place`; zeros when there is none.
std::pair<std::size_t, std::size_t> FindSecret(std::string_view text, std::size_t place) {
    std::size_t begin = 0;
    std::size_t level = 0;
    if (text.substr(0, place).ends_with("Token") && text.substr(place).starts_with(": ")) {  // a header
        begin = place + 2;
    } else {
        const auto isHere = [&](const Escaping& e) { return IsSame(text.substr(place, e.equals.size()), e.equals); };
        const auto found = std::ranges::find_if(escapings, isHere);
        if (found == std::end(escapings) || !EndsWithSecretName(text.substr(0, place))) return {};
        begin = place + found->equals.size();
        level = found - escapings;
    }
    if (begin < text.size() && (text[begin] == '"' || text[begin] == '\'')) ++begin;  // token="…"
    std::size_t end = std::min(text.find_first_of("& \t\r\n\v\f\"'<,;", begin), text.size());
    for (std::size_t i = 1; i <= level; ++i) end = std::min(end, text.find(escapings[i].ampersand, begin));
    return {begin, end};
}

}  // namespace

std::string Obscure(std::string text) {
    constexpr auto separators = "=%:";
    std::string masked;
    std::size_t rest = 0;
    for (std::size_t place = text.find_first_of(separators); place != std::string::npos;) {
        const auto [begin, end] = FindSecret(text, place);
        if (begin) {
            masked.append(text, rest, begin - rest).append(mask);
            rest = end;
        }
        place = text.find_first_of(separators, std::max(place + 1, rest));
    }
    if (!rest) return text;
    return masked.append(text, rest);
}

}  // namespace TavuNet::SensitiveLogDataObfuscator
