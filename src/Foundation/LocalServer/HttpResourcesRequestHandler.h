#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

class Preferences;

/// "/resources": describes this device as a player and as a server, where the user allows these. Controllers also use
/// it to test the connection to this device.
class HttpResourcesRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    explicit HttpResourcesRequestHandler(const Preferences& preferences) : preferences_(preferences) {}

    const char* Name() const override { return "HttpResourcesRequestHandler"; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override;
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    const Preferences& preferences_;
};

}  // namespace Tavu
