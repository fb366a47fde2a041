#pragma once

#include "TavuHttpException.h"

#include <Async/Scope.h>

#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace TavuNet {

/// Creates the access manager of a thread. Tests replace it to simulate a network.
inline std::function<QNetworkAccessManager*()> newAccessManager = [] { return new QNetworkAccessManager; };

/// A request under way in Qt's network layer. It is aborted when its last owner lets go of it.
using NetworkReply = std::shared_ptr<QNetworkReply>;

/// Waits for the next event of the reply: headers, a piece of the body or the end.
inline Async::Task<> Progress(NetworkReply reply, std::stop_token token) {
    const Async::Completion<> news;  // one for all signals, to keep this cheap: every request waits here
    const QObject context;
    const auto tell = [news] { news.Set(); };
    QObject::connect(reply.get(), &QNetworkReply::metaDataChanged, &context, tell);
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &context, tell);
    QObject::connect(reply.get(), &QNetworkReply::finished, &context, tell);
    QObject::connect(reply.get(), &QObject::destroyed, &context, [news] { news.Cancel(); });
    co_await news.Awaited(token);
}

/// Throws an `HttpRequestException` when the reply has ended with a network error. An error status is no such error.
inline void ThrowIfFailed(const QNetworkReply& reply) {
    const bool hasStatus = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
    const auto code = reply.error();
    if (!reply.isFinished() ||
        (hasStatus && (code == QNetworkReply::NoError || code > QNetworkReply::UnknownNetworkError)))
        return;
    // The server closed the connection without an answer, and the request must not be sent twice (`BodySentOnce`).
    if (code == QNetworkReply::ContentReSendError)
        throw HttpRequestException(QNetworkReply::RemoteHostClosedError, "Connection closed");
    if (code == QNetworkReply::RemoteHostClosedError && reply.url().scheme() == "https" &&
        reply.sslConfiguration().sessionCipher().isNull())
        throw NoEncryptionException();
    throw HttpRequestException(code, reply.errorString());
}

}  // namespace TavuNet
