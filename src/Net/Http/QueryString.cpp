#include "QueryString.h"

#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <stdexcept>

namespace TavuNet {

namespace {

QString Joined(const QList<QueryStringBuilder::Pair>& pairs) {
    QString ours;
    QString others;
    for (const auto& [name, value] : pairs) {
        QString& text = name.startsWith("X-Tavu-") ? ours : others;
        text += '&' + EscapeDataString(name) + '=' + EscapeDataString(value);
    }
    return (others + ours).mid(1);
}

}  // namespace

void QueryStringBuilder::Set(const QString& name, const QString& value) {
    const auto place = std::ranges::find(pairs_, name, &Pair::first);
    if (place == pairs_.end()) pairs_.emplace_back(name, value);
    else place->second = value;
}

void QueryStringBuilder::Delete(const QString& name) {
    pairs_.removeIf([&](const Pair& pair) { return pair.first == name; });
}

bool QueryStringBuilder::Has(const QString& name) const {
    return std::ranges::find(pairs_, name, &Pair::first) != pairs_.end();
}

QString QueryStringBuilder::Get(const QString& name) const {
    const auto place = std::ranges::find(pairs_, name, &Pair::first);
    return place == pairs_.end() ? QString() : place->second;
}

QString QueryStringBuilder::ToString() const { return IsEmpty() ? QString() : '?' + ToRawQueryString(); }
QString QueryStringBuilder::ToRawQueryString() const { return Joined(pairs_); }

QString EscapeDataString(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }

QString ToFullUrl(const QString& address, const QueryStringBuilder& parameters) {
    if (address.isEmpty()) throw std::invalid_argument("url");
    if (parameters.IsEmpty()) return address;
    return address + (address.contains('?') ? '&' : '?') + parameters.ToRawQueryString();
}

QueryStringBuilder ParseQueryString(const QString& address) {
    const QString query = address.section('?', 1).section('#', 0, 0);
    // A piece without "=" belongs to the name behind it, as servers read it.
    static const QRegularExpression pair("&?([^=]+)=([^&]*)");
    QueryStringBuilder parameters;
    for (auto match = pair.globalMatch(query); match.hasNext();) {
        const auto found = match.next();
        parameters.Set(found.captured(1), QUrl::fromPercentEncoding(found.captured(2).toLatin1()));
    }
    return parameters;
}

}  // namespace TavuNet
