#pragma once

#include <QString>

namespace Tavu {

/// Why a player gave up on a file.
struct PlayerError {
    enum class Cause {
        Other,           ///< as `detail` says
        Late,            ///< playback did not start in time
        ConnectionLost,  ///< the server stopped sending it
        ServerNotFound,
        Refused,  ///< the server refuses to send it
        FileNotFound,
        NotDownloaded,  ///< the copy has yet to be transferred to this device
        DiskMissing,    ///< the disk with the synced media is not connected
        UnknownFormat,
        NoDecoder,
        Damaged,
    };

    Cause cause = Cause::Other;
    QString detail = {};

    bool IsAboutConnection() const { return cause == Cause::ConnectionLost || cause == Cause::ServerNotFound; }

    /// For the log and the usage metrics. The user reads it only when it has no code.
    QString Message() const;
    /// For the user. `server` is the name of the file's server, if it is known. `hasPlayed` tells whether this device
    /// has played the file up to the failure, so that it can.
    QString Reason(const QString& server, bool hasPlayed = false) const;
};

}  // namespace Tavu
