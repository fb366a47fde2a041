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
        using enum TavuNet::AccountChange;
        if (change == SignedOut)
            TavuNet::LogExceptionIfFaulted(preferences_.CameraUploadEncryptedAccessToken.SetAsync({}));
        else if (change == SignedIn || change == Created) EndWithoutOwner();
    });
    // The owner may sign in again; the server manager has the owner's new token only some time after that.
    Platform::Listen(&serverManager_, &TavuNet::TavuServerManager::stateChanged, this, [this] {
        if (preferences_.CameraUploadIsEnabled()) TavuNet::LogExceptionIfFaulted(KeepOwnersTokenAsync());
    });
    if (!preferences_.CameraUploadIsEnabled()) return;
    if (preferences_.CameraUploadOwner().isEmpty()) AssignOwner(serverManager_.MyTavuAccount());
    TavuNet::LogExceptionIfFaulted(KeepOwnersTokenAsync());
}

/// After the owner has signed out, nothing is uploaded. Whoever signs in then decides anew, or nobody else could ever
/// upload photos from this device.
void CameraUploadApplicationBehavior::EndWithoutOwner() {
    const bool isOwnerGone = preferences_.CameraUploadEncryptedAccessToken.ToString().isEmpty();
    if (!isOwnerGone || IsOwnedBy(serverManager_.MyTavuAccount())) return;
    {
        const auto together = preferences_.Together();
        preferences_.CameraUploadIsEnabled.Set(false);
        preferences_.CameraUploadServerUuid.Reset();  // this user may have no access to it
        preferences_.CameraUploadAlbumName.Reset();
    }
    TavuNet::LogExceptionIfFaulted(schedule_->UnregisterAsync());
}

void CameraUploadApplicationBehavior::OnStarted() {
    if (preferences_.CameraUploadIsEnabled()) TavuNet::LogExceptionIfFaulted(schedule_->RegisterAsync());
}

}  // namespace Tavu
