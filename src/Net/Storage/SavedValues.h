#pragma once

#include <Net/Tools/EnumNames.h>
#include <Net/Tools/ProtocolText.h>
#include <Platform/Process/Format.h>

#include <QUrl>

/// Conversions between simple values and their text in saved objects.
namespace TavuNet::SavedValues {

std::string FromTime(std::chrono::milliseconds time);  ///< "PT1H30M"
std::optional<std::chrono::milliseconds> ToTime(const QString& text);

std::string FromDate(const QDateTime& date);  ///< "2014-05-01T12:30:00Z"
std::optional<QDateTime> ToDate(const QString& text);

template <class Value>
std::string ToText(const Value& value) {
    if constexpr (std::is_same_v<Value, QString> || std::is_same_v<Value, QByteArray>) return value.toStdString();
    else if constexpr (std::is_same_v<Value, QUrl>) return value.toEncoded().toStdString();
    else if constexpr (std::is_same_v<Value, std::chrono::milliseconds>) return FromTime(value);
    else if constexpr (std::is_same_v<Value, QDateTime>) return FromDate(value);
    else if constexpr (std::is_arithmetic_v<Value>) return fmt::to_string(value);
    else if constexpr (std::is_enum_v<Value>) {
        const std::string_view name = EnumName(value);
        return name.empty() ? fmt::to_string(static_cast<int>(value)) : std::string(name);
    } else {  // QFlags: "Volume Shuffle"
        std::string names;
        for (std::uint32_t bit = 1; bit; bit <<= 1)
            if (const auto flag = static_cast<typename Value::enum_type>(bit); value.testFlag(flag))
                names += (names.empty() ? "" : " ") + ToText(flag);
        return names.empty() ? "None" : names;
    }
}

/// None for a text that is not a valid value.
template <class Value>
std::optional<Value> Parse(QString text) {
    if constexpr (std::is_same_v<Value, QString>) return text;
    else if constexpr (std::is_same_v<Value, QByteArray>) return text.toUtf8();
    else if constexpr (std::is_same_v<Value, QUrl>) return QUrl::fromEncoded(text.toUtf8());
    else if constexpr (std::is_same_v<Value, std::chrono::milliseconds>) return ToTime(text);
    else if constexpr (std::is_same_v<Value, QDateTime>) return ToDate(text);
    else if constexpr (std::is_same_v<Value, bool>)
        return text == "true" ? std::optional(true) : text == "false" ? std::optional(false) : std::nullopt;
    else if constexpr (std::is_arithmetic_v<Value>) return ParseNumber<Value>(text.toStdString());
    else if constexpr (std::is_enum_v<Value>) return ParseEnum<Value>(text.toStdString());
    else return ToFlags<typename Value::enum_type>(text.replace(' ', ','));
}

}  // namespace TavuNet::SavedValues
