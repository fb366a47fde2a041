#pragma once

#include <QByteArray>

#include <string>
#include <utility>
#include <vector>

namespace TavuNet {

/// Headers in their order. Names are found in any letter case and keep their own. Line breaks in a value, which would
/// begin a header of their own, become blanks: device names and titles may hold them.
class HeaderTable {
public:
    using Header = std::pair<QByteArray, QByteArray>;

    HeaderTable() = default;
    HeaderTable(std::initializer_list<Header> headers);

    bool Has(QByteArrayView name) const;
    /// Empty when there is none; the first of several.
    QByteArray Get(QByteArrayView name) const;

    /// For a header that nobody else may have set: fails when there is one already.
    void Add(const QByteArray& name, const QByteArray& value);
    /// Takes the place of the one that is there.
    void Set(const QByteArray& name, const QByteArray& value);
    /// Beside those that are there; only cookies come in several headers.
    void Append(const QByteArray& name, const QByteArray& value);
    void Remove(QByteArrayView name);

    auto begin() const { return headers_.begin(); }
    auto end() const { return headers_.end(); }

    /// For the log: "Host = attic" and so on, a line each, without what others must not read.
    std::string ToString() const;

private:
    std::vector<Header> headers_;
};

}  // namespace TavuNet
