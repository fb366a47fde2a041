#pragma once

#include <Async/Task.h>

#include <QUrl>

#include <string>

/// The numbers of HTTP answers.
namespace TavuNet {

/// As answers say it: "Not Found". Empty for a number without a phrase of its own.
QByteArray StandardReason(int statusCode);
/// As log lines say it: "NotFound"; the number when there is no phrase.
std::string StatusName(int statusCode);

/// For a file that cannot be played: what its server says to a request for the first byte. 0 when nobody answers.
Async::Task<int> GetStatusOfFileAsync(QUrl address, std::stop_token token);

}  // namespace TavuNet
