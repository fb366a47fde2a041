#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

namespace Tavu {

class PlayerRequestHandler;

/// Handles "/player": commands of controllers that can reach this device directly.
class HttpPlayerRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    explicit HttpPlayerRequestHandler(std::shared_ptr<PlayerRequestHandler> player) : player_(std::move(player)) {}

    const char* Name() const override { return "HttpPlayerRequestHandler"; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override {
        return path.Segments().value(0) == "player";
    }
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    const std::shared_ptr<PlayerRequestHandler> player_;
};

}  // namespace Tavu
