#pragma once

#include "Saved.h"

namespace TavuNet {

/// A saved value of one of many types, such as the state of a page among those of others. Its element in the file names
/// the type, which has to be registered before reading: `SavedAny::Register<MoviePageState>()`. A value of an
/// unregistered type is read as an empty one.
class SavedAny {
public:
    SavedAny() = default;
    template <class Value>
    explicit SavedAny(Value value) : value_(std::make_shared<Value>(std::move(value))), type_(&types<Value>) {}

    /// Null when the value has another type.
    template <class Value>
    const Value* Get() const {
        return type_ == &types<Value> ? static_cast<const Value*>(value_.get()) : nullptr;
    }

    /// Call it on any thread, before the first file with such a value is read.
    template <class Value>
    static void Register() {
        Register(types<Value>);
    }

private:
    friend Saved;

    struct Type {
        SavedTag (*tag)();
        void (*put)(Saved& saved, void* value);
        std::shared_ptr<void> (*take)(Saved& saved);
    };
    template <class Value>
    static constexpr Type types = {GetSavedTag<Value>,
                                   [](Saved& saved, void* value) { saved.PutContent(*static_cast<Value*>(value)); },
                                   [](Saved& saved) -> std::shared_ptr<void> {
                                       auto value = std::make_shared<Value>();
                                       return saved.Take(*value) ? value : nullptr;
                                   }};

    struct KnownTypes;
    static KnownTypes& Known();
    static void Register(const Type& type);
    /// Null for a type that is not registered.
    static const Type* Find(QStringView name);

    std::shared_ptr<void> value_;
    const Type* type_ = nullptr;
};

/// Values by their names.
using SavedDictionary = QList<std::pair<QString, SavedAny>>;

/// Null when there is no such value, or one of another type.
template <class Value>
const Value* Find(const SavedDictionary& dictionary, const QString& name) {
    const auto entry = std::ranges::find(dictionary, name, &SavedDictionary::value_type::first);
    return entry == dictionary.end() ? nullptr : entry->second.template Get<Value>();
}

}  // namespace TavuNet
