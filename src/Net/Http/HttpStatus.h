#pragma once

#include <Async/Task.h>

#include <QUrl>

#include <string>

/// HTTP status codes.
namespace TavuNet {

/// The reason phrase of a status line: "Not Found". Empty for a code that has no standard phrase.
QByteArray StandardReason(int statusCode);
/// The name of a status in the log: "NotFound", or the number when there is no standard phrase.
std::string StatusName(int statusCode);

/// Requests the first byte of a file that cannot be played, to learn from the status why. 0 when no answer comes.
Async::Task<int> GetStatusOfFileAsync(QUrl address, std::stop_token token);

}  // namespace TavuNet
