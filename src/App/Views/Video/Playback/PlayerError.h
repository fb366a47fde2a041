#pragma once

#include <QString>

namespace Tavu {

/// Why a player gave up on a file.
struct PlayerError {
    enum class Cause {
        Other,           ///< as `detail` says
        Late,            ///< it did not begin in time
        ConnectionLost,  ///< the server stopped sending it
        ServerNotFound,
        Refused,  ///< the server does not give it away
        FileNotFound,
        UnknownFormat,
        NoDecoder,
        Damaged,
    };

    Cause cause = Cause::Other;
    QString detail = {};

    bool IsAboutConnection() const { return cause == Cause::ConnectionLost || cause == Cause::ServerNotFound; }

    /// For the log and the usage metrics; for people only where it has no code.
    QString Message() const;
};

}  // namespace Tavu
