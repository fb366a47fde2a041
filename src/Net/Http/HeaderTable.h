#pragma once

#include <QByteArray>

#include <string>
#include <utility>
#include <vector>

namespace TavuNet {

/// HTTP headers in their order. Names are compared without regard to case and kept as they were written. Line breaks in
/// a value, for example in a device name or title, become blanks, since they would begin another header.
class HeaderTable {
public:
    using Header = std::pair<QByteArray, QByteArray>;

    HeaderTable() = default;
    HeaderTable(std::initializer_list<Header> headers);

    bool Has(QByteArrayView name) const;
    /// The value of the first header with this name; empty when there is none.
    QByteArray Get(QByteArrayView name) const;

    /// Fails with a `std::invalid_argument` when there is a header with this name already.
    void Add(const QByteArray& name, const QByteArray& value);
    /// Replaces the header with this name, if there is one.
    void Set(const QByteArray& name, const QByteArray& value);
    /// Adds a header even when there is one with this name already, which is only right for cookies.
    void Append(const QByteArray& name, const QByteArray& value);
    void Remove(QByteArrayView name);

    auto begin() const { return headers_.begin(); }
    auto end() const { return headers_.end(); }

    /// For the log: "Host = attic" and so on, one line each, with tokens, logins and cookies masked.
    std::string ToString() const;

private:
    std::vector<Header> headers_;
};

}  // namespace TavuNet
