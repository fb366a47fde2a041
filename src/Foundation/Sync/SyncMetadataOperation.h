#pragma once

#include "SyncOperation.h"

#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// Downloads one container of a server's tree for this device, with the pictures, theme music, subtitles and badges
/// that it names, and finds the containers below it.
class SyncMetadataOperation : public Async::Object {
public:
    /// Walks the trees of all servers of the run, a few containers at a time. Failures are logged and counted.
    static Async::Task<> WalkAsync(SyncOperation* run);

    /// The most files of one server; no real library has so many. Without this limit, containers that endlessly lead to
    /// further containers would fill the memory. Tests set a lower one.
    static inline int mostFiles = 500'000;

    using Source = SyncOperation::Source;

    /// `serverPath` begins with `GetServerPath(server.id)`.
    SyncMetadataOperation(SyncOperation* run, SyncOperation::Server server, QString serverPath, Source source)
        : run_(*run), server_(std::move(server)), serverPath_(std::move(serverPath)), source_(source) {}

private:
    using Server = SyncOperation::Server;
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Attributes = std::initializer_list<std::string_view>;
    using Nodes = std::vector<std::shared_ptr<SyncMetadataOperation>>;

    /// What a 404 means: servers have badges for some studios and formats only, and may not offer a subtitle file.
    enum class Missing { IsFailure, IsUsual };
    /// A picture, theme, subtitle file or badge that a container or an item names.
    struct Resource {
        QString serverPath;
        QString localPath;
        QString address;  ///< where to download it from
        Missing missing;
    };
    using Resources = std::vector<Resource>;

    bool IsRoot() const { return serverPath_ == GetServerPath(server_.id); }
    Async::Task<> VisitAsync(Async::Lock::Turn turn);
    Async::Task<> DownloadAsync();
    Async::Task<Container> DownloadMetadataAsync();
    void FindRenamed(const TavuNet::TavuContainer& before, const TavuNet::TavuContainer& now);
    void AddIfRenamed(const QString& file, const QString& name);
    bool TryRename() const;
    void FindChildren(const TavuNet::TavuContainer& container);
    void AddChild(const QString& path);
    Async::Task<> ReportItemAsync(std::shared_ptr<TavuNet::TavuItem> item);

    /// The pictures of the object that have yet to be downloaded.
    Resources FindImages(const TavuNet::TavuAddressableObject& object) const;
    void AddImages(Resources& resources, const TavuNet::TavuAddressableObject& object,
                   const TavuNet::MediaResolution& size, Attributes names) const;
    void AddSubtitles(Resources& resources, const TavuNet::TavuItem& item) const;
    void AddFlags(Resources& resources, const TavuNet::TavuItem& item, const TavuNet::PropertyContainer& source,
                  Attributes names) const;
    /// `address` is called only when the resource has yet to be downloaded.
    void Add(Resources& resources, const QString& serverPath, const std::function<QString()>& address,
             Missing missing = Missing::IsFailure) const;
    Async::Task<> DownloadResourcesAsync(Resources resources);
    Async::Task<> DownloadResourceAsync(Resource resource);

    /// Replaces a file atomically.
    void Write(const QString& localPath, const QByteArray& content);
    /// Logs the exception that is being handled, and returns its outcome. Rethrows it when the run was cancelled.
    SyncTransferOutcome Explain(const char* what) const;

    SyncOperation& run_;  ///< awaits the walk, so it lives longer
    const Server server_;
    const QString serverPath_;
    Source source_;
    bool isInDoubt_ = false;  ///< the server has sent the container empty, and the stored one has items
    /// Files on this device that the new document names differently: their old and their new paths.
    std::vector<std::pair<QString, QString>> renamed_;
    Nodes children_;
};

}  // namespace Tavu
