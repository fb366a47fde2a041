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

    /// The player got the file, and can't make anything of it.
    bool IsAboutContent() const {
        return cause == Cause::UnknownFormat || cause == Cause::NoDecoder || cause == Cause::Damaged;
    }
    bool IsAboutConnection() const { return cause == Cause::ConnectionLost || cause == Cause::ServerNotFound; }

    /// For whoever looks for the reason: the log, the usage metrics, and people for whom we know nothing better.
    QString Message() const;
};

}  // namespace Tavu
