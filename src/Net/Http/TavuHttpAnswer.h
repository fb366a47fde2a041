#pragma once

#include "TavuHttpException.h"
#include "TavuHttpRequest.h"

namespace TavuNet {

class TavuContainer;
class TavuHttpResponse;

/// What our own listener answers to others: plain data, which it writes out as it stands. Any thread.
struct TavuHttpAnswer {
    /// A status alone.
    explicit TavuHttpAnswer(int statusCode);
    /// A body without a length ends with the connection.
    TavuHttpAnswer(int statusCode, std::shared_ptr<QIODevice> body, std::optional<qint64> contentLength,
                   const QByteArray& contentType);
    TavuHttpAnswer(int statusCode, const QByteArray& xml);
    /// Explains in XML what went wrong.
    TavuHttpAnswer(int statusCode, const TavuError& error);

    static TavuHttpAnswer Redirect(const QByteArray& location);
    /// Allows pages of other origins, which asked beforehand, to use what we serve.
    static TavuHttpAnswer AccessGranted(const TavuHttpRequest& request);
    /// As XML; items that cannot be written are left out. Slow for long lists: a function for the thread pool.
    static TavuHttpAnswer FromContainer(const TavuContainer& container);

    int statusCode;
    QByteArray statusReason = {};  ///< the usual one when empty
    HeaderTable headers = {};
    std::shared_ptr<QIODevice> body = {};
    /// Instead of a body of our own: passes on what another server answered, as it comes in.
    std::shared_ptr<TavuHttpResponse> relayed = {};
};

}  // namespace TavuNet
