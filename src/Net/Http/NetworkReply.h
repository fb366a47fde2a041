#pragma once

#include "TavuHttpException.h"

#include <Async/Scope.h>

#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace TavuNet {

/// Makes what a thread reaches the network through. Tests have networks of their own.
inline std::function<QNetworkAccessManager*()> newAccessManager = [] { return new QNetworkAccessManager; };

/// An exchange of the network layer. It ends with its last owner.
using NetworkReply = std::shared_ptr<QNetworkReply>;

/// Waits for the next that is heard of it: headers, a piece of the body or the end.
inline Async::Task<> Progress(NetworkReply reply, std::stop_token token) {
    const Async::Completion<> news;  // one for all signals: this is what every request waits with
    const QObject context;
    const auto tell = [news] { news.Set(); };
    QObject::connect(reply.get(), &QNetworkReply::metaDataChanged, &context, tell);
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &context, tell);
    QObject::connect(reply.get(), &QNetworkReply::finished, &context, tell);
    QObject::connect(reply.get(), &QObject::destroyed, &context, [news] { news.Cancel(); });
    co_await news.Awaited(token);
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
