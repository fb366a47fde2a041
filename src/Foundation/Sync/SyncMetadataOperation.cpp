#include "SyncMetadataOperation.h"

#include <Async/Together.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/Compression.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/WholeFile.h>

#include <QDir>
#include <QFile>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log metadataLog{"SyncMetadataOperation"};
constexpr int ContainersAtOnce = 3;
constexpr qint64 LargestResource = 64 << 20;
constexpr MediaResolution CompositeSize{256, 256};
/// Ends the name of a document that waits until the files have the names that it gives them.
constexpr char WaitingDocument[] = ".new";

/// Whether the file already holds `body`. Most of the thousands of documents have not changed since the last run, and
/// reading a file costs less than compressing and replacing it.
bool IsUnchanged(const QString& path, const QByteArray& body, bool isPacked) try {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    const QByteArray kept = file.readAll();
    return body == (isPacked ? kept : Inflate(kept, ContentCoding::GZip, Document::MaximumSize));
} catch (const CompressionException&) {
    return false;
}

QString IndexOf(const QString& serverPath) { return ServerPathToLocalPath(serverPath) + '/' + IndexFilename; }

/// The container as an earlier run has stored it; null when it cannot be read.
std::shared_ptr<TavuContainer> ReadStored(const SyncStorage& storage, const QString& serverPath,
                                          const TavuClient::Pointer& client) try {
    QFile file(storage.LocalPathToAbsoluteLocalPath(IndexOf(serverPath)));
    if (!client || !file.open(QIODevice::ReadOnly)) return nullptr;
    return TavuContainer::FromXml(client, serverPath,
                                  Inflate(file.readAll(), ContentCoding::GZip, Document::MaximumSize));
} catch (const std::exception&) {  // it is damaged
    return nullptr;
}

bool HasKey(const std::shared_ptr<TavuItem>& item) { return !item->Get("key").isEmpty(); }
/// Whether the container leads to nothing. An item without a key is as good as none.
bool IsEmpty(const TavuContainer& container) { return std::ranges::none_of(container.Children(), HasKey); }

/// The server paths of the media files, by the rating keys of their items.
QHash<QString, QStringList> FindFiles(const TavuContainer& container) {
    QHash<QString, QStringList> files;
    for (const auto& item : container.Children())
        for (const auto& media : item->Media())
            for (const auto& part : media->Parts())
                if (const QString path = part->Address(); !path.isEmpty()) files[item->Get("ratingKey")] << path;
    files.remove({});  // channel items have no key that would tell them apart
    return files;
}

}  // namespace

// The walk goes down level by level, so that no visit holds its turn while it waits for the containers below it.

Async::Task<> SyncMetadataOperation::WalkAsync(SyncOperation* run) {
    Nodes level;
    for (const Server& server : run->servers_) {
        const QString root = GetServerPath(server.id);
        run->AddValidLocalPath(server.id, IndexOf(root));
        metadataLog.Debug("Walking tree for server {0}", server.name);
        level.push_back(Async::Make<SyncMetadataOperation>(run, server, root, Source::Server));
    }
    Nodes inDoubt, renaming;
    Async::Lock places(ContainersAtOnce);
    while (!level.empty()) {
        std::vector<Async::Task<>> visits;
        for (const auto& node : level) {
            auto turn = co_await places.Obtain();
            if (run->StopToken().stop_requested()) break;  // the visits under way still need the run
            visits.push_back(node->VisitAsync(std::move(turn)));
        }
        co_await Async::All(std::move(visits));
        run->CheckIfCancelled();
        Nodes below;
        for (const auto& node : level) {
            std::ranges::move(node->children_, std::back_inserter(below));
            if (!node->renamed_.empty()) renaming.push_back(node);
            if (!std::exchange(node->isInDoubt_, false)) continue;
            node->source_ = Source::Disk;
            inDoubt.push_back(node);
        }
        // The old documents come last, since what the servers say about the same items is newer.
        level = below.empty() ? std::exchange(inDoubt, {}) : std::move(below);
    }
    // A film is in several documents, and has its old name in those that did not come. Then all documents, and what
    // they name, stay as they are until the next run.
    for (const auto& node : renaming) {
        auto& server = run->results_.FindOrCreate(node->server_.id);
        if (server.tree != KnownTree::Whole || !node->TryRename()) server.tree = KnownTree::Incomplete;
    }
}

