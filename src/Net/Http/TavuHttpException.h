#pragma once

#include <Net/Devices/TavuConnection.h>
#include <Net/TavuException.h>

#include <QNetworkReply>

namespace TavuNet {

/// The network error because of which no answer came. Callers get it nested in a `TavuException`.
struct HttpRequestException : std::runtime_error {
    HttpRequestException(QNetworkReply::NetworkError code, const QString& message)
        : std::runtime_error(message.toStdString()), code(code) {}

    QNetworkReply::NetworkError code;
};

/// The other end hung up when it was asked for an encrypted connection: a server that speaks only plain http, or a
/// router whose server is off.
struct NoEncryptionException : HttpRequestException {
    NoEncryptionException() : HttpRequestException(QNetworkReply::RemoteHostClosedError, "Connection closed") {}
};

/// A web page came in place of the answer. In hotels and cafés this is the page where users of the network sign in, and
/// the server never got the request.
struct WebPageException : HttpRequestException {
    explicit WebPageException(const QUrl& address)
        : HttpRequestException(QNetworkReply::ProtocolFailure, "Invalid response (text/html)"), address(address) {}

    QUrl address;  ///< that was asked, whoever has answered
};

/// A server's explanation of an error.
struct TavuError {
    std::optional<int> errorCode;
    QString status;
};

/// A server answered with a status that means failure.
class TavuHttpException : public TavuException {
public:
    explicit TavuHttpException(int statusCode)
        : TavuHttpException(statusCode, QStringLiteral("HTTP error code %1").arg(statusCode)) {}
    TavuHttpException(int statusCode, const QString& message) : TavuException(message), statusCode(statusCode) {}

    int statusCode;
    QUrl address;                                      ///< of whoever has answered; empty when unknown
    std::shared_ptr<const TavuConnection> connection;  ///< a copy of the connection that was used; null when unknown
};

/// The same with the server's explanation.
class TavuErrorException : public TavuHttpException {
public:
    explicit TavuErrorException(const TavuError& error) : TavuErrorException(200, error) {}
    TavuErrorException(int statusCode, const TavuError& error)
        : TavuHttpException(statusCode, error.status), error(error) {}

    TavuError error;
};

}  // namespace TavuNet
