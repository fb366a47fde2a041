#include "QueryString.h"

#include "Paths.h"
#include "TavuHeaders.h"

#include <Net/Services/Resources.h>
#include <Net/TavuException.h>

#include <QUrl>

#include <algorithm>

namespace TavuNet {

namespace {

auto IsNamed(const QString& name) {
    return [escaped = EscapeDataString(name), name](const QueryStringBuilder::Pair& pair) {
        return pair.first == escaped || UnescapeDataString(pair.first) == name;
    };
}

}  // namespace

QueryStringBuilder::QueryStringBuilder(std::initializer_list<Pair> pairs) {
    for (const auto& [name, value] : pairs) Set(name, value);
}

void QueryStringBuilder::Set(const QString& name, const QString& value) {
    const auto place = std::ranges::find_if(pairs_, IsNamed(name));
    if (place == pairs_.end()) pairs_.emplace_back(EscapeDataString(name), EscapeDataString(value));
    else place->second = EscapeDataString(value);
}

void QueryStringBuilder::SetEscaped(const QString& name, const QString& value) {
    const auto place = std::ranges::find(pairs_, name, &Pair::first);
    if (place == pairs_.end()) pairs_.emplace_back(name, value);
    else place->second = value;
}

void QueryStringBuilder::Delete(const QString& name) { pairs_.removeIf(IsNamed(name)); }
bool QueryStringBuilder::Has(const QString& name) const { return std::ranges::any_of(pairs_, IsNamed(name)); }

QString QueryStringBuilder::Get(const QString& name) const {
    const auto place = std::ranges::find_if(pairs_, IsNamed(name));
    return place == pairs_.end() ? QString() : UnescapeDataString(place->second);
}

QList<QueryStringBuilder::Pair> QueryStringBuilder::Pairs() const {
    QList<Pair> pairs;
    for (const auto& [name, value] : pairs_) pairs.emplace_back(UnescapeDataString(name), UnescapeDataString(value));
    return pairs;
}

QString QueryStringBuilder::ToString() const { return IsEmpty() ? QString() : '?' + ToRawQueryString(); }

QString QueryStringBuilder::ToRawQueryString() const {
    QString ours;
    QString others;
    for (const auto& [name, value] : pairs_) {
        QString& text = name.startsWith(QLatin1StringView(TavuHeaders::Prefix)) ? ours : others;
        text += '&' + name + '=' + value;
    }
    return (others + ours).mid(1);
}

QString EscapeDataString(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }
QString UnescapeDataString(const QString& text) { return QUrl::fromPercentEncoding(text.toUtf8()); }

QString ToFullUrl(const QString& address, const QueryStringBuilder& parameters) {
    if (address.isEmpty()) throw TavuException(Resources::GetString("AddressIsMissing"));
    if (parameters.IsEmpty()) return address;
    return address + (address.contains('?') ? '&' : '?') + parameters.ToRawQueryString();
}

QueryStringBuilder ParseQueryString(const QString& address) {
    const qsizetype begin = address.indexOf('?');
    const QString query =
        (begin == -1 && PathHasScheme(address) ? QString() : address.mid(begin + 1)).section('#', 0, 0);
    QueryStringBuilder parameters;
    for (qsizetype place = 0, equals; (equals = query.indexOf('=', place)) != -1;) {
        // A piece without "=" belongs to the name that follows it, as servers read it.
        const QString name = query.mid(place, equals - place);
        const qsizetype next = query.indexOf('&', equals);
        const qsizetype end = next == -1 ? query.size() : next;
        if (!name.isEmpty()) parameters.SetEscaped(name, query.mid(equals + 1, end - equals - 1));
        place = end + 1;
    }
    return parameters;
}

}  // namespace TavuNet
