#pragma once

#include <QString>
#include <QUrl>

#include <optional>

namespace Tavu {

/// What a server demands with the request for a file, and only our own proxy can send for the player. The proxy refuses
/// line breaks in these values, since they come from a server.
struct LocalProxyInfo {
    std::optional<QString> setUserAgent;  ///< also sent when it is empty
    QString setCookies;
    bool forceAcceptByteRanges = false;

    /// The address at which our player gets the file from the proxy; invalid while the listener is not open.
    /// `sendTavuHeaders` adds the headers that identify this device to the server.
    QUrl ToUrl(const QUrl& url, bool sendTavuHeaders) const;
};

}  // namespace Tavu
