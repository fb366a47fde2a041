#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

/// "/web/img/blank.png": a picture with which web pages test whether they can reach this device.
class HttpWebRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    const char* Name() const override { return "HttpWebRequestHandler"; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override { return path.Segments().value(0) == "web"; }
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;
};

}  // namespace Tavu
