#pragma once

#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpRequest.h>
#include <Net/Tracing/Log.h>

#include <stop_token>

namespace Tavu {

/// The log category of all code that handles commands.
inline constexpr TavuNet::Log playerLog{"PlayerRequestHandler"};

/// A command of a controller, received directly or relayed by the account service.
struct PlayerCommand {
    QString Section() const { return TavuNet::PathParser(path).Segments().value(1); }
    QString Name() const { return TavuNet::PathParser(path).Segments().value(2); }

    QString path;  ///< "/player/playback/play"
    TavuNet::QueryStringBuilder query;
    TavuNet::HeaderTable headers;

    /// The address of the controller; null for a relayed command.
    QHostAddress peer;
    /// Whether the answer is encrypted on its way.
    bool isAnswerSecure = false;
    /// Is stopped when the controller no longer waits for the answer. The command is carried out all the same.
    std::stop_token wait;
};

}  // namespace Tavu
