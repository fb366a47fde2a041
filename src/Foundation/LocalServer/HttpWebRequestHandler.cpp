#include "HttpWebRequestHandler.h"

#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<TavuHttpAnswer> HttpWebRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    if (request.method != HttpVerb::Get || request.url.path() != "/web/img/blank.png") {
        TavuTrace::Error("[{0}] - Invalid request: {1} {2}", Name(), ToText(request.method), request.url);
        co_return TavuHttpAnswer(400);
    }
    // One transparent pixel.
    static const QByteArray blank = QByteArray::fromBase64(
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII=");
    co_return TavuHttpAnswer(200, ToDevice(blank), blank.size(), "image/png");
}

}  // namespace Tavu
