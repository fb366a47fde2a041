#pragma once

#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpRequest.h>
#include <Net/Tracing/Log.h>

#include <stop_token>

namespace Tavu {

/// How log lines call the one who takes commands.
inline constexpr TavuNet::Log playerLog{"PlayerRequestHandler"};

/// What a controller wants, whichever way it came.
struct PlayerCommand {
    QString Section() const { return TavuNet::PathParser(path).Segments().value(1); }
    QString Name() const { return TavuNet::PathParser(path).Segments().value(2); }

    QString path;  ///< "/player/playback/play"
    TavuNet::QueryStringBuilder query;
    TavuNet::HeaderTable headers;

    /// Who asked our listener; null for a command that others have relayed.
    QHostAddress peer;
    /// Nobody else can read the answer.
    bool isAnswerSecure = false;
    /// Stops when nobody waits for the answer any more. What is begun is carried out all the same.
    std::stop_token wait;
};

}  // namespace Tavu