Async::Task<> SyncMetadataOperation::VisitAsync([[maybe_unused]] Async::Lock::Turn turn) {
    run_.CheckIfCancelled();
    if (run_.results_.FindOrCreate(server_.id).fileCount > mostFiles)
        co_return run_.ReportMetadataTransfer(server_.id, SyncTransferOutcome::ServerError);
    co_await DownloadAsync();
}

Async::Task<> SyncMetadataOperation::DownloadAsync() {
    Container container;
    try {
        container = source_ == Source::Server
                        ? co_await DownloadMetadataAsync()
                        : ReadStored(run_.storage_, serverPath_, TavuClient::FromServer(server_.id));
        if (!container) {  // nobody knows what it had
            run_.results_.FindOrCreate(server_.id).LowerTo(KnownTree::Incomplete);
            co_return;
        }
        FindChildren(*container);
    } catch (const std::exception&) {
        run_.ReportMetadataTransfer(server_.id, Explain("container"));
        co_return;
    }
    // An empty root is an error: the server has sync items for this device.
    if (!IsEmpty(*container)) run_.ReportMetadataTransfer(server_.id, SyncTransferOutcome::Success);
    else if (IsRoot() && run_.Expects(server_.id))
        run_.ReportMetadataTransfer(server_.id, SyncTransferOutcome::ServerError);

    co_await DownloadResourcesAsync(FindImages(*container));
    for (const auto& item : container->Children()) {
        run_.CheckIfCancelled();
        try {
            co_await ReportItemAsync(item);
        } catch (const std::exception&) {
            run_.ReportResourceTransfer(server_.id, Explain("resource"));
        }
    }
}

Async::Task<SyncMetadataOperation::Container> SyncMetadataOperation::DownloadMetadataAsync() {
    metadataLog.Debug("Downloading metadata from {0}: {1}", server_.name, serverPath_);
    const auto client = TavuClient::FromServer(server_.id, Timeouts::SyncBrowse);
    if (!client) throw TavuException("There is no connection to the server");
    const auto response =
        co_await client->SendAsync(HttpVerb::Get, serverPath_, {.rawEncoding = "gzip"}, run_.StopToken());
    co_await response->ThrowIfUnsuccessfulAsync(run_.StopToken());
    Async::Scope reading(run_.StopToken());
    reading.EndAfter(Timeouts::SyncBrowse);
    const QByteArray body = co_await response->ReadContentAsync(Document::MaximumSize, reading.Token());
    const bool isPacked = ParseContentCoding(response->ContentEncoding()) == ContentCoding::GZip;
    // The login page of a hotel's network must not replace a good copy, so nothing is written before it was parsed.
    const Container container = TavuContainer::FromXml(
        client, serverPath_, isPacked ? Inflate(body, ContentCoding::GZip, Document::MaximumSize) : body);
    const QString localPath = IndexOf(serverPath_);
    if (IsUnchanged(run_.storage_.LocalPathToAbsoluteLocalPath(localPath), body, isPacked)) co_return container;
    const Container before = ReadStored(run_.storage_, serverPath_, client);
    if (before && !IsEmpty(*before)) {
        // A server lists only containers with something for this device, so what is here stays, and its document, too.
        isInDoubt_ = IsEmpty(*container) && run_.Expects(server_.id);
        if (isInDoubt_) {
            metadataLog.Warning("{0} is empty now, so what is here of it stays", serverPath_);
            run_.results_.FindOrCreate(server_.id).LowerTo(KnownTree::WithGaps);
            co_return container;
        }
        FindRenamed(*before, *container);
    }
    Write(renamed_.empty() ? localPath : localPath + WaitingDocument,
          isPacked ? body : Compress(body, ContentCoding::GZip));
    co_return container;
}

/// A server may name the new version of a file differently. Until it is downloaded, the old one takes that name.
void SyncMetadataOperation::FindRenamed(const TavuContainer& before, const TavuContainer& now) {
    const auto oldFiles = FindFiles(before);
    for (const auto& [item, files] : FindFiles(now).asKeyValueRange()) {
        const QStringList old = oldFiles.value(item);
        for (qsizetype i = 0; i < std::min(old.size(), files.size()); ++i)
            if (!files.contains(old[i])) AddIfRenamed(old[i], files[i]);
    }
}

/// Both are server paths.
void SyncMetadataOperation::AddIfRenamed(const QString& file, const QString& name) try {
    const auto pathOf = [this](const QString& serverPath) {
        return run_.storage_.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(serverPath, server_.id));
    };
    const QString from = pathOf(file), to = pathOf(name);
    if (QFileInfo::exists(from) && !QFileInfo::exists(to)) renamed_.emplace_back(from, to);
} catch (const TavuException&) {  // the transfer will report it
}

