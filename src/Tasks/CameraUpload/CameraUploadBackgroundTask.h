#pragma once

#include <Foundation/CameraUpload/CameraUploadManager.h>
#include <Tasks/BackgroundTask.h>

namespace Tavu {

/// Uploads the new files of the camera folder, once. Does nothing while the battery is low or the network costs money.
class CameraUploadBackgroundTask : public BackgroundTask {
public:
    const char* Name() const override { return "CameraUploadBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::CameraUploadBackgroundTask; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override;

private:
    static Async::Task<> UploadAsync(Process* process, std::stop_token token);
};

}  // namespace Tavu
