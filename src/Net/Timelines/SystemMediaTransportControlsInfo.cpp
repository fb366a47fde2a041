#include "SystemMediaTransportControlsInfo.h"

#include <Net/Storage/Saved.h>

namespace TavuNet {

void SystemMediaTransportControlsInfo::Members(Saved& saved) {
    saved("IsNextEnabled", isNextEnabled);
    saved("IsPreviousEnabled", isPreviousEnabled);
    saved("IsStepBackwardEnabled", isStepBackwardEnabled);
    saved("IsStepForwardEnabled", isStepForwardEnabled);
    saved("IsStopEnabled", isStopEnabled);
    saved("MediaType", mediaType);
    saved("RepeatState", repeatState);
    saved("Status", status);
    saved("Subtitle", subtitle);
    saved("Thumbnail", thumbnail);
    saved("Title", title);
}

}  // namespace TavuNet
