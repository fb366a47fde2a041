#pragma once

#include <Net/Http/TavuHttpRequest.h>

namespace TavuNet {

/// What comes before the body of a request, from the request line to the empty line. It was written by a stranger: what
/// is wrong with it fails with a `TavuHttpException`, whose status is his answer. Any thread.
TavuHttpRequest ParseRequestHead(const QByteArray& head);

/// "bytes=500-999": first and last byte, either of which may be missing. None for any other form.
using ByteRange = std::pair<std::optional<qint64>, std::optional<qint64>>;
std::optional<ByteRange> ParseRange(QByteArrayView header);

}  // namespace TavuNet
