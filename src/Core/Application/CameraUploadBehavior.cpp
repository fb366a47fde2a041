#include "CameraUploadBehavior.h"

#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

void CameraUploadApplicationBehavior::OnInitializingProcess() {
    TavuNet::Log("CameraUploadManager").Crumb(TavuNet::TavuEventLevel::Verbose, "Initializing");
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, this, [this](const QString& name) {
        if (name == preferences_.CameraUploadIsEnabled.key) AssignOwner(serverManager_.MyTavuAccount());
    });
    Platform::Listen(&serverManager_, &TavuNet::TavuServerManager::myTavuAccountChanged, this, [this](auto change) {
        // After a sign-out nothing may be uploaded in this user's name. Switching to another user of the home changes
        // nothing.
        if (change == TavuNet::AccountChange::SignedOut)
            TavuNet::LogExceptionIfFaulted(preferences_.CameraUploadEncryptedAccessToken.SetAsync({}));
    });
    // The owner may sign in again; the server manager has the owner's new token only some time after that.
    Platform::Listen(&serverManager_, &TavuNet::TavuServerManager::stateChanged, this, [this] {
        if (preferences_.CameraUploadIsEnabled()) TavuNet::LogExceptionIfFaulted(KeepOwnersTokenAsync());
    });
    preferences_.CameraUploadOwner.Follow(this,
                                          [] { TavuNet::LogExceptionIfFaulted(ForgetUploadsOfLastOwnerAsync()); });
    if (!preferences_.CameraUploadIsEnabled()) return;
    if (preferences_.CameraUploadOwner().isEmpty()) AssignOwner(serverManager_.MyTavuAccount());
    TavuNet::LogExceptionIfFaulted(KeepOwnersTokenAsync());
}

void CameraUploadApplicationBehavior::OnStarted() {
    if (preferences_.CameraUploadIsEnabled()) TavuNet::LogExceptionIfFaulted(schedule_->RegisterAsync());
}

}  // namespace Tavu
