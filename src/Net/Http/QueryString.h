#pragma once

#include <QList>
#include <QString>

#include <utility>

/// Query strings, exact to the byte. Any thread.
namespace TavuNet {

/// The parameters of a query in their order. Those that were parsed from an address keep their escapes exactly. Setting
/// a parameter again keeps its position.
class QueryStringBuilder {
public:
    using Pair = std::pair<QString, QString>;

    QueryStringBuilder() = default;
    QueryStringBuilder(std::initializer_list<Pair> pairs);

    void Set(const QString& name, const QString& value);
    void Delete(const QString& name);
    bool Has(const QString& name) const;
    /// The value without escapes; empty when there is no such parameter.
    QString Get(const QString& name) const;

    /// Names and values without escapes.
    QList<Pair> Pairs() const;
    bool IsEmpty() const { return pairs_.isEmpty(); }

    /// "?type=1&X-Tavu-Product=Tavu": our own parameters come last. Empty without parameters.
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

/// Appends the parameters to those that the address has already.
QString ToFullUrl(const QString& address, const QueryStringBuilder& parameters);

/// The parameters of an address, or of a text that is nothing but a query.
QueryStringBuilder ParseQueryString(const QString& address);

}  // namespace TavuNet
