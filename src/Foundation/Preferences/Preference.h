#pragma once

#include "StoredForm.h"

#include <atomic>
#include <mutex>

class QObject;

namespace Tavu {

class PreferenceTable;

/// Where a preference is stored, and who may change it.
enum class PreferenceType {
    Local,
    LocalProtected,             ///< cannot be changed by a restricted or locked user
    LocalPerUser,               ///< restricted users have their own values, which begin as copies of the device's
    LocalPerUserNoInheritance,  ///< every signed-in user has own values, which begin as the defaults
};

enum class Sensitive { No, Yes };

/// A row of the table, regardless of the type of its value.
class PreferenceRow {
public:
    PreferenceRow(PreferenceTable& table, const char* key, PreferenceType type, Sensitive sensitive = Sensitive::No);
    PreferenceRow(const PreferenceRow&) = delete;
    virtual ~PreferenceRow() = default;

    const QString key;
    const PreferenceType type;
    const bool isSensitive;  ///< left out of what is given to others

    /// The present value, or the default, as text. A secure value is encrypted, as in the file.
    QString ToString() const;

    /// Calls `react` now, and after each change on the thread of `context`, until that object is destroyed.
    void Follow(const QObject* context, std::function<void()> react) const;

protected:
    friend PreferenceTable;
    using Stored = std::optional<Platform::Setting>;  ///< none: the default applies

    virtual void Load(const Stored& stored) = 0;
    virtual Platform::Setting Default() const = 0;

    void Write(const Stored& value);

    PreferenceTable& table_;
    // Guarded by the store.
    Stored stored_;
    bool isOfAnotherType_ = false;  ///< the stored value has another type, so the default applies
};

namespace Detail {

template <class T>
concept Atomic = std::is_trivially_copyable_v<T> && std::atomic<T>::is_always_lock_free;

/// A value that one thread changes while others read it.
template <class T>
class Slot {
public:
    T Get() const {
        std::scoped_lock lock(mutex_);
        return value_;
    }
    void Set(T value) {
        std::scoped_lock lock(mutex_);
        value_ = std::move(value);
    }

private:
    mutable std::mutex mutex_;
    T value_{};
};

template <Atomic T>
class Slot<T> {
public:
    T Get() const { return value_.load(std::memory_order_acquire); }
    void Set(T value) { value_.store(value, std::memory_order_release); }

private:
    std::atomic<T> value_;
};

/// Whether a `From` can be assigned to a `To` without loss. Numbers and truth values do not fit each other.
template <class From, class To>
inline constexpr bool fits = std::is_convertible_v<From, To> && requires(From value) { To{value}; } &&
                             std::is_same_v<From, bool> == std::is_same_v<To, bool>;
template <class From, class To>
inline constexpr bool fits<From, std::optional<To>> =
    std::is_same_v<From, std::nullopt_t> || std::is_same_v<From, std::optional<To>> || fits<From, To>;

}  // namespace Detail

/// A preference that others can only read. Any thread; reading it costs no more than a variable:
/// `preferences->DeviceUuid()`.
template <class T, class Form = StoredForm<T>>
class ReadOnlyPreference : public PreferenceRow {
public:
    /// Computes the effective value from the stored one, for a preference where they can differ.
    using Reading = T (*)(const T& stored, const T& defaultValue);

    ReadOnlyPreference(PreferenceTable& table, const char* key, PreferenceType type, T defaultValue = {},
                       Reading reading = nullptr)
        : PreferenceRow(table, key, type), defaultValue(std::move(defaultValue)), reading_(reading) {
        ReadOnlyPreference::Load({});
    }

    const T defaultValue;

    T operator()() const { return value_.Get(); }

protected:
    void Load(const Stored& stored) override {
        T value = Form::Read(Form::Write(defaultValue));
        isOfAnotherType_ = false;
        try {
            if (stored) value = Form::Read(*stored);
        } catch (const std::bad_variant_access&) {
            isOfAnotherType_ = true;
        }
        value_.Set(reading_ ? reading_(value, defaultValue) : value);
    }
    Platform::Setting Default() const override { return Form::Write(defaultValue); }

private:
    const Reading reading_;
    Detail::Slot<T> value_;
};

/// `preferences->SubtitleSize()` reads it, `preferences->SubtitleSize.Set(120)` changes it. Any thread.
template <class T, class Form = StoredForm<T>>
class Preference : public ReadOnlyPreference<T, Form> {
public:
    using ReadOnlyPreference<T, Form>::ReadOnlyPreference;

    /// Fails for a protected preference while a restricted or locked user is signed in, unless it has this value
    /// already.
    template <class Value>
        requires Detail::fits<Value, T>
    void Set(const Value& value) {
        this->Write(Form::Write(value));
    }

    /// Restores the default.
    void Reset() { this->Write(std::nullopt); }
};

/// A row that is encrypted on the disk.
class SecurePreferenceRow : public PreferenceRow {
public:
    using PreferenceRow::PreferenceRow;

protected:
    virtual void LoadText(const QString& text) = 0;  ///< null when there is no value that can be read

    Async::Task<> WriteTextAsync(const QString& text);

private:
    void Load(const Stored& stored) final;
    Platform::Setting Default() const final { return {}; }
};

/// Converts a value to the text that is encrypted.
template <class T>
struct SecureForm;

template <>
struct SecureForm<QString> {
    static QString Write(const QString& value) { return value; }
    static QString Read(const QString& text) { return text; }
};

template <>
struct SecureForm<QDateTime> {
    static QString Write(const QDateTime& value);
    static QDateTime Read(const QString& text);  ///< the year 1 for an empty text
};

/// An encrypted preference. Its value is available when `Preferences::InitializeAsync` has ended; before that, and when
/// it cannot be read, it is empty. Any thread.
template <class T>
class SecurePreference : public SecurePreferenceRow {
public:
    SecurePreference(PreferenceTable& table, const char* key, PreferenceType type, Sensitive sensitive = Sensitive::No)
        : SecurePreferenceRow(table, key, type, sensitive) {
        LoadText({});
    }

    T operator()() const { return value_.Get(); }

    /// Main thread. Fails, and changes nothing, without a key to encrypt the value with.
    Async::Task<> SetAsync(const T& value) { return WriteTextAsync(SecureForm<T>::Write(value)); }

private:
    void LoadText(const QString& text) override { value_.Set(SecureForm<T>::Read(text)); }

    Detail::Slot<T> value_;
};

}  // namespace Tavu
