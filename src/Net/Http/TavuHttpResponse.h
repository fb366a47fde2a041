#pragma once

#include "Compression.h"
#include "HeaderTable.h"

#include <Async/Task.h>

#include <QNetworkReply>

#include <chrono>

namespace TavuNet {

/// An answer whose headers have arrived. The body is only received while somebody reads it; the transfer is aborted
/// with the last owner of the response. Lives on the thread that sent the request.
class TavuHttpResponse : public Async::Object {
public:
    enum class Body { Decompressed, AsItComes };
    enum class Origin { AskedServer, Stranger };

    /// `timeout` limits the reading of short answers (`ReadShortContentAsync`) and of the explanation of an error.
    TavuHttpResponse(std::shared_ptr<QNetworkReply> reply, Body body, std::chrono::milliseconds timeout,
                     Origin origin = Origin::AskedServer);

    /// The address that sent the answer, which after redirects is not the one in the request.
    QUrl Url() const { return reply_->url(); }
    /// Whether a redirect led to another server, which has done nothing of what the first one was asked to do.
    bool IsFromStranger() const { return origin_ == Origin::Stranger; }
    int StatusCode() const { return statusCode_; }
    QString StatusReason() const { return statusReason_; }
    bool IsSuccessStatusCode() const { return statusCode_ >= 200 && statusCode_ <= 299; }

    /// The headers received, without "Content-Length" and "Content-Encoding" when the body is decompressed while
    /// reading.
    const HeaderTable& Headers() const { return headers_; }
    /// "text/xml", without parameters; empty when the server names none.
    QString ContentType() const;
    bool IsXml() const { return ContentType() == "text/xml" || ContentType() == "application/xml"; }
    /// Whether a request has succeeded according to its status, but the body is a web page. Reads nothing of it.
    Async::Task<bool> IsWebPageAsync(std::stop_token token);
    /// The uncompressed length, if the server sends it; none when the length is unknown.
    std::optional<qint64> ContentLength() const;
    QByteArray ContentEncoding() const { return headers_.Get("Content-Encoding"); }

    /// The next piece of the body, at most `limit` bytes; empty at its end. Fails when the body is cut off. While
    /// nobody reads, the server has to wait.
    Async::Task<QByteArray> ReadAsync(qint64 limit, std::stop_token token = {});
    /// The whole body; fails when it is longer than `limit`.
    Async::Task<QByteArray> ReadContentAsync(qint64 limit, std::stop_token token = {});
    /// The same for a short answer: fails with a `TavuException` when it takes longer than the time limit.
    Async::Task<QByteArray> ReadShortContentAsync(qint64 limit);
    Async::Task<QString> ReadContentAsStringAsync(qint64 limit, std::stop_token token = {});

    /// Fails for every status but 2xx: with a `TavuErrorException` when the server explains itself in XML, else with a
    /// `TavuHttpException`.
    Async::Task<> ThrowIfUnsuccessfulAsync(std::stop_token token = {});

private:
    /// The next piece as received, which may be compressed.
    Async::Task<QByteArray> ReceiveAsync(qint64 limit, std::stop_token token);

    std::shared_ptr<QNetworkReply> reply_;
    std::chrono::milliseconds timeout_;
    const Origin origin_;
    int statusCode_;
    QString statusReason_;
    HeaderTable headers_;
    std::optional<ContentCoding> coding_;  ///< how the body is compressed; none when it is returned as received
    std::optional<Inflater> inflater_;
    qint64 missing_ = 0;  ///< bytes of the announced length that have not arrived yet
};

}  // namespace TavuNet
