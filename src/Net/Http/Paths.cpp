#include "Paths.h"

#include <Net/Tracing/Invariant.h>

#include <QUrl>

#include <algorithm>

namespace TavuNet {

bool UriSchemes::IsHttpOrHttps(const QString& scheme) { return scheme == Http || scheme == Https; }

bool PathHasScheme(const QString& text) {
    using namespace UriSchemes;
    return std::ranges::any_of(std::initializer_list<const char*>{Http, Https, Rtmp, Tavu}, [&](const char* scheme) {
        return text.startsWith(QLatin1String(scheme) + QLatin1String(Delimiter));
    });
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

QString StripQueryString(const QString& address) { return address.section('?', 0, 0); }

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
    return segments_.size() == 4 && segments_[0] == "library" && segments_[1] == "metadata" && segments_[3] == "children";
}

}  // namespace TavuNet
