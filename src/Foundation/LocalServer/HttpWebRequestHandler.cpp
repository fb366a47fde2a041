#include "HttpWebRequestHandler.h"

#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<TavuHttpAnswer> HttpWebRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    if (request.method != HttpVerb::Get || request.url.path() != "/web/img/blank.png") {
        Log(Name()).Error("Invalid request: {0} {1}", ToText(request.method), request.url);
        co_return TavuHttpAnswer(400);
    }
    // One transparent pixel.
    static const QByteArray blank = QByteArray::fromBase64(
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII=");
    co_return TavuHttpAnswer(200, ToDevice(blank), blank.size(), "image/png");
}

}  // namespace Tavu
