#include "RequestHead.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>

#include <algorithm>
#include <string_view>

namespace TavuNet {

namespace {

constexpr qsizetype maximumTarget = 16 << 10;

[[noreturn]] void Refuse(const char* reason, int statusCode = 400) { throw TavuHttpException(statusCode, reason); }

/// "HTTP/1.1" or "1.1"
QVersionNumber ParseVersion(QByteArray text) {
    if (text.startsWith("HTTP/")) text.remove(0, 5);
    qsizetype end = 0;
    const auto version = QVersionNumber::fromString(QString::fromLatin1(text), &end);
    const bool isVersion = end == text.size() && version.segmentCount() >= 2 && version.segmentCount() <= 4;
    return isVersion ? version : QVersionNumber();
}

bool IsHeaderName(QByteArrayView name) {
    static constexpr std::string_view marks = "!#$%&'*+-.^_`|~";
    return !name.isEmpty() && std::ranges::all_of(name, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               marks.find(c) != marks.npos;
    });
}

void ParseRequestLine(const QByteArray& line, TavuHttpRequest& request) {
    const auto words = line.split(' ');
    const auto method = ParseHttpVerb(words[0]);
    if (!method) Refuse("Invalid HTTP method");
    if (words.value(1).size() > maximumTarget) Refuse("The address is too long", 414);
    request.method = *method;
    request.url = ParseRequestTarget(QString::fromLatin1(words.value(1)));
    if (request.url.isEmpty()) Refuse("Invalid HTTP url");
    if (words.size() == 3) request.version = ParseVersion(words[2]);
    if (request.version.isNull()) Refuse("Invalid HTTP version");
}

void ParseHeader(const QByteArray& line, TavuHttpRequest& request) {
    const qsizetype colon = line.indexOf(':');
    const QByteArray name = line.left(colon).trimmed();
    if (colon == -1 || !IsHeaderName(name)) Refuse("Invalid HTTP request");
    const QByteArray value = line.mid(colon + 1).trimmed();
    // Controllers escape the names of devices. The escapes in cookies are for the media server to which we relay a
    // request, so they stay.
    const bool isCookie = name.compare("Cookie", Qt::CaseInsensitive) == 0;
    request.headers.Set(name, isCookie ? value : QByteArray::fromPercentEncoding(value));
}

void TakeRange(TavuHttpRequest& request) {
    if (!request.headers.Has("Range")) return;
    const auto range = ParseRange(request.headers.Get("Range"));
    if (!range) Refuse("Unexpected range request", 416);
    if (range->first && range->second && *range->first > *range->second) return;
    std::tie(request.rangeBegin, request.rangeEnd) = *range;
}

}  // namespace

TavuHttpRequest ParseRequestHead(const QByteArray& head) {
    TavuHttpRequest request;
    const auto lines = head.split('\n');
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const qsizetype end = lines[i].indexOf('\r');
        if (end == -1 || end != lines[i].size() - 1) Refuse("Invalid HTTP request");
        const QByteArray line = lines[i].left(end);
        if (i == 0) ParseRequestLine(line, request);
        else if (line.isEmpty()) break;
        else ParseHeader(line, request);
    }
    TakeRange(request);
    return request;
}

std::optional<ByteRange> ParseRange(QByteArrayView header) {
    if (!header.startsWith("bytes=")) return std::nullopt;
    const auto places = header.sliced(6).toByteArray().split('-');
    if (places.size() != 2) return std::nullopt;
    ByteRange range;
    for (const auto& [text, place] : {std::pair(&places[0], &range.first), std::pair(&places[1], &range.second)}) {
        if (text->isEmpty()) continue;
        bool isNumber = false;
        *place = text->toLongLong(&isNumber);
        if (!isNumber) return std::nullopt;
    }
    return range.first || range.second ? std::optional(range) : std::nullopt;
}

}  // namespace TavuNet
