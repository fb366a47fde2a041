#include "SensitiveLogDataObfuscator.h"

#include <algorithm>
#include <string_view>

namespace TavuNet::SensitiveLogDataObfuscator {

namespace {

constexpr std::string_view mask = "xxxxxxxxxxxxxxxxxxxx";

/// Where the token that begins at `begin` is over.
std::size_t EndOfToken(std::string_view text, std::size_t begin) {
    const std::size_t end = std::min(text.find_first_of("& \t\r\n\v\f\"'<,;", begin), text.size());
    const std::size_t escapedAmpersand = text.substr(begin, end - begin).find("%26");
    return escapedAmpersand == std::string_view::npos ? end : begin + escapedAmpersand;
}

std::string ObscurePattern(std::string text, std::string_view pattern) {
    std::size_t found = text.find(pattern);
    if (found == std::string::npos) return text;

    std::string masked;
    std::size_t rest = 0;
    for (; found != std::string::npos; found = text.find(pattern, rest)) {
        std::size_t token = found + pattern.size();
        if (text[token] == '"' || text[token] == '\'') ++token;  // token="…"
        masked.append(text, rest, token - rest).append(mask);
        rest = EndOfToken(text, token);
    }
    return masked.append(text, rest);
}

}  // namespace

std::string Obscure(std::string text) {
    for (const std::string_view pattern : {"X-Tavu-Token=", "X-Tavu-Token%3D", "Token: "})  // address, escaped, header
        text = ObscurePattern(std::move(text), pattern);
    return text;
}

}  // namespace TavuNet::SensitiveLogDataObfuscator
