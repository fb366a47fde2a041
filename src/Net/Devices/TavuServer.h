#pragma once

#include "TavuDevice.h"

#include <Net/Model/PropertyContainer.h>

namespace TavuNet {

class Saved;

/// The first versions of the media server that have a feature.
namespace ServerKnowledge {
inline const QVersionNumber CameraUploadVersion{0, 9, 8, 13};
inline const QVersionNumber SyncSharedSectionsVersion{0, 9, 9, 3};
inline const QVersionNumber SyncUserInterfaceVersion{0, 9, 9, 6};
inline const QVersionNumber SyncMediaFlagsVersion{0, 9, 9, 9};
inline const QVersionNumber PlayQueuesVersion{0, 9, 9, 11};
inline const QVersionNumber PlaylistVersion{0, 9, 10, 2};
inline const QVersionNumber ExcludeFieldsVersion{0, 9, 12, 3};
inline const QVersionNumber SinglePartStreamSelectionVersion{0, 9, 12, 5};
inline const QVersionNumber AllowCameraUploadAttributeVersion{0, 9, 12, 5};
inline const QVersionNumber OriginalQualityVersion{0, 9, 13, 0};
inline const QVersionNumber StreamReadyVersion{0, 9, 14, 0};
inline const QVersionNumber AudioOffsetVersion{0, 9, 14, 0};  ///< resumes music tracks where they stopped
inline const QVersionNumber ClaimingVersion{0, 9, 14, 2};
inline const QVersionNumber HubsSearchVersion{0, 9, 16, 0};
inline const QVersionNumber Windows10ProfilesVersion{0, 9, 17, 0};
inline const QVersionNumber StreamingDecisionVersion{0, 9, 17, 0};
}  // namespace ServerKnowledge

/// A section of a server's library.
struct LibrarySectionInfo {
    bool allowSync = false;
    QString uuid;

    void Members(Saved& saved);
    bool operator==(const LibrarySectionInfo&) const = default;
};

/// A media server.
class TavuServer : public TavuDevice {
    Q_OBJECT
public:
    using TavuDevice::TavuDevice;

    /// This application's own server; null while it does not listen.
    static std::shared_ptr<TavuServer> FromSelf();
    /// The server that an object of another server names as its origin, with its connections. It is not added to the
    /// known servers. A server of the user without a token of its own gets `accountToken`. Null when the object names
    /// none.
    static std::shared_ptr<TavuServer> FromAttributes(const PropertyContainer& object, const QString& accountToken);

    // Properties from the account service.
    QString sourceTitle;  ///< who shares it with us
    QString ownerId;
    QString platform;
    bool isHttpsRequired = false;
    /// The domains of the server's secure addresses: "<more>" in "192-168-1-20.<more>". Anybody can announce an address
    /// in the name of a server, with a valid certificate for it; only addresses in these domains get a token.
    QStringList secureDomains;
    bool IsInSecureDomain(const QUrl& address) const;
    /// Reads them from the server's element in the account's list of devices, or in a list of servers.
    void SetServerPropertiesFrom(const PropertyContainer& element);
    /// Copies them from a newly built object for the same server.
    void SetServerPropertiesFrom(const TavuServer& other);

    /// The library's sections, as they were when last fetched.
    QList<LibrarySectionInfo> librarySectionInfo;
    /// Fetches them, at most once a minute; from secondary servers only while they are the primary one. Logs a failure.
    Async::Task<> FetchLibrarySectionsAsync(std::stop_token token);

    /// What the user interface stores for this server. The names have two or three parts, of which the first is one of
    /// these: "LibrarySection:<uuid>:ActivePivotName", "ClaimReminder:PreviousClaim".
    static constexpr char LibrarySectionNs[] = "LibrarySection";  ///< the second part is the section's `uuid`
    static constexpr char ClaimReminderNs[] = "ClaimReminder";    ///< deleted when the server is signed in
    const PropertyContainer& CustomProperties() const { return customProperties_; }
    void SetCustomProperties(const PropertyContainer& properties);
    void SetCustomProperty(const QString& name, const QString& value);

    /// This application's own server.
    bool IsSelf() const;
    /// A secondary server beside full ones, like this application's own.
    bool IsSecondary() const;
    /// Another account shares the server with us.
    bool IsShared() const;
    bool IsObsolete() const override;
    /// Whether it is a full media server of at least this version; false while the version is not known.
    bool IsVersionOrGreater(const QVersionNumber& asked) const;
    /// The ownership of the active connection or, when there is none, of the first.
    ConnectionOwnership Ownership() const;
    bool IsCloudSync() const;
    /// The account service runs this server.
    bool IsCloudServer() const;

    /// "Attic (1.2.3.4, owned)".
    QString ToString() const override;
    std::shared_ptr<TavuDevice> Copy() const override { return CopyOf(*this); }

signals:
    void customPropertiesChanged();

protected:
    void OnConnectionTestedAvailable(const TavuContainer& answer) override;

private:
    static Async::Task<> FetchLibrarySectionsAsync(std::shared_ptr<TavuServer> server, std::stop_token token);
    bool IsRefreshAllowedForLibrarySections() const;
    void PruneObsoleteProperties();

    PropertyContainer customProperties_;
    std::optional<std::chrono::milliseconds> lastLibrarySectionsUpdate_;  ///< by the clock's `Uptime`
};

}  // namespace TavuNet
