#pragma once

#include <Net/Http/TavuHttpRequest.h>

namespace TavuNet {

/// Parses the head of a request, from the request line to the empty line before the body. An invalid head fails with a
/// `TavuHttpException`, whose status is the answer for the client. Any thread.
TavuHttpRequest ParseRequestHead(const QByteArray& head);

/// "bytes=500-999": first and last byte, either of which may be missing. None for any other form.
using ByteRange = std::pair<std::optional<qint64>, std::optional<qint64>>;
std::optional<ByteRange> ParseRange(QByteArrayView header);

}  // namespace TavuNet
