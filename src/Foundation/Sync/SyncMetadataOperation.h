#pragma once

#include "SyncOperation.h"

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Brings one container of what a server has for this device, with the pictures, music and badges that it names, and
/// finds those that lie below it.
class SyncMetadataOperation : public Async::Object {
public:
    /// Goes over all servers of the run, a few containers at a time. What goes wrong is logged and counted.
    static Async::Task<> WalkAsync(SyncOperation* run);

    /// Of one server. The largest library that somebody takes along has fewer; lists that lead to ever more lists would
    /// fill the memory. Tests, which cannot wait for so many, have another number.
    static inline int mostFiles = 500'000;

    /// `serverPath` is one of this server's.
    SyncMetadataOperation(SyncOperation* run, SyncOperation::Server server, QString serverPath)
        : run_(*run), server_(std::move(server)), serverPath_(std::move(serverPath)) {}

private:
    using Server = SyncOperation::Server;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Attributes = std::initializer_list<std::string_view>;
    using Nodes = std::vector<std::shared_ptr<SyncMetadataOperation>>;

    /// Servers have badges for some studios and formats only, and may keep subtitles to themselves.
    enum class Missing { IsFailure, IsUsual };
    /// What a container names beside its items.
    struct Resource {
        QString serverPath;
        QString localPath;
        QString address;  ///< where it comes from
        Missing missing;
    };
    using Resources = std::vector<Resource>;

    bool IsRoot() const { return serverPath_ == GetServerPath(server_.id); }
    Async::Task<> VisitAsync(Async::Lock::Turn turn);
    Async::Task<> DownloadAsync();
    Async::Task<Container> DownloadMetadataAsync();
    void FindChildren(const TavuNet::TavuContainer& container);
    void AddChild(const QString& path);
    Async::Task<> ReportItemAsync(std::shared_ptr<TavuNet::TavuItem> item);

    /// Those of the object that are not here yet.
    Resources FindImages(const TavuNet::TavuAddressableObject& object) const;
    void AddImages(Resources& resources, const TavuNet::TavuAddressableObject& object,
                   const TavuNet::MediaResolution& size, Attributes names) const;
    void AddSubtitles(Resources& resources, const TavuNet::TavuItem& item) const;
    void AddFlags(Resources& resources, const TavuNet::TavuItem& item, const TavuNet::PropertyContainer& source,
                  Attributes names) const;
    /// `address` makes the address when the resource is wanted.
    void Add(Resources& resources, const QString& serverPath, const std::function<QString()>& address,
             Missing missing = Missing::IsFailure) const;
    Async::Task<> DownloadResourcesAsync(Resources resources);
    Async::Task<> DownloadResourceAsync(Resource resource);

    /// Gives a file its content at once; others see all of it or none.
    void Write(const QString& localPath, const QByteArray& content);
    /// Logs the failure that is being handled; passes on that the run is over.
    SyncTransferOutcome Explain(const char* what) const;

    SyncOperation& run_;  ///< waits for it
    const Server server_;
    const QString serverPath_;
    Nodes children_;
};

}  // namespace Tavu
