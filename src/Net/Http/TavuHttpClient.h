#pragma once

#include "TavuHttpRequest.h"
#include "TavuHttpResponse.h"

#include <Net/Services/Timeouts.h>

namespace TavuNet {

/// Sends requests, from any thread with an event loop, which keeps its connections for later requests. A plain value:
/// set what differs and send.
///
///     const auto response = co_await TavuHttpClient{.timeout = 5s}.SendAsync({.url = address}, token);
///
/// Redirects are followed, never from https to http, and to another host only when something is asked, not when it is
/// to be done. That host gets no token, login or cookie of ours, and learns who we are only when it belongs to the
/// account service. Nobody leads nearer than he is himself (`RequestRules.h`).
///
/// A thread has six connections to each host. Whoever wants many things at once, like pictures, asks for a few at a
/// time: the time limit begins when the request is made.
struct TavuHttpClient {
    /// Until the headers of the answer have arrived. It begins anew while the server takes the body, however long that
    /// is.
    std::chrono::milliseconds timeout = Timeouts::ClientDefault;
    /// Asks for a compressed body and decompresses it; otherwise the body comes as the request's own headers want it.
    bool automaticDecompression = true;
    bool sendTavuHeaders = true;
    /// Takes many megabytes with less work, and short answers with more, on connections of its own.
    bool expectsLargeFile = false;
    /// Who gets the answer. Nothing is fetched for servers that only the user may see, and nothing with his cookies.
    enum class Reader { User, Server };
    Reader reader = Reader::User;
    /// How to compress the body of a POST.
    std::optional<ContentCoding> compressionEncoding = {};
    /// Instead of a neutral one.
    QByteArray userAgent = {};
    /// Without, every answer is one to this request: for what is meant for one server alone, and for servers that mean
    /// something else by such a status.
    bool followRedirects = true;
    /// Hears, on this thread, how much of the body of a POST has gone out, and how much it is.
    std::function<void(qint64 sent, qint64 size)> bodySent = {};

    /// Fails with a `TavuException` that says in plain words why no answer came. Inside it is a `HttpRequestException`,
    /// a `TimeoutException` or, when `token` stopped, an `Async::OperationCanceled`.
    Async::Task<std::shared_ptr<TavuHttpResponse>> SendAsync(TavuHttpRequest request, std::stop_token token = {}) const;
};

}  // namespace TavuNet
