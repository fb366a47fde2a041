#pragma once

#include <Foundation/Lifetime/BackgroundTaskSchedule.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Schedules the background program that uploads new photos. Lives in the program with the window.
class CameraUploadSchedule : public BackgroundTaskSchedule, public Platform::ProcessWide<CameraUploadSchedule> {
public:
    CameraUploadSchedule()
        : BackgroundTaskSchedule("CameraUploadBackgroundTask", "tavu-camera-upload", "Tavu camera upload") {}
};

}  // namespace Tavu
