#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

/// "/proxy": fetches media for our own player, with the cookies and headers that a `LocalProxyInfo` names. The address
/// contains a password of this process, so that no other program can use the proxy.
class HttpProxyRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    const char* Name() const override { return "HttpProxyRequestHandler"; }
    bool SupportsCorsRequests() const override { return false; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override;
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;
};

}  // namespace Tavu
