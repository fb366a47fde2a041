#pragma once

#include <Platform/Storage/SettingsStore.h>

#include <QDateTime>
#include <QVersionNumber>

/// How the value of a preference is stored. `Read` throws std::bad_variant_access when the stored value has another
/// type.
namespace Tavu {

template <class T>
struct StoredForm {
    static Platform::Setting Write(const T& value) { return value; }
    static T Read(const Platform::Setting& stored) { return std::get<T>(stored); }
};

template <class T>
    requires std::is_enum_v<T>
struct StoredForm<T> {
    static Platform::Setting Write(T value) { return static_cast<qint32>(value); }
    static T Read(const Platform::Setting& stored) { return static_cast<T>(std::get<qint32>(stored)); }
};

template <class T>
struct StoredForm<std::optional<T>> {
    static Platform::Setting Write(const std::optional<T>& value) {
        return value ? StoredForm<T>::Write(*value) : Platform::Setting();
    }
    static std::optional<T> Read(const Platform::Setting& stored) {
        if (std::holds_alternative<std::monostate>(stored)) return std::nullopt;
        return StoredForm<T>::Read(stored);
    }
};

template <>
struct StoredForm<std::chrono::milliseconds> {
    static Platform::Setting Write(std::chrono::milliseconds value) { return qint64(value.count()); }
    static std::chrono::milliseconds Read(const Platform::Setting& stored) {
        return std::chrono::milliseconds(std::get<qint64>(stored));
    }
};

/// Milliseconds as a floating-point number. An invalid time counts as zero.
struct FractionalMilliseconds {
    static Platform::Setting Write(std::chrono::milliseconds value) { return double(value.count()); }
    static std::chrono::milliseconds Read(const Platform::Setting& stored);
};

/// Text in UTC: "03/25/2026 18:04:59"; empty for an invalid time.
template <>
struct StoredForm<QDateTime> {
    static Platform::Setting Write(const QDateTime& value);
    /// The year 1 for an invalid text.
    static QDateTime Read(const Platform::Setting& stored);
};

/// Text: "3.1.37.0".
template <>
struct StoredForm<QVersionNumber> {
    static Platform::Setting Write(const QVersionNumber& value) { return value.toString(); }
    /// Null for an invalid text.
    static QVersionNumber Read(const Platform::Setting& stored) {
        return QVersionNumber::fromString(std::get<QString>(stored));
    }
};

}  // namespace Tavu
