#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/ServerMediaDecision.h>

#include <variant>

namespace Tavu {

/// A server's order to stop, which is obeyed as soon as its data are used up.
struct ServerTermination {
    int code;
    QString reason;
    std::chrono::milliseconds receivedAt;  ///< by the clock's `Uptime`

    /// In a dialog, unless the page has shown the reason for long enough. To be called before it shows something else.
    void TellUnlessShown(const VideoPlayerPageDataSource& data) const;
};

/// Finds in a server's answers to timelines what it wants of a film: to be played in another way, or to end.
class ServerOrders {
public:
    using Order = std::variant<std::monostate, ServerMediaDecision, ServerTermination>;

    Order Read(const ServerMediaDecision& decision, const VideoPlayback& film, PlayerState state);

private:
    bool IsNews(const ServerMediaDecision& decision, const VideoPlayback& film) const;

    std::optional<ServerMediaDecision> decision_;  ///< the last one that was an order
    std::chrono::milliseconds decidedAt_{};        ///< by the clock's `Uptime`
};

}  // namespace Tavu
