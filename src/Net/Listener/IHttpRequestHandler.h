#pragma once

#include <Async/Task.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpAnswer.h>

namespace TavuNet {

/// Answers the requests to some paths of our own listener. All is called on the listener's thread, for several clients
/// at once. Whoever needs the state of the application asks the main thread for it:
///
///     Async::Task<TavuHttpAnswer> MyHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token token) {
///         co_return co_await Async::RunAt(Async::Home::Main(), [=, this] { return ExecuteAsync(request, token); });
///     }
class IHttpRequestHandler : public Async::Object {
public:
    virtual ~IHttpRequestHandler() = default;

    /// How log lines call it.
    virtual const char* Name() const = 0;
    /// Whether web pages of any origin may use what it answers.
    virtual bool SupportsCorsRequests() const { return true; }
    virtual bool CanHandleRequest(const PathParser& path) const = 0;
    /// A `TavuException` or a failed system call becomes the status 500; any other failure ends the connection without
    /// an answer. `token` stops when the client has gone, or the application ends: a command that is to be carried out
    /// all the same does without it.
    virtual Async::Task<TavuHttpAnswer> HandleRequestAsync(TavuHttpRequest request, std::stop_token token) = 0;
};

}  // namespace TavuNet
