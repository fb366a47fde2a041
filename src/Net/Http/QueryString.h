#pragma once

#include <QList>
#include <QString>

#include <utility>

/// Queries, exact to the byte. Any thread.
namespace TavuNet {

/// Parameters in their order, as they stand in an address: what came escaped goes out with the same escapes. Setting
/// one again keeps its place.
class QueryStringBuilder {
public:
    using Pair = std::pair<QString, QString>;

    QueryStringBuilder() = default;
    QueryStringBuilder(std::initializer_list<Pair> pairs);

    void Set(const QString& name, const QString& value);
    void Delete(const QString& name);
    bool Has(const QString& name) const;
    /// Empty when there is none.
    QString Get(const QString& name) const;

    /// Without their escapes.
    QList<Pair> Pairs() const;
    bool IsEmpty() const { return pairs_.isEmpty(); }

    /// "?type=1&X-Tavu-Product=Tavu": our own parameters last. Nothing for no parameters.
    QString ToString() const;
    /// The same without "?".
    QString ToRawQueryString() const;

private:
    friend QueryStringBuilder ParseQueryString(const QString& address);

    void SetEscaped(const QString& name, const QString& value);

    QList<Pair> pairs_;
};

/// Escapes all but letters, digits and "-._~".
QString EscapeDataString(const QString& text);
QString UnescapeDataString(const QString& text);

/// The address with the parameters behind those that it has.
QString ToFullUrl(const QString& address, const QueryStringBuilder& parameters);

/// The parameters of an address, or of a text that is nothing but a query.
QueryStringBuilder ParseQueryString(const QString& address);

}  // namespace TavuNet
