#pragma once

#include <QByteArray>
#include <QString>
#include <QUrl>

#include <fmt/format.h>

/// Lets {fmt} write Qt's texts: `fmt::format("{0} opened {1}", name, url)`. Addresses are written as given, tokens
/// included; the log masks them.
namespace Platform {

template <class T>
concept QtText = std::is_same_v<T, QString> || std::is_same_v<T, QStringView> || std::is_same_v<T, QByteArray> ||
                 std::is_same_v<T, QUrl> || std::is_same_v<T, QLatin1StringView>;

inline std::string_view Utf8(const QByteArray& text) { return {text.data(), static_cast<std::size_t>(text.size())}; }

}  // namespace Platform

template <Platform::QtText Text>
struct fmt::formatter<Text> : fmt::formatter<std::string_view> {
    template <class Context>
    auto format(const Text& text, Context& context) const {
        QByteArray utf8;
        if constexpr (std::is_same_v<Text, QByteArray>) utf8 = text;
        else if constexpr (std::is_same_v<Text, QUrl>) utf8 = text.toEncoded();
        else if constexpr (std::is_same_v<Text, QLatin1StringView>) utf8 = QString(text).toUtf8();
        else utf8 = text.toUtf8();
        return fmt::formatter<std::string_view>::format(Platform::Utf8(utf8), context);
    }
};
