#pragma once

#include <Async/Task.h>
#include <Net/Devices/TavuServerManager.h>

/// Where the photos of this device may go, and where they do. Main thread.
namespace Tavu {

/// Whether a server takes photos of its own user or home, be it on or off.
bool TakesCameraUploads(const TavuNet::TavuServer& server);
/// Those that can be reached now, the nearest first.
QList<std::shared_ptr<TavuNet::TavuServer>> GetServersForCameraUpload(const TavuNet::KnownDevices& known);
/// One of them belongs to the user himself, who may add a library to it.
bool HasOwnedServerForCameraUpload(const TavuNet::KnownDevices& known);
/// One would be there if it were newer.
bool HasObsoleteServersForCameraUpload(const TavuNet::KnownDevices& known);

/// A library of photos. Its identifiers are empty for one that has yet to be made.
struct CameraUploadSection {
    std::shared_ptr<TavuNet::TavuServer> server;
    QString title;
    QString sectionId = {};
    QString locationId = {};  ///< of its first folder

    /// From its element in the list of a server's sections.
    static CameraUploadSection From(const TavuNet::TavuItem& item, std::shared_ptr<TavuNet::TavuServer> server);
};

enum class ExistingSection { Refused, Taken };

/// Makes the library `name`. Of several that are called so, the one that is chosen already is taken. Fails with a
/// `TavuException`.
Async::Task<CameraUploadSection> CreateLibrarySectionAsync(QString serverUuid, QString name, ExistingSection existing,
                                                           bool enablePhotoAutoTags, std::stop_token token);

/// The folder in the section for an album, which may be empty: when other devices have put their photos into a "Camera
/// Roll" there, ours go there, too.
Async::Task<QString> VerifyAlbumAndModifyIfNecessaryAsync(CameraUploadSection section, QString albumName,
                                                          std::stop_token token);

/// What the user has chosen.
struct CameraUploadChoice {
    bool isEnabled = false;
    QString serverUuid;
    QString sectionTitle;
    QString albumName;

    static CameraUploadChoice Current();
    bool operator==(const CameraUploadChoice&) const = default;
};

/// The same, as it is on the server now.
struct CameraUploadTarget {
    CameraUploadSection section;
    QString folder;
    CameraUploadChoice choice;
};
/// Makes the library again when somebody has removed it. Fails with a `TavuException`, and is cancelled when the user
/// chooses something else meanwhile.
Async::Task<CameraUploadTarget> FindCameraUploadTargetAsync(std::stop_token token);

}  // namespace Tavu
