#pragma once

#include <Net/Devices/TavuServerManager.h>

/// Which media servers take the photos of this device. Main thread only.
namespace Tavu {

/// It may take them, be it here now or not.
bool IsEligibleForCameraUpload(const TavuNet::TavuServer& server);
/// Those that can be reached, the nearest first.
QList<std::shared_ptr<TavuNet::TavuServer>> GetServersForCameraUpload();

/// One of the user's servers, or of his home's, is too old.
bool HasObsoleteServersForCameraUpload();
/// One of the user's own is not.
bool HasOwnedServerForCameraUpload();

}  // namespace Tavu
