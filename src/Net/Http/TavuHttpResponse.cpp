#include "TavuHttpResponse.h"

#include "NetworkReply.h"
#include "TavuHttpException.h"

#include <Async/Scope.h>
#include <Async/Together.h>
#include <Net/Tracing/Log.h>

#include <QRegularExpression>
#include <QStringDecoder>
#include <QXmlStreamReader>

namespace TavuNet {

namespace {

constexpr qint64 pieceSize = 256 << 10;
constexpr qint64 maximumErrorDocument = 1 << 20;
constexpr qint64 pageBegin = 1024;

/// None when the document explains nothing.
std::optional<TavuError> ReadError(const QByteArray& document) {
    QXmlStreamReader xml(document);
    if (!xml.readNextStartElement()) return std::nullopt;
    if (xml.name() == QLatin1StringView("Response")) {
        bool isNumber = false;
        const int code = xml.attributes().value("code").toInt(&isNumber);
        return isNumber ? std::optional(TavuError{code, xml.attributes().value("status").toString()}) : std::nullopt;
    }
    if (xml.name() != QLatin1StringView("errors")) return std::nullopt;
    while (xml.readNextStartElement()) {
        if (xml.name() == QLatin1StringView("error")) {
            const QString text = xml.readElementText();
            return xml.hasError() ? std::nullopt : std::optional(TavuError{.status = text});
        }
        xml.skipCurrentElement();
    }
    return std::nullopt;
}

}  // namespace

TavuHttpResponse::TavuHttpResponse(std::shared_ptr<QNetworkReply> reply, Body body, std::chrono::milliseconds timeout,
                                   Origin origin)
    : reply_(std::move(reply)),
      timeout_(timeout),
      origin_(origin),
      statusCode_(reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt()),
      statusReason_(reply_->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString()) {
    for (const auto& [name, values] : reply_->rawHeaderPairs())
        for (const QByteArray& value : values.split('\n')) headers_.Append(name, value);  // Qt joins several cookies
    const bool hasBody = reply_->operation() != QNetworkAccessManager::HeadOperation && statusCode_ != 304;
    if (hasBody) missing_ = headers_.Get("Content-Length").toLongLong();
    if (body == Body::AsItComes) return;
    coding_ = ParseContentCoding(ContentEncoding());
    if (!coding_) return;
    headers_.Remove("Content-Encoding");
    headers_.Remove("Content-Length");
}

QString TavuHttpResponse::ContentType() const {
    return QString::fromLatin1(headers_.Get("Content-Type")).section(';', 0, 0).trimmed();
}

Async::Task<bool> TavuHttpResponse::IsWebPageAsync(std::stop_token token) {
    if (!IsSuccessStatusCode() || ContentType().compare("text/html", Qt::CaseInsensitive) != 0) co_return false;
    while (!reply_->bytesAvailable() && !reply_->isFinished()) co_await Progress(reply_, token);
    QByteArray begin = reply_->peek(pageBegin);
    if (const auto coding = coding_ ? coding_ : ParseContentCoding(ContentEncoding())) {
        Inflater inflater(*coding);
        inflater.Give(begin);
        begin = inflater.Take(pageBegin);
    }
    // Some web servers give this type to every file, and some confirm a command with a page that repeats the status.
    if (begin.isEmpty() || begin.contains('\0') || begin.contains("200 OK")) co_return false;
    Log("TavuHttpClient").Error("Web page from {0}: {1}", Url(), QString::fromUtf8(begin).left(256));
    co_return true;
}

std::optional<qint64> TavuHttpResponse::ContentLength() const {
    // The second header is the uncompressed length, which servers add to bodies that they compress.
    for (const char* name : {"Content-Length", "X-Tavu-Content-Original-Length"}) {
        bool isNumber = false;
        const qint64 length = headers_.Get(name).toLongLong(&isNumber);
        if (isNumber && length >= 0) return length;
    }
    return std::nullopt;
}

Async::Task<QByteArray> TavuHttpResponse::ReceiveAsync(qint64 limit, std::stop_token token) {
    try {
        while (!reply_->bytesAvailable()) {
            ThrowIfFailed(*reply_);
            if (reply_->isFinished()) {
                // When the connection breaks at a certain moment, Qt reports the regular end of the body.
                if (missing_ > 0) throw TavuException("Connection closed");
                co_return QByteArray();
            }
            co_await Progress(reply_, token);
        }
        const QByteArray piece = reply_->read(limit);
        missing_ -= piece.size();
        co_return piece;
    } catch (const HttpRequestException& failure) {
        throw TavuException(QString(failure.what()));
    }
}

Async::Task<QByteArray> TavuHttpResponse::ReadAsync(qint64 limit, std::stop_token token) {
    if (!coding_) co_return co_await ReceiveAsync(limit, token);
    if (!inflater_) inflater_.emplace(*coding_);
    while (true) {
        if (const QByteArray piece = inflater_->Take(limit); !piece.isEmpty()) co_return piece;
        const QByteArray received = co_await ReceiveAsync(pieceSize, token);
        if (received.isEmpty()) break;
        inflater_->Give(received);
    }
    if (inflater_->IsCutOff()) throw TavuException("Connection closed");
    co_return QByteArray();
}

Async::Task<QByteArray> TavuHttpResponse::ReadContentAsync(qint64 limit, std::stop_token token) {
    QByteArray content;
    content.reserve(qsizetype(std::min(ContentLength().value_or(0), limit)));
    while (true) {
        const QByteArray piece = co_await ReceiveAsync(pieceSize, token);
        if (piece.isEmpty()) break;
        content += piece;
        if (content.size() > limit) throw TavuException("The answer is too long");
    }
    if (!coding_) co_return content;
    co_return co_await Async::RunInBackground(
        [content, coding = *coding_, limit] { return Inflate(content, coding, limit); });
}

Async::Task<QByteArray> TavuHttpResponse::ReadShortContentAsync(qint64 limit) {
    Async::Scope reading({});
    const auto content = ReadContentAsync(limit, reading.Token());
    co_await Async::First(content, Async::Clock::Current().DelayAsync(timeout_, reading.Token()));
    if (!content.IsDone())
        throw TavuException("Timeout reading the answer of " + Url().host(),
                            std::make_exception_ptr(TimeoutException()));
    co_return co_await content;
}

Async::Task<QString> TavuHttpResponse::ReadContentAsStringAsync(qint64 limit, std::stop_token token) {
    const QByteArray content = co_await ReadContentAsync(limit, token);
    static const QRegularExpression charset("charset=\"?([^\";\\s]+)", QRegularExpression::CaseInsensitiveOption);
    const auto named = QStringConverter::encodingForName(
        charset.match(QString::fromLatin1(headers_.Get("Content-Type"))).captured(1).toLatin1());
    const auto marked = QStringConverter::encodingForData(content);
    co_return QStringDecoder(named ? *named : marked.value_or(QStringConverter::Utf8))(content);
}

Async::Task<> TavuHttpResponse::ThrowIfUnsuccessfulAsync(std::stop_token token) {
    if (IsSuccessStatusCode()) co_return;
    std::optional<TavuError> error;
    if (IsXml()) {
        Async::Scope explanation(token);
        explanation.EndAfter(timeout_);
        try {
            const QByteArray document = co_await ReadContentAsync(maximumErrorDocument, explanation.Token());
            const auto coding = ParseContentCoding(ContentEncoding());
            error = ReadError(coding ? Inflate(document, *coding, maximumErrorDocument) : document);
        } catch (const std::exception&) {
            Async::ThrowIfCanceled(token);  // an incomplete document explains nothing
        }
    }
    const auto fail = [this](auto failure) {
        failure.address = Url();
        throw failure;
    };
    if (error) fail(TavuErrorException(StatusCode(), *error));
    fail(TavuHttpException(StatusCode()));
}

}  // namespace TavuNet
