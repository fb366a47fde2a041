#pragma once

#include <QByteArrayView>

#include <array>
#include <optional>

namespace TavuNet {

/// The methods that we send and understand.
enum class HttpVerb { Get, Post, Put, Delete, Head, Options };

namespace Detail {
inline constexpr std::array httpMethods{"GET", "POST", "PUT", "DELETE", "HEAD", "OPTIONS"};
}

/// "GET"
inline const char* ToText(HttpVerb verb) { return Detail::httpMethods.at(static_cast<std::size_t>(verb)); }

/// None for any other text, "get" included, since methods are case-sensitive.
inline std::optional<HttpVerb> ParseHttpVerb(QByteArrayView method) {
    for (std::size_t i = 0; i < Detail::httpMethods.size(); ++i)
        if (method == Detail::httpMethods[i]) return HttpVerb(i);
    return std::nullopt;
}

}  // namespace TavuNet
