#pragma once

#include <QString>
#include <QUrl>

#include <optional>

namespace Tavu {

/// What a file needs that only our own proxy can give to the player. A server wrote it, so the proxy refuses line
/// breaks in it.
struct LocalProxyInfo {
    std::optional<QString> setUserAgent;  ///< an empty one counts, too
    QString setCookies;
    bool forceAcceptByteRanges = false;

    /// Where our player gets the file at `url`; invalid when the listener is not open. `sendTavuHeaders` tells its
    /// server who we are.
    QUrl ToUrl(const QUrl& url, bool sendTavuHeaders) const;
};

}  // namespace Tavu
