#pragma once

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/ServerMediaDecision.h>

namespace Tavu {

/// A server's order to stop, which is obeyed as soon as its data are used up.
struct ServerTermination {
    QString reason;
    std::chrono::milliseconds receivedAt;  ///< by the clock's `Uptime`

    /// The page has shown the reason, and for long enough. To be asked before anything else comes in its place.
    bool WasRead(const VideoPlayerPageDataSource& data) const;
};

/// Tells who has not read it.
void ShowTerminationDialog(const ServerTermination& termination);

}  // namespace Tavu
