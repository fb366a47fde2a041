#pragma once

#include "TavuHttpException.h"

#include <Async/Scope.h>
#include <Async/Together.h>

#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace TavuNet {

/// Makes what a thread reaches the network through. Tests have networks of their own.
inline std::function<QNetworkAccessManager*()> newAccessManager = [] { return new QNetworkAccessManager; };

/// An exchange of the network layer. It ends with its last owner.
using NetworkReply = std::shared_ptr<QNetworkReply>;

/// Waits for the next that is heard of it: headers, a piece of the body or the end.
inline Async::Task<> Progress(NetworkReply reply, std::stop_token token) {
    Async::ThrowIfCanceled(token);  // `First` would end at once and without a word, and the loop around it never
    Async::Scope wait(token);
    co_await Async::First(Async::Emitted(reply.get(), &QNetworkReply::metaDataChanged, wait.Token()),
                          Async::Emitted(reply.get(), &QNetworkReply::readyRead, wait.Token()),
                          Async::Emitted(reply.get(), &QNetworkReply::finished, wait.Token()));
}

/// Fails when it ended before it was complete. An error status is an answer like any other.
inline void ThrowIfFailed(const QNetworkReply& reply) {
    const bool hasStatus = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
    const auto code = reply.error();
    if (!reply.isFinished() ||
        (hasStatus && (code == QNetworkReply::NoError || code > QNetworkReply::UnknownNetworkError)))
        return;
    // The server hung up, and the request was one that is not sent twice.
    if (code == QNetworkReply::ContentReSendError)
        throw HttpRequestException(QNetworkReply::RemoteHostClosedError, "Connection closed");
    throw HttpRequestException(code, reply.errorString());
}

}  // namespace TavuNet
