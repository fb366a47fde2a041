#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

/// "/:/timeline": the controlled player tells what it plays (see `PlayerSubscriptionManager`), and whoever plays a copy
/// that lies here tells how far he is.
class HttpTimelineRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    const char* Name() const override { return "HttpTimelineRequestHandler"; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override;
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    /// Both answer with a status.
    Async::Task<int> ReceiveTimelinesAsync(TavuNet::TavuHttpRequest request);
    Async::Task<int> ReceiveProgressAsync(TavuNet::TavuHttpRequest request);
};

}  // namespace Tavu
