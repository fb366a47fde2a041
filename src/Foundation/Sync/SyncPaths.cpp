#include "SyncPaths.h"

#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tools/Text.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <climits>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log pathsLog{"SyncStorage"};  // the category of all log lines about the storage

/// While a file is written, its name has four more letters.
bool IsTooLong(const QString& name) { return IsLongerInUtf8(name, NAME_MAX - qsizetype(sizeof(".tmp") - 1)); }

QString HashOf(const QString& text) {
    const QString hash = ToSha1(text);
    return hash.left(hash.size() / 2);
}

/// Replaces a name that is too long for a file by a hash. Only the last name in the path of a channel item or a media
/// flag can be replaced.
QStringList Shorten(QStringList names, const QString& serverPath) {
    const bool isOfThisDevice = serverPath.startsWith(GetDevicePath() + '/');
    if (isOfThisDevice && names.size() == 7 && names[3] == "channels") {
        names[6] = HashOf(UnescapeDataString(names[6]));
    } else if (isOfThisDevice && names.size() == 9 &&
               names.mid(3, 4) == QStringList{"system", "bundle", "media", "flags"}) {
        names[8] = HashOf(names[7] + '/' + UnescapeDataString(names[8]));
    }
    if (!std::ranges::any_of(names, IsTooLong)) return names;
    pathsLog.Debug("Unsupported long path: {0}", serverPath);
    throw SyncMaxPathException(serverPath);
}

/// Servers and channels choose their identifiers, which may be no valid folder name, like "..".
QString ToName(const QString& identifier) {
    try {
        return ToPathSegment(identifier);
    } catch (const std::invalid_argument&) {
        throw TavuException("No folder can be called so: " + identifier);
    }
}

}  // namespace

bool IsServerPath(QStringView text) { return text.startsWith(QLatin1StringView(SyncRootPath)); }

QString GetDevicePath() {
    return QLatin1StringView(SyncRootPath) + '/' + ToPathSegment(TavuDefaultHttpHeaders::Current().clientIdentifier);
}

QString GetServerPath(const QString& serverId) {
    return serverId.isEmpty() ? QString() : GetDevicePath() + '/' + ToName(serverId);
}

QString GetServerPathForSyncItem(const TavuSyncItem& item) {
    const TavuSyncLocation location = item.location.value_or(TavuSyncLocation());
    return location.uri.startsWith("channel:") ? ChannelPathToServerPath(item.serverId, location.Host(), location.path)
                                               : OriginalServerPathToServerPath(item.serverId, location.path);
}

QString ChannelPathToServerPath(const QString& serverId, const QString& channel, const QString& path) {
    return GetServerPath(serverId) + "/channels/" + ToName(channel) + "/key/" + EscapeDataString(path);
}

QString OriginalServerPathToServerPath(const QString& serverId, const QString& originalPath) {
    Invariant::Assert(originalPath.startsWith('/') && !IsServerPath(originalPath), "a path on a server");
    return GetServerPath(serverId) + '/' + originalPath.mid(1);
}

QString ToPathBeside(const QString& address, const QString& originalPath) {
    return IsServerPath(address) ? address.section('/', 0, 3) + originalPath : originalPath;
}

std::optional<OriginalPath> ExtractOriginalPath(const QString& serverPath) {
    const QString serverId = serverPath.section('/', 3, 3);
    const qsizetype begin = serverPath.section('/', 0, 3).size();
    if (serverId.isEmpty() || begin == serverPath.size()) return std::nullopt;
    return OriginalPath{UnescapeDataString(serverId), serverPath.mid(begin)};
}

QString ServerPathToOriginalServerPath(const QString& serverPath) {
    Invariant::Assert(IsServerPath(serverPath), "a path below /sync");
    const auto original = ExtractOriginalPath(serverPath);
    if (!original) return {};
    const QStringList names = original->path.split('/', Qt::SkipEmptyParts);
    const bool isOfChannel = original->path.startsWith("/channels") && names.size() == 4;
    return isOfChannel ? UnescapeDataString(names[3]) : original->path;
}

QString ServerPathToLocalPath(const QString& serverPath) {
    QStringList names = StripQueryString(serverPath).split('/', Qt::SkipEmptyParts);
    for (const QString& name : names)
        if (name == "." || name == ".." || name.contains(QChar::Null))
            throw TavuException("The path leads out of its folder: " + serverPath);
    if (names.isEmpty() || names.first() != SyncRoot) throw TavuException("The path is not below /sync: " + serverPath);
    if (std::ranges::any_of(names, IsTooLong)) {
        names = Shorten(names, serverPath);
        pathsLog.Verbose("Shortened path from {0} to /{1}", serverPath, names.join('/'));
    }
    return names.join('/');
}

QString ServerPathToLocalPath(const QString& serverPath, const QString& serverId) {
    if (!serverPath.startsWith(GetServerPath(serverId) + '/')) throw TavuException("Invalid sync path: " + serverPath);
    return ServerPathToLocalPath(serverPath);
}

QString LocalPathToServerPath(const QString& localPath) { return '/' + localPath; }

}  // namespace Tavu
