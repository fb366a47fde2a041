#pragma once

#include <Async/Task.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpAnswer.h>

namespace TavuNet {

/// Answers the requests for some paths of our own listener. All functions are called on the listener's thread, and
/// several requests may be under way at once. A handler that needs the state of the application continues on the main
/// thread:
///
///     Async::Task<TavuHttpAnswer> MyHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token token) {
///         co_return co_await Async::RunAt(Async::Home::Main(), [=, this] { return ExecuteAsync(request, token); });
///     }
class IHttpRequestHandler : public Async::Object {
public:
    virtual ~IHttpRequestHandler() = default;

    /// The handler's name in the log.
    virtual const char* Name() const = 0;
    /// Whether the account service's web pages may use what it answers. No other page may.
    virtual bool SupportsCorsRequests() const { return true; }
    virtual bool CanHandleRequest(const PathParser& path) const = 0;
    /// A `TavuException` or a failed system call becomes the status 500; any other failure ends the connection without
    /// an answer. `token` stops when the client has gone, or the application ends: ignore it for a command that has to
    /// be carried out anyway.
    virtual Async::Task<TavuHttpAnswer> HandleRequestAsync(TavuHttpRequest request, std::stop_token token) = 0;
};

}  // namespace TavuNet
