#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

/// Handles "/:/timeline": the controlled player sends what it plays (see `PlayerSubscriptionManager`), and other
/// devices that play a copy from this one send how far they are.
class HttpTimelineRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    const char* Name() const override { return "HttpTimelineRequestHandler"; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override;
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    /// Both return an HTTP status.
    Async::Task<int> ReceiveTimelinesAsync(TavuNet::TavuHttpRequest request);
    Async::Task<int> ReceiveProgressAsync(TavuNet::TavuHttpRequest request);
};

}  // namespace Tavu
