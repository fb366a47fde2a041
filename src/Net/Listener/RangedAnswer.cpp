#include "RangedAnswer.h"

#include "MimeType.h"

#include <Net/Tracing/Log.h>

#include <QFile>

#include <algorithm>

namespace TavuNet {

namespace {

constexpr Log rangeLog{"TavuHttpResponse"};

struct Part {
    qint64 begin, end;  ///< `end` is one past the last byte
};

/// The requested range; none for the whole body. It is empty when it lies behind the end of the body.
std::optional<Part> AskedPart(const TavuHttpRequest& request, qint64 length) {
    const auto [begin, end] = std::pair(request.rangeBegin, request.rangeEnd);
    const auto text = [](std::optional<qint64> place) { return place ? QString::number(*place) : QString(); };
    if (begin || end) rangeLog.Verbose("Range request {0}-{1}", text(begin), text(end));
    if (begin) return Part{std::min(*begin, length), std::min(end.value_or(length), length - 1) + 1};
    if (!end || *end == 0 || length == 0) return std::nullopt;
    return Part{std::max<qint64>(length - *end, 0), length};  // the last `*end` bytes
}

}  // namespace

TavuHttpAnswer AnswerWithRange(const TavuHttpRequest& request, std::shared_ptr<QIODevice> body,
                               const QByteArray& contentType) {
    const qint64 length = body->size();
    const auto part = AskedPart(request, length);
    if (part && part->begin >= part->end) return TavuHttpAnswer(416);
    if (part) rangeLog.Verbose("Seeking to {0}", part->begin);
    if (part && !body->seek(part->begin)) {
        rangeLog.Error("seeking to {0}: {1}", part->begin, body->errorString());
        return TavuHttpAnswer(500);
    }

    TavuHttpAnswer answer(part ? 206 : 200, std::move(body), part ? part->end - part->begin : length, contentType);
    if (part)
        answer.headers.Add("Content-Range",
                           QStringLiteral("bytes %1-%2/%3").arg(part->begin).arg(part->end - 1).arg(length).toLatin1());
    answer.headers.Add("Accept-Ranges", "bytes");
    return answer;
}

TavuHttpAnswer AnswerWithFile(const TavuHttpRequest& request, const QString& path) {
    auto file = std::make_shared<QFile>(path);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        rangeLog.Error("opening file {0} for read: {1}", path, file->errorString());
        return TavuHttpAnswer(500);
    }
    return AnswerWithRange(request, std::move(file), MimeType::MimeTypeFromFilename(path).toLatin1());
}

}  // namespace TavuNet
