#pragma once

#include <Async/Task.h>
#include <Net/Devices/TavuServerManager.h>

/// Where the photos of this device can be uploaded, and where the user wants them. Main thread.
namespace Tavu {

/// Whether a server accepts photos from its own user or home. It need not be reachable now.
bool TakesCameraUploads(const TavuNet::TavuServer& server);
/// The servers that accept photos and can be reached now, the nearest first.
QList<std::shared_ptr<TavuNet::TavuServer>> GetServersForCameraUpload(const TavuNet::KnownDevices& known);
/// Whether one of these servers belongs to the user, who may then add a library to it.
bool HasOwnedServerForCameraUpload(const TavuNet::KnownDevices& known);
/// Whether a server that can be reached is too old to accept photos.
bool HasObsoleteServersForCameraUpload(const TavuNet::KnownDevices& known);

/// A photo library on a server. Its identifiers are empty until it has been created.
struct CameraUploadSection {
    std::shared_ptr<TavuNet::TavuServer> server;
    QString title;
    QString sectionId = {};
    QString locationId = {};  ///< identifies the first folder of the library

    /// Reads an entry of a server's list of libraries.
    static CameraUploadSection From(const TavuNet::TavuItem& item, std::shared_ptr<TavuNet::TavuServer> server);
};

/// Whether this is the library that was chosen last, so that photos may have been uploaded to it.
bool IsCameraUploadLibrary(const QString& serverUuid, const QString& title);

enum class ExistingSection { Refused, Taken };

/// Creates the library `name`. When there are several of this name, the one that the user has chosen before is taken.
/// When it is the chosen one and the server has lost it, all files count as new. Fails with a `TavuException`, and with
/// a `Platform::SqliteException` when that cannot be recorded.
Async::Task<CameraUploadSection> CreateLibrarySectionAsync(QString serverUuid, QString name, ExistingSection existing,
                                                           bool enablePhotoAutoTags, std::stop_token token);

/// Returns the folder for an album within the library; `albumName` may be empty. When other devices have uploaded to a
/// folder "Camera Roll" there, it is used for this device, too.
Async::Task<QString> VerifyAlbumAndModifyIfNecessaryAsync(CameraUploadSection section, QString albumName,
                                                          std::stop_token token);

/// The user's choice in the settings.
struct CameraUploadChoice {
    bool isEnabled = false;
    QString serverUuid;
    QString sectionTitle;
    QString albumName;

    static CameraUploadChoice Current();
    bool operator==(const CameraUploadChoice&) const = default;
};

/// The user's choice with the library and folder that exist on the server.
struct CameraUploadTarget {
    CameraUploadSection section;
    QString folder;
    CameraUploadChoice choice;
};
/// Creates the library again when it was removed; look for the files to upload afterwards, since all are missing there.
/// Fails like `CreateLibrarySectionAsync`, and is cancelled when the user chooses another target meanwhile.
Async::Task<CameraUploadTarget> FindCameraUploadTargetAsync(std::stop_token token);

}  // namespace Tavu
