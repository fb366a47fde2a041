#include "PlayerError.h"

#include <QObject>

namespace Tavu {

/// The codes are those that the collectors of the usage metrics know.
QString PlayerError::Message() const {
    switch (cause) {
        case Cause::Other: break;
        case Cause::Late: return QObject::tr("Playback failed to start on time");
        case Cause::ConnectionLost: return "0x80072EFE (InternetConnectionAborted)";
        case Cause::ServerNotFound: return "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D0035 (ServerNotFound)";
        case Cause::Refused: return "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D2EE3 (BadRequest)";
        case Cause::NotDownloaded:
        case Cause::DiskMissing:
        case Cause::FileNotFound: return "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D001A (FileNotFound)";
        case Cause::UnknownFormat:
            return "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D36C4 (UnsupportedByteStreamType)";
        case Cause::NoDecoder: return "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D5212 (TopoCodecNotFound)";
        case Cause::Damaged: return "MF_MEDIA_ENGINE_ERR_DECODE : 0xC00D6D79 (MediaErrDecode)";
    }
    return detail;
}

QString PlayerError::Reason(const QString& server, bool hasPlayed) const {
    const QString name = server.isEmpty() ? QObject::tr("the server") : server;
    switch (cause) {
        case Cause::Late:
        case Cause::Other: break;
        case Cause::ConnectionLost: return QObject::tr("The connection to %1 was lost").arg(name);
        case Cause::ServerNotFound: return QObject::tr("Can’t reach %1").arg(name);
        case Cause::Refused:
            return server.isEmpty() ? QObject::tr("The server refused to send the file")
                                    : QObject::tr("%1 refused to send the file").arg(server);
        case Cause::FileNotFound: return QObject::tr("The file is no longer on %1").arg(name);
        case Cause::NotDownloaded: return QObject::tr("This isn’t on this device");
        case Cause::DiskMissing: return QObject::tr("The disk with your synced media is missing");
        case Cause::UnknownFormat:
        case Cause::NoDecoder:
        case Cause::Damaged:
            return hasPlayed ? QObject::tr("The file ends early or is damaged")
                             : QObject::tr("This file can’t be played");
    }
    return Message();
}

}  // namespace Tavu
