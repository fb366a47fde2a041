#pragma once

#include <Net/Http/QueryString.h>

#include <QMap>

namespace TavuNet {

enum class TavuPubSubCommandId {
    Unknown = 0,
    RelayStarted = 1,
    RelayDisconnected = 2,
    ProcessRemoteControlCommand = 3
};

/// What a controller wants from this device, and where it expects the answer.
struct TavuPubSubCommand {
    QString commandId;
    QString path;  ///< "/player/playback/play"
    QString clientIdentifier;
    QString deviceName;
    QString replyEndpoint;
    QueryStringBuilder query;
};

/// A message that arrived through the account service.
struct TavuPubSubMessage {
    /// Fails with an `XmlException`.
    static TavuPubSubMessage FromXml(const QByteArray& text);

    TavuPubSubCommandId command = TavuPubSubCommandId::Unknown;
    QMap<QString, QString> attributes;  ///< all but "command"
    std::vector<TavuPubSubCommand> children;
};

}  // namespace TavuNet
