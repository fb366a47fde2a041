#include "PropertyContainer.h"

#include <Platform/Process/Format.h>

namespace TavuNet {

namespace {

QByteArray ToByteArray(std::string_view text) { return {text.data(), static_cast<qsizetype>(text.size())}; }

auto FindPair(auto& pairs, std::string_view name) {
    return std::ranges::find_if(pairs, [&](const auto& pair) { return Platform::Utf8(pair.first) == name; });
}

}  // namespace

std::optional<std::string_view> PropertyContainer::Find(std::string_view name) const {
    if (!isOwn_) return document_ ? document_->Find(element_, name) : std::nullopt;
    const auto pair = FindPair(own_, name);
    return pair == own_.end() ? std::nullopt : std::optional(Platform::Utf8(pair->second));
}

QString PropertyContainer::Get(std::string_view name) const {
    const std::string_view text = Find(name).value_or(std::string_view());
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

QString PropertyContainer::GetFirstOf(std::initializer_list<std::string_view> names) const {
    for (const std::string_view name : names)
        if (!Find(name).value_or(std::string_view()).empty()) return Get(name);
    return {};
}

void PropertyContainer::Set(std::string_view name, std::string_view value) {
    QList<Pair>& own = Own();
    const auto pair = FindPair(own, name);
    if (pair == own.end()) own.emplace_back(ToByteArray(name), ToByteArray(value));
    else pair->second = ToByteArray(value);
}

void PropertyContainer::Set(std::string_view name, const QString& value) { Set(name, Platform::Utf8(value.toUtf8())); }
void PropertyContainer::Set(std::string_view name, double value) { Set(name, std::string_view(fmt::to_string(value))); }

bool PropertyContainer::Delete(std::string_view name) {
    if (!Has(name)) return false;
    QList<Pair>& own = Own();
    own.erase(FindPair(own, name));
    return true;
}

void PropertyContainer::CopyProperties(const PropertyContainer& other) {
    for (const auto& [name, value] : other.Properties()) Set(name, value);
}

void PropertyContainer::CopyNewProperties(const PropertyContainer& other) {
    for (const auto& [name, value] : other.Properties())
        if (!Has(name)) Set(name, value);
}

std::vector<Property> PropertyContainer::Properties() const {
    if (!isOwn_) return document_ ? document_->Attributes(element_) : std::vector<Property>();
    std::vector<Property> properties;
    for (const auto& [name, value] : own_) properties.push_back({Platform::Utf8(name), Platform::Utf8(value)});
    return properties;
}

QList<PropertyContainer::Pair>& PropertyContainer::Own() {
    if (!isOwn_) {
        for (const auto& [name, value] : Properties()) own_.emplace_back(ToByteArray(name), ToByteArray(value));
        isOwn_ = true;
    }
    return own_;
}

}  // namespace TavuNet
