#include "Paths.h"

#include "QueryString.h"

#include <Net/Devices/Addresses.h>
#include <Net/Tracing/Invariant.h>

#include <algorithm>
#include <cctype>
#include <string_view>

namespace TavuNet {

namespace {

/// Escapes the characters that no address may hold, a "%" without two digits among them.
QByteArray EscapeForbidden(const QString& address) {
    static constexpr std::string_view allowed =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~:/?#[]@!$&'()*+,;=";
    const QByteArray text = address.toUtf8();
    const auto isHex = [&](qsizetype place) { return place < text.size() && std::isxdigit(uchar(text[place])); };
    QByteArray escaped;
    for (qsizetype place = 0; place < text.size(); ++place) {
        const bool isEscape = text[place] == '%' && isHex(place + 1) && isHex(place + 2);
        if (isEscape || allowed.find(text[place]) != allowed.npos) escaped += text[place];
        else escaped += '%' + text.mid(place, 1).toHex().toUpper();
    }
    return escaped;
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
    if (!path.startsWith('/')) return base.endsWith('/') ? base + path : base + '/' + path;
    if (!PathHasScheme(base)) return path;
    const qsizetype authority = base.indexOf(UriSchemes::Delimiter) + qstrlen(UriSchemes::Delimiter);
    const auto isPath = [](QChar c) { return c == '/' || c == '?' || c == '#'; };
    return base.left(std::find_if(base.begin() + authority, base.end(), isPath) - base.begin()) + path;
}

QString ToPathSegment(const QString& identifier) {
    if (identifier.isEmpty() || identifier == "." || identifier == "..") throw std::invalid_argument("identifier");
    return QString::fromLatin1(QUrl::toPercentEncoding(identifier, "!$&'()*+,;=:@"));  // what needs no escape there
}

QUrl ParseAddress(const QString& address) {
    if (!address.contains(QLatin1StringView(UriSchemes::Delimiter))) return {};
    const QUrl url = QUrl::fromEncoded(EscapeForbidden(address), QUrl::StrictMode);
    return url.host().isEmpty() ? QUrl() : url;
}

QUrl ParseRequestTarget(const QString& target) {
    QByteArray path = EscapeForbidden(ToRelativeUri(target));
    if (!path.startsWith('/')) return {};
    while (path.startsWith("//")) path.remove(0, 1);  // would begin a host
    return QUrl::fromEncoded(path, QUrl::StrictMode);
}

QString StripQueryString(const QString& address) { return address.section('?', 0, 0); }

bool IsOrder(const QString& address) {
    const QStringList path = UnescapeDataString(StripQueryString(address)).split('/', Qt::SkipEmptyParts);
    if (path.contains("sections") && path.contains("refresh")) return true;  // looks for new files of a library
    const bool isChannel = path.size() == 4 && path[0] == ":" && path[1] == "plugins" && path[3] == "root";
    return !isChannel && std::ranges::any_of(path, [](const QString& segment) {  // wherever ".." leads
        return segment == ":" || segment == "install" || segment == "update" || segment == "uninstall";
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
