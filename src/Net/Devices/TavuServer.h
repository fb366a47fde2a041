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

    /// This application's own one; null while it does not listen.
    static std::shared_ptr<TavuServer> FromSelf();
    /// The one that an object of another server names as its home, with the ways there. It is not added to those that
    /// are known. A server of the user without a token of its own gets `accountToken`. Null when the object names none.
    static std::shared_ptr<TavuServer> FromAttributes(const PropertyContainer& object, const QString& accountToken);

    // What the account service says of it.
    QString sourceTitle;  ///< who shares it with us
    QString ownerId;
    QString platform;
    bool isHttpsRequired = false;
    /// Where the names of its secure addresses end: "<more>" in "192-168-1-20.<more>". Anybody can announce an address
    /// in the name of a server, with a good certificate for it; only those in these domains get a token.
    QStringList secureDomains;
    bool IsInSecureDomain(const QUrl& address) const;
    /// From its element in the list of the account's devices, or in a list of servers.
    void SetServerPropertiesFrom(const PropertyContainer& element);
    /// From one that was built anew and is the same server.
    void SetServerPropertiesFrom(const TavuServer& other);

    /// As they were when somebody last fetched them.
    QList<LibrarySectionInfo> librarySectionInfo;
    /// Fetches them, at most once a minute; from small servers only while they are the primary one. What goes wrong is
    /// logged.
    Async::Task<> FetchLibrarySectionsAsync(std::stop_token token);

    /// What the user interface remembers for this server. Their names have two or three parts, of which the first is
    /// one of these: "LibrarySection:<uuid>:ActivePivotName", "ClaimReminder:PreviousClaim".
    static constexpr char LibrarySectionNs[] = "LibrarySection";  ///< the second part is the section's `uuid`
    static constexpr char ClaimReminderNs[] = "ClaimReminder";    ///< until the server is signed in
    const PropertyContainer& CustomProperties() const { return customProperties_; }
    void SetCustomProperties(const PropertyContainer& properties);
    void SetCustomProperty(const QString& name, const QString& value);

    /// This application's own one.
    bool IsSelf() const;
    /// A small server beside full ones.
    bool IsSecondary() const;
    /// Another account lets us use it.
    bool IsShared() const;
    bool IsObsolete() const override;
    /// Of the full media server; false for any other product and while the version is not known.
    bool IsVersionOrGreater(const QVersionNumber& asked) const;
    /// Of the active connection, else of the first.
    ConnectionOwnership Ownership() const;
    bool IsCloudSync() const;
    /// One that the account service runs.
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