/// Gives the files their new names, and puts the document in place that has these. False when the disk refuses.
bool SyncMetadataOperation::TryRename() const {
    const auto hasNewName = [this](const auto& file) {
        const auto& [from, to] = file;
        return QFileInfo::exists(to) || (run_.storage_.MakeFolderFor(to) && !Platform::MoveFile(from, to));
    };
    const QString document = run_.storage_.LocalPathToAbsoluteLocalPath(IndexOf(serverPath_));
    return std::ranges::all_of(renamed_, hasNewName) && !Platform::MoveFile(document + WaitingDocument, document);
}

void SyncMetadataOperation::FindChildren(const TavuContainer& container) {
    if (!std::ranges::all_of(container.Children(), HasKey))  // nobody knows what the others lead to
        run_.results_.FindOrCreate(server_.id).LowerTo(KnownTree::Incomplete);
    for (const auto& item : container.Children())
        for (const char* name : {"key", "parentKey"}) {
            const QString path = item->GetFullPath(name);
            if (path.isEmpty()) continue;
            try {
                AddChild(path);
            } catch (const TavuException&) {  // not a valid sync path; go on with the others
                run_.ReportMetadataTransfer(server_.id, Explain("container"));
            }
        }
}

void SyncMetadataOperation::AddChild(const QString& path) {
    if (!path.startsWith(GetServerPath(server_.id) + '/')) throw TavuException("Invalid sync path: " + path);
    if (run_.AddValidLocalPath(server_.id, IndexOf(path)))
        children_.push_back(Async::Make<SyncMetadataOperation>(&run_, server_, path, source_));
}

Async::Task<> SyncMetadataOperation::ReportItemAsync(std::shared_ptr<TavuItem> item) {
    // Report the media first, or a film would be deleted because something is wrong with its picture.
    if (item->IsMediaItem())
        for (const auto& media : item->Media()) run_.ReportMediaFound({server_.id, item, media}, source_);
    Resources resources = FindImages(*item);
    for (const char* name : {"theme", "parentTheme", "grandparentTheme"})
        if (const QString path = item->GetFullPath(name); !path.isEmpty()) Add(resources, path, [&] { return path; });
    if (item->IsVideoItem()) AddSubtitles(resources, *item);
    const bool hasFlags = server_.hasMediaFlags && (item->IsVideoItem() || item->Type() == TavuItemType::ShowDirectory);
    if (hasFlags) AddFlags(resources, *item, *item, {"studio", "contentRating"});
    if (hasFlags && item->IsVideoItem())
        for (const auto& media : item->Media())
            AddFlags(resources, *item, *media, {"videoResolution", "videoCodec", "audioCodec", "audioChannels"});
    co_await DownloadResourcesAsync(std::move(resources));
}

// Resources.

SyncMetadataOperation::Resources SyncMetadataOperation::FindImages(const TavuAddressableObject& object) const {
    Resources resources;
    AddImages(resources, object, run_.fullScreen_, {"art", "banner"});
    AddImages(resources, object, run_.halfScreen_, {"thumb", "sourceIcon"});
    AddImages(resources, object, CompositeSize, {"composite"});
    return resources;
}

void SyncMetadataOperation::AddImages(Resources& resources, const TavuAddressableObject& object,
                                      const MediaResolution& size, Attributes names) const {
    for (const std::string_view name : names)
        if (const QString path = object.GetFullPath(name); !path.isEmpty())
            Add(resources, path, [&] {
                const auto client = TavuClient::FromServer(server_.id);
                return client ? SafeToString(GetPhotoTranscodeUri(*client, size, PhotoFit::Within, path)) : QString();
            });
}

/// Adds subtitles that have their own file. Embedded ones come with the film.
void SyncMetadataOperation::AddSubtitles(Resources& resources, const TavuItem& item) const {
    for (const auto& media : item.Media())
        for (const auto& part : media->Parts())
            for (const auto& stream : part->Streams())
                if (const QString path = stream->Get("key");
                    stream->Type() == TavuStreamType::Subtitle && IsServerPath(path))
                    Add(resources, path, [&] { return path; }, Missing::IsUsual);
}

void SyncMetadataOperation::AddFlags(Resources& resources, const TavuItem& item, const PropertyContainer& source,
                                     Attributes names) const {
    for (const std::string_view name : names)
        if (const QString path = BuildMediaFlagAddress(item, name, source.Get(name)); !path.isEmpty())
            Add(resources, path, [&] { return path; }, Missing::IsUsual);
}

