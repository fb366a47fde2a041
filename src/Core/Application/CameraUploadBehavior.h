#pragma once

#include "ApplicationBehavior.h"

#include <Foundation/CameraUpload/CameraUploadSchedule.h>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class Preferences;

/// Remembers whose photos are uploaded from this device, and schedules the upload.
class CameraUploadApplicationBehavior : public ApplicationBehavior {
public:
    CameraUploadApplicationBehavior(Preferences& preferences, const TavuNet::TavuServerManager& serverManager)
        : preferences_(preferences), serverManager_(serverManager) {}

    void OnInitializingProcess() override;
    void OnStarted() override;

private:
    Preferences& preferences_;
    const TavuNet::TavuServerManager& serverManager_;
    const std::shared_ptr<CameraUploadSchedule> schedule_ = Async::Make<CameraUploadSchedule>();
};

}  // namespace Tavu
