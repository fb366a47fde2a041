#include "RemoteControlStatus.h"

#include <Foundation/Texts/Resources.h>

namespace Tavu {

using TavuNet::TimelineState;

QString RemoteControlStatus::Status() const {
    if (!localStatus.isEmpty()) return localStatus;
    if (!state) return Resources::GetString("RemoteControlStatus_Connecting");
    switch (*state) {
        case TimelineState::Playing: return Resources::GetString("RemoteControlStatus_Playing").arg(player);
        case TimelineState::Paused: return Resources::GetString("RemoteControlStatus_Paused").arg(player);
        case TimelineState::Buffering: return Resources::GetString("RemoteControlStatus_Buffering").arg(player);
        case TimelineState::Stopped: return Resources::GetString("RemoteControlStatus_Stopped");
        case TimelineState::Error: return Resources::GetString("RemoteControlStatus_Error").arg(error);
    }
    return {};
}

void RemoteControlStatus::OnTimelineReceived(const TavuNet::TimelineData& timeline) {
    if (!timeline.playState) return;
    if (timeline.playState == TimelineState::Error) error = timeline.status;
    // After a failure a player reports the error, and then that it has stopped. The error stays in view.
    if (timeline.playState != TimelineState::Stopped || state != TimelineState::Error) state = timeline.playState;
}

}  // namespace Tavu
