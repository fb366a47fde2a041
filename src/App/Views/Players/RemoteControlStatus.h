#pragma once

#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// The status line for another player. Main thread only.
struct RemoteControlStatus {
    QString player;
    QString localStatus;  ///< a message of this device, such as that a command failed; replaces the player's status
    std::optional<TavuNet::TimelineState> state;  ///< none before the first timeline
    QString error;                                ///< in the player's words

    /// The text for the user.
    QString Status() const;
    void OnTimelineReceived(const TavuNet::TimelineData& timeline);
};

}  // namespace Tavu
