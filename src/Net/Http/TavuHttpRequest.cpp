#include "TavuHttpRequest.h"

#include <Net/Devices/Addresses.h>

namespace TavuNet {

QueryStringBuilder TavuHttpRequest::Query() const {
    return url.hasQuery() ? ParseQueryString(SafeToString(url)) : QueryStringBuilder();
}

std::optional<qint64> TavuHttpRequest::ContentLength() const {
    bool isNumber = false;
    const qint64 length = headers.Get("Content-Length").toLongLong(&isNumber);
    return isNumber ? std::optional(length) : std::nullopt;
}

}  // namespace TavuNet
