#include "Paths.h"

#include "QueryString.h"

#include <Net/Devices/Addresses.h>
#include <Net/Tracing/Invariant.h>

#include <QRegularExpression>

#include <algorithm>
#include <array>
#include <cctype>

namespace TavuNet {

namespace {

/// Escapes the characters that a URL must not contain, and each "%" that does not begin an escape.
QByteArray EscapeForbidden(const QString& address) {
    static constexpr auto isAllowed = [] {
        std::array<bool, 256> table{};
        for (const char letter : "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~:/?#[]@!$&'()*+,;=")
            table[uchar(letter)] = letter != 0;
        return table;
    }();
    const QByteArray text = address.toUtf8();
    if (std::ranges::all_of(text, [](char letter) { return isAllowed[uchar(letter)]; })) return text;
    const auto isHex = [&](qsizetype place) { return place < text.size() && std::isxdigit(uchar(text[place])); };
    QByteArray escaped;
    for (qsizetype place = 0; place < text.size(); ++place) {
        const bool isEscape = text[place] == '%' && isHex(place + 1) && isHex(place + 2);
        if (isEscape || isAllowed[uchar(text[place])]) escaped += text[place];
        else escaped += '%' + text.mid(place, 1).toHex().toUpper();
    }
    return escaped;
}

/// A path below ":" is a command to the server, except for pictures and the root list of a channel.
bool IsHarmlessBelowColon(const QStringList& path) {
    const bool isOfChannel = path.value(0) == "plugins" && path.size() > 2;
    return path.value(0) == "resources" || (isOfChannel && path[2] == "resources") ||
           (isOfChannel && path[2] == "root" && path.size() == 3);
}

bool IsCommandPath(const QString& address) {
    const QString target = StripQueryString(SafeAbsolutePathAndQuery(address)).section('#', 0, 0);
    const QStringList path = UnescapeDataString(target).split('/', Qt::SkipEmptyParts);
    // Some servers may resolve "." and "..", so with them any segment could be the last one.
    const bool hasDots = path.contains(".") || path.contains("..");
    for (qsizetype i = path.indexOf(":"); i >= 0; i = path.indexOf(":", i + 1))
        if (hasDots || !IsHarmlessBelowColon(path.sliced(i + 1))) return true;
    if (path.contains("sections") && path.contains("refresh")) return true;  // scans a library for new files
    const auto changesChannel = [](const QString& segment) {
        return segment == "install" || segment == "update" || segment == "uninstall";
    };
    return hasDots ? std::ranges::any_of(path, changesChannel) : !path.isEmpty() && changesChannel(path.last());
}

}  // namespace

bool UriSchemes::IsHttpOrHttps(const QString& scheme) { return scheme == Http || scheme == Https; }

bool PathHasScheme(const QString& text) {
    const auto begins = {"http://", "https://", "rtmp://", "tavu://"};
    return std::ranges::any_of(begins, [&](const char* begin) { return text.startsWith(QLatin1StringView(begin)); });
}

QString CombinePaths(const QString& base, const QString& path) {
    Invariant::Assert(!base.startsWith("file://") && !path.startsWith("file://"), "no local files");
    if (base.isEmpty() || PathHasScheme(path)) return path;
    if (path.isEmpty()) return base;
    if (!path.startsWith('/')) {
        const QString document = StripQueryString(base);
        return document.endsWith('/') ? document + path : document + '/' + path;
    }
    if (!PathHasScheme(base)) return path;
    const qsizetype authority = base.indexOf(UriSchemes::Delimiter) + qstrlen(UriSchemes::Delimiter);
    const auto isPath = [](QChar c) { return c == '/' || c == '?' || c == '#'; };
    return base.left(std::find_if(base.begin() + authority, base.end(), isPath) - base.begin()) + path;
}

QString ToPathSegment(const QString& identifier) {
    if (identifier.isEmpty() || identifier == "." || identifier == "..") throw std::invalid_argument("identifier");
    return QString::fromLatin1(QUrl::toPercentEncoding(identifier, "!$&'()*+,;=:@"));  // allowed in a segment
}

QUrl ParseAddress(const QString& address) {
    if (!address.contains(QLatin1StringView(UriSchemes::Delimiter))) return {};
    const QUrl url = QUrl::fromEncoded(EscapeForbidden(address), QUrl::StrictMode);
    return url.host().isEmpty() ? QUrl() : url;
}

QUrl ParseRequestTarget(const QString& target) {
    QByteArray path = EscapeForbidden(ToRelativeUri(target));
    if (!path.startsWith('/')) return {};
    while (path.startsWith("//")) path.remove(0, 1);  // "//" would begin a host name
    return QUrl::fromEncoded(path, QUrl::StrictMode);
}

QString StripQueryString(const QString& address) { return address.section('?', 0, 0); }

bool IsCommand(const QString& address) {
    if (!IsCommandPath(address)) return false;
    // Scaling a picture is harmless, unless the address of that picture, which the server then fetches, is a command.
    static const QRegularExpression scaledPicture("^(/tms)?/photo/:/transcode$");
    if (!scaledPicture.match(StripQueryString(ToRelativeUri(address))).hasMatch()) return true;
    const QStringList parameters = address.section('?', 1).split('&');
    return std::ranges::any_of(parameters, [](const QString& parameter) {
        return IsCommandPath(UnescapeDataString(parameter.section('=', 1)));
    });
}

PathParser::PathParser(const QString& path) {
    if (!path.startsWith('/')) return;
    segments_ = path.section('?', 0, 0).section('#', 0, 0).split('/', Qt::SkipEmptyParts);
}

bool PathParser::IsPlayQueuePath() const { return segments_.value(0) == "playQueues"; }

std::optional<int> PathParser::MetadataId() const {
    if (segments_.value(0) != "library" || segments_.value(1) != "metadata") return std::nullopt;
    bool isNumber = false;
    const int id = segments_.value(2).toInt(&isNumber);
    return isNumber ? std::optional(id) : std::nullopt;
}

bool PathParser::IsMetadataItemChildrenPath() const {
    return segments_.size() == 4 && segments_[0] == "library" && segments_[1] == "metadata" &&
           segments_[3] == "children";
}

}  // namespace TavuNet
