#include "HeaderTable.h"

#include "TavuHeaders.h"

#include <algorithm>
#include <stdexcept>

namespace TavuNet {

namespace {

auto IsNamed(QByteArrayView name) {
    return [name](const HeaderTable::Header& header) { return header.first.compare(name, Qt::CaseInsensitive) == 0; };
}

bool IsSecret(const HeaderTable::Header& header) {
    const auto names = {TavuHeaders::XTavuToken, "Authorization", "Cookie"};
    return std::ranges::any_of(names, [&](const char* name) { return IsNamed(name)(header); });
}

QByteArray OneLine(QByteArray value) {
    for (const char unsafe : {'\r', '\n', '\0'}) value.replace(unsafe, ' ');
    return value;
}

}  // namespace

HeaderTable::HeaderTable(std::initializer_list<Header> headers) {
    for (const auto& [name, value] : headers) Append(name, value);
}

bool HeaderTable::Has(QByteArrayView name) const { return std::ranges::any_of(headers_, IsNamed(name)); }

QByteArray HeaderTable::Get(QByteArrayView name) const {
    const auto header = std::ranges::find_if(headers_, IsNamed(name));
    return header == headers_.end() ? QByteArray() : header->second;
}

void HeaderTable::Add(const QByteArray& name, const QByteArray& value) {
    if (Has(name)) throw std::invalid_argument("the header " + name.toStdString() + " is there already");
    Append(name, value);
}

void HeaderTable::Set(const QByteArray& name, const QByteArray& value) {
    const auto header = std::ranges::find_if(headers_, IsNamed(name));
    if (header == headers_.end()) Append(name, value);
    else *header = {name, OneLine(value)};
}

void HeaderTable::Append(const QByteArray& name, const QByteArray& value) {
    headers_.emplace_back(name, OneLine(value));
}

void HeaderTable::Remove(QByteArrayView name) { std::erase_if(headers_, IsNamed(name)); }

std::string HeaderTable::ToString() const {
    std::string text;
    for (const Header& header : headers_) {
        if (!text.empty()) text += "\r\n";
        text += header.first.toStdString() + " = " + (IsSecret(header) ? "xxxxx" : header.second.toStdString());
    }
    return text;
}

}  // namespace TavuNet
