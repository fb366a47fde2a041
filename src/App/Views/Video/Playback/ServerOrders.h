#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/ServerMediaDecision.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

#include <variant>

namespace Tavu {

/// A server's order to end playback. It is carried out when the data that were buffered before have been played.
struct ServerTermination {
    int code;
    QString reason;
    std::chrono::milliseconds receivedAt;  ///< by the clock's `Uptime`

    /// Shows the reason in a dialog, unless the page has shown it for long enough. To be called before the page shows
    /// another message.
    void TellUnlessShown(const VideoPlayerPageDataSource& data) const;
};

/// Reads the server's orders from its answers to timelines: to play a film in another way, or to end it.
class ServerOrders {
public:
    using Order = std::variant<std::monostate, ServerMediaDecision, ServerTermination>;

    Order Read(const ServerMediaDecision& decision, const VideoPlayback& film, PlayerState state);

private:
    bool IsNews(const ServerMediaDecision& decision, const VideoPlayback& film) const;

    std::optional<ServerMediaDecision> decision_;  ///< the last decision that was an order
    std::chrono::milliseconds decidedAt_{};        ///< by the clock's `Uptime`
};

}  // namespace Tavu
