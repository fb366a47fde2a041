#pragma once

#include <QByteArray>

#include <string>

/// HTTP status codes.
namespace TavuNet {

/// The reason phrase of a status line: "Not Found". Empty for a code that has no standard phrase.
QByteArray StandardReason(int statusCode);
/// The name of a status in the log: "NotFound", or the number when there is no standard phrase.
std::string StatusName(int statusCode);
/// Whether the server, or a proxy before it, is out of order or too busy, which says nothing about what was requested.
bool IsOutOfOrder(int statusCode);

}  // namespace TavuNet
