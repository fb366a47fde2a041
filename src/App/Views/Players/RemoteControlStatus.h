#pragma once

#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// The line that says how another player is doing. Main thread only.
struct RemoteControlStatus {
    QString player;
    QString localStatus;  ///< what we have to say ourselves, such as that a command failed; hides the rest
    std::optional<TavuNet::TimelineState> state;  ///< none before the player has told anything
    QString error;                                ///< in the player's words

    /// For the user.
    QString Status() const;
    void OnTimelineReceived(const TavuNet::TimelineData& timeline);
};

}  // namespace Tavu
