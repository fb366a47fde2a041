#pragma once

#include <Net/Listener/IHttpRequestHandler.h>

#include <atomic>

namespace Tavu {

/// "/resources/logs?log=TavuPrevious": sends a log file to somebody who helps a user whose application does not start
/// any more. Other devices get it after `Enable` and while network logging is on; web pages never do.
class HttpLogsRequestHandler : public TavuNet::IHttpRequestHandler {
public:
    /// Allows other devices to read the logs until the process ends. Any thread.
    void Enable() { isEnabled_ = true; }

    const char* Name() const override { return "HttpLogsRequestHandler"; }
    bool SupportsCorsRequests() const override { return false; }
    bool CanHandleRequest(const TavuNet::PathParser& path) const override;
    Async::Task<TavuNet::TavuHttpAnswer> HandleRequestAsync(TavuNet::TavuHttpRequest request,
                                                            std::stop_token token) override;

private:
    std::atomic<bool> isEnabled_ = false;
};

}  // namespace Tavu
