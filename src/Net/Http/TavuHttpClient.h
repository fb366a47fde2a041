#pragma once

#include "TavuHttpRequest.h"
#include "TavuHttpResponse.h"

#include <Net/Services/Timeouts.h>

namespace TavuNet {

/// Sends HTTP requests from any thread with an event loop. Each thread keeps its connections for later requests. A
/// plain value: set what differs and send.
///
///     const auto response = co_await TavuHttpClient{.timeout = 5s}.SendAsync({.url = address}, token);
///
/// Redirects are followed, never from https to http, and to another host only when the request reads something and
/// changes nothing. That host gets no token, login or cookie of ours, and the headers that identify us only when it
/// belongs to the account service. A server cannot redirect us to an address that is nearer than itself
/// (`RequestRules.h`).
///
/// A thread has at most six connections to each host. To load many things, like pictures, send only a few requests at a
/// time: the time limit of a request includes the wait for a free connection.
struct TavuHttpClient {
    /// The time limit for the headers of the answer. It begins again whenever a part of the request's body was sent, so
    /// long uploads do not time out.
    std::chrono::milliseconds timeout = Timeouts::ClientDefault;
    /// Asks for a compressed body and decompresses it; when false, the body stays in the encoding that the request's
    /// own headers ask for.
    bool automaticDecompression = true;
    bool sendTavuHeaders = true;
    /// Makes large downloads cheaper and short answers more expensive. Uses separate connections.
    bool expectsLargeFile = false;
    /// Who gets the answer. For a server, nothing is fetched that only the user may see, and no cookies are sent.
    enum class Reader { User, Server };
    Reader reader = Reader::User;
    /// How to compress the body of a POST.
    std::optional<ContentCoding> compressionEncoding = {};
    /// Replaces Qt's neutral default.
    QByteArray userAgent = {};
    /// When false, redirects are returned like any other answer: for requests that are meant for one server alone, and
    /// for servers that use these status codes for something else.
    bool followRedirects = true;
    /// When false, a web page counts as no answer, and the request fails with a `WebPageException`.
    bool acceptsWebPages = false;
    /// Called on the requesting thread with the number of bytes of a POST request's body that were sent, and with its
    /// size.
    std::function<void(qint64 sent, qint64 size)> bodySent = {};

    /// Fails with a `TavuException` that says in plain words why no answer came. Inside it is a `HttpRequestException`,
    /// a `TimeoutException` or, when `token` stopped, an `Async::OperationCanceled`.
    Async::Task<std::shared_ptr<TavuHttpResponse>> SendAsync(TavuHttpRequest request, std::stop_token token = {}) const;
};

/// Requests the first byte of a file that cannot be played, to learn from the status why. 0 when no answer comes.
Async::Task<int> GetStatusOfFileAsync(QUrl address, std::stop_token token);

}  // namespace TavuNet
