#pragma once

#include "TavuSyncItem.h"

#include <Net/TavuException.h>

/// What was taken along has three addresses. Its server has it at "/library/metadata/42". This device's own server has
/// it at the same path below the device's and the server's identifiers: "/sync/d1/s1/library/metadata/42", which is
/// called a server path here. And it lies in a file, whose local path begins in the folder of `SyncStorage`:
/// "sync/d1/s1/library/metadata/42". Any thread; none of this looks at the disk.
namespace Tavu {

inline constexpr char SyncRoot[] = "sync";
inline constexpr char SyncRootPath[] = "/sync";
/// The container that a server has at a path, in the folder of that path.
inline constexpr char IndexFilename[] = "index.xml.gz";

/// A name in the path is too long for a file.
struct SyncMaxPathException : TavuNet::TavuException {
    explicit SyncMaxPathException(const QString& path) : TavuException("Unsupported long path: " + path) {}
};

/// Whether a text is a path below "/sync". Nothing needs to exist there.
bool IsServerPath(QStringView text);

/// The server path of everything that is synced to this device.
QString GetDevicePath();
/// The server path of everything that comes from a server; empty for no server. Fails with a `TavuException` for
/// identifiers that mean another place, like "..", as do those that follow.
QString GetServerPath(const QString& serverId);
QString GetServerPathForSyncItem(const TavuSyncItem& item);
/// The server path of an item that a channel has at `path`, which may be an address elsewhere.
QString ChannelPathToServerPath(const QString& serverId, const QString& channel, const QString& path);
/// The server path of what a server has at `originalPath`, which begins with "/".
QString OriginalServerPathToServerPath(const QString& serverId, const QString& originalPath);

/// Where to find `originalPath` of the server that `address` is from: beside it, also on another device that took it
/// along. For a server's own address this is simply the path.
QString ToPathBeside(const QString& address, const QString& originalPath);

struct OriginalPath {
    QString serverId;
    QString path;  ///< begins with "/"
};
/// The inverse; none for a path above the content of one server.
std::optional<OriginalPath> ExtractOriginalPath(const QString& serverPath);
/// The same, and for an item of a channel its key there. Empty for none.
QString ServerPathToOriginalServerPath(const QString& serverPath);

/// The one way from a server's word to a file. Without its query, and always in the folder of the server that the path
/// names: fails with a `TavuException` for a path with "." or "..". Names that are too long for a file become a hash,
/// where that is possible; else this is a `SyncMaxPathException`.
QString ServerPathToLocalPath(const QString& serverPath);
/// The same for a path that a server has sent. Fails when it leads out of that server's own folder.
QString ServerPathToLocalPath(const QString& serverPath, const QString& serverId);
/// The inverse, except for names that became a hash.
QString LocalPathToServerPath(const QString& localPath);

}  // namespace Tavu
