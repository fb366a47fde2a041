#pragma once

#include <QByteArray>

#include <string>

/// What the numbers of HTTP answers are called.
namespace TavuNet {

/// As answers say it: "Not Found". Empty for a number without a phrase of its own.
QByteArray StandardReason(int statusCode);
/// As log lines say it: "NotFound"; the number when there is no phrase.
std::string StatusName(int statusCode);

}  // namespace TavuNet
