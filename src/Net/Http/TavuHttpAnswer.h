#pragma once

#include "TavuHttpException.h"
#include "TavuHttpRequest.h"

namespace TavuNet {

class TavuContainer;
class TavuHttpResponse;

/// An answer of our own HTTP listener: plain data, which the listener sends as it is. Any thread.
struct TavuHttpAnswer {
    /// A status alone.
    explicit TavuHttpAnswer(int statusCode);
    /// A body without a length ends with the connection.
    TavuHttpAnswer(int statusCode, std::shared_ptr<QIODevice> body, std::optional<qint64> contentLength,
                   const QByteArray& contentType);
    TavuHttpAnswer(int statusCode, const QByteArray& xml);
    /// An XML document that explains what went wrong.
    TavuHttpAnswer(int statusCode, const TavuError& error);

    static TavuHttpAnswer Redirect(const QByteArray& location);
    /// The answer to a CORS preflight request: allows the page that asks to use our server.
    static TavuHttpAnswer AccessGranted(const TavuHttpRequest& request);
    /// The container as XML, without items that cannot be written. Slow for long lists: a function for the thread pool.
    static TavuHttpAnswer FromContainer(const TavuContainer& container);

    int statusCode;
    QByteArray statusReason = {};  ///< the standard phrase when empty
    HeaderTable headers = {};
    std::shared_ptr<QIODevice> body = {};
    /// Another server's response, whose body is passed on in place of `body` while it arrives.
    std::shared_ptr<TavuHttpResponse> relayed = {};
};

}  // namespace TavuNet