void SyncMetadataOperation::Add(Resources& resources, const QString& serverPath,
                                const std::function<QString()>& address, Missing missing) const {
    if (!serverPath.startsWith(GetServerPath(server_.id) + '/')) {
        metadataLog.Warning("Invalid sync path for resource: {0}", serverPath);
        return;
    }
    try {
        const QString localPath = ServerPathToLocalPath(serverPath);
        if (!run_.AddValidLocalPath(server_.id, localPath)) return;
        const QString file = run_.storage_.LocalPathToAbsoluteLocalPath(localPath);
        if (source_ == Source::Server && QFileInfo(file).size() == 0)
            resources.push_back({serverPath, localPath, address(), missing});
    } catch (const std::exception&) {  // go on with the other resources
        run_.ReportResourceTransfer(server_.id, Explain("resource"));
    }
}

Async::Task<> SyncMetadataOperation::DownloadResourcesAsync(Resources resources) {
    std::vector<Async::Task<>> downloads;
    for (const Resource& resource : resources) downloads.push_back(DownloadResourceAsync(resource));
    return Async::All(std::move(downloads));
}

Async::Task<> SyncMetadataOperation::DownloadResourceAsync(Resource resource) {
    run_.CheckIfCancelled();
    metadataLog.Debug("Downloading resource {0} at {1}", resource.serverPath, resource.address);
    try {
        const auto client = TavuClient::FromServer(server_.id);
        if (!client) throw TavuException("There is no connection to the server");
        const auto response = co_await client->GetAsync(resource.address, run_.StopToken());
        if (response->StatusCode() == 404 && resource.missing == Missing::IsUsual) co_return;
        co_await response->ThrowIfUnsuccessfulAsync(run_.StopToken());
        const qint64 size = response->ContentLength().value_or(0);
        if (size == 0) metadataLog.Debug("Resource {0} has Content-Length: 0", resource.address);
        else if (!run_.CheckAvailableDiskSpace(quint64(size), SyncOperation::Need::Optional))
            co_return run_.ReportResourceTransfer(server_.id, SyncTransferOutcome::DiskFull);
        Async::Scope reading(run_.StopToken());
        reading.EndAfter(TavuNet::Timeouts::ClientDefault);
        Write(resource.localPath, co_await response->ReadContentAsync(LargestResource, reading.Token()));
        run_.ReportResourceTransfer(server_.id, SyncTransferOutcome::Success);
    } catch (const std::exception&) {
        run_.ReportResourceTransfer(server_.id, Explain("resource"));
    }
}

void SyncMetadataOperation::Write(const QString& localPath, const QByteArray& content) {
    const QString path = run_.storage_.LocalPathToAbsoluteLocalPath(localPath);
    const qint64 before = QFileInfo(path).size();
    run_.storage_.MakeFolderFor(path);
    QFile file(path + ".tmp");
    if (const QString failure = Platform::ReplaceFile(path, content, file); !failure.isNull()) {
        run_.EndIfDiskIsFullOrGone();
        throw TavuException(path + ": " + failure);
    }
    run_.AnnotateDiskSpaceChange(content.size() - before);
}

SyncTransferOutcome SyncMetadataOperation::Explain(const char* what) const {
    const std::string chain = GetInnerExceptionChainText(std::current_exception());
    try {
        throw;
    } catch (const SyncOperationCancelledException&) {
        throw;
    } catch (const SyncMaxPathException&) {
        metadataLog.Error("{0}", GetTypesAndMessage());
        return SyncTransferOutcome::MaxPathError;
    } catch (const TavuErrorException& failure) {
        metadataLog.Error("{0} downloading {1}, error {2}: {3}", chain, what, failure.error.errorCode.value_or(0),
                          failure.error.status);
        return SyncTransferOutcome::ServerError;
    } catch (const TavuHttpException& failure) {
        metadataLog.Error("{0} downloading {1}, http code {2}", chain, what, failure.statusCode);
        return IsOutOfOrder(failure.statusCode) ? SyncTransferOutcome::NetworkError : SyncTransferOutcome::ServerError;
    } catch (const std::exception&) {
        if (run_.StopToken().stop_requested()) throw;
        metadataLog.Failed("downloading {0}", what);
        return SyncTransferOutcome::NetworkError;
    }
}

}  // namespace Tavu
