#include "HttpSecondaryServerRequestHandler.h"

#include "LocalServerAccess.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Listener/RangedAnswer.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Log.h>

#include <QFile>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log serverLog{"HttpSecondaryServerRequestHandler"};

void SetUnlessEmpty(XmlWriter& writer, const char* name, const QString& value) {
    if (!value.isEmpty()) writer.Attribute(name, value.toStdString());
}

void WriteDirectory(XmlWriter& writer, const char* key, const char* title) {
    writer.Start("Directory");
    writer.Attribute("key", key);
    writer.Attribute("title", title);
    writer.End();
}

/// A container with a single directory.
TavuHttpAnswer AnswerWithDirectory(std::string_view identifier, const char* key, const char* title) {
    XmlWriter writer;
    writer.Start("MediaContainer");
    writer.Attribute("size", "1");
    if (!identifier.empty()) writer.Attribute("identifier", identifier);
    WriteDirectory(writer, key, title);
    writer.End();
    return TavuHttpAnswer(200, writer.Text());
}

TavuHttpAnswer AnswerWithFavIcon() {
    QFile icon(":/LocalServer/favicon.ico");
    if (!icon.open(QIODevice::ReadOnly)) return TavuHttpAnswer(500);
    const QByteArray bytes = icon.readAll();
    return TavuHttpAnswer(200, ToDevice(bytes), bytes.size(), "image/x-icon");
}

}  // namespace

HttpSecondaryServerRequestHandler::HttpSecondaryServerRequestHandler(const Preferences& preferences,
                                                                     const SyncStorage& storage)
    : preferences_(preferences),
      storage_(storage),
      localLibraryRequestHelper_(Async::Make<LocalLibraryRequestHelper>(preferences)) {}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleRequestAsync(TavuHttpRequest request,
                                                                                  std::stop_token token) {
    const QString path = SafeAbsolutePath(SafeToString(request.url));
    if (const auto refusal = Refuse(request, path)) co_return TavuHttpAnswer(*refusal);
    TavuHttpAnswer answer = co_await DoHandleRequestAsync(request, path, token);
    if (answer.statusCode / 100 == 2 && answer.headers.Get("Content-Type") == "text/xml")
        answer.headers.Add("Cache-Control", "no-cache");
    co_return answer;
}

std::optional<int> HttpSecondaryServerRequestHandler::Refuse(const TavuHttpRequest& request,
                                                             const QString& path) const {
    if (!MayUseLocalServer(request, preferences_) && path != "/favicon.ico") {
        serverLog.Warning("rejecting external request: {0}", request.url);
        return 403;
    }
    const bool isSynced =
        preferences_.SyncCurrentUserId() != MyTavuAccount::InvalidUserId && SyncListManager::IsOwnerSignedIn();
    if (!preferences_.ShowLocalMedia() && !isSynced) {
        serverLog.Warning("rejecting request since local server has no content to serve: {0}", request.url);
        return 403;
    }
    if (PathParser(path).Segments().contains("..")) {  // only whole segments count, since file names may contain dots
        serverLog.Error("rejecting request containing dots");
        return 400;
    }
    return std::nullopt;
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::DoHandleRequestAsync(TavuHttpRequest request,
                                                                                    QString path,
                                                                                    std::stop_token token) {
    const auto is = [path](std::initializer_list<const char*> names) {
        return std::ranges::any_of(
            names, [&](const char* name) { return path == name || path == name + QStringLiteral("/"); });
    };
    if (path == "/") co_return HandleRootRequest();
    if (path == "/identity") co_return HandleIdentityRequest();
    if (path == "/favicon.ico") co_return AnswerWithFavIcon();
    if (is({"/library"})) co_return AnswerWithDirectory(LibraryIdentifier, "sections", "Sections");
    if (is({"/library/sections", "/library/sections/all"})) co_return co_await HandleLibrarySectionsRequestAsync();
    if (is({"/channels"})) co_return AnswerWithDirectory({}, "all", "All");
    if (is({"/channels/all"})) co_return co_await HandleAllChannelsRequestAsync(ChannelOrder::AsStored);
    if (is({"/channels/recentlyViewed"})) co_return co_await HandleAllChannelsRequestAsync(ChannelOrder::LastUsedFirst);
    if (is({"/search"})) co_return co_await HandleSearchRequestAsync(request, token);
    if (is({"/photo/:/transcode"})) co_return co_await HandlePhotoTranscodeRequestAsync(request, token);
    if (is({"/:/rate"})) co_return co_await HandleRateRequestAsync(request);
    if (is({"/:/scrobble", "/:/unscrobble", "/:/progress"}))
        co_return co_await localLibraryRequestHelper_->HandleViewRequestAsync(request, path);
    co_return co_await HandleFileRequestAsync(request, path, token);
}

TavuHttpAnswer HttpSecondaryServerRequestHandler::HandleRootRequest() const {
    const auto device = TavuDefaultHttpHeaders::Current();
    XmlWriter writer;
    writer.Start("MediaContainer");
    writer.Attribute("size", "2");
    writer.Attribute("machineIdentifier", preferences_.DeviceUuid().toStdString());
    SetUnlessEmpty(writer, "friendlyName", preferences_.DeviceName());
    writer.Attribute("version", device.version.toStdString());
    writer.Attribute("serverClass", "secondary");
    writer.Attribute("platform", device.platform.toStdString());
    writer.Attribute("product", device.product.toStdString());
    SetUnlessEmpty(writer, "platformVersion", device.platformVersion);
    WriteDirectory(writer, "library", "Library");
    WriteDirectory(writer, "channels", "Channels");
    writer.End();
    return TavuHttpAnswer(200, writer.Text());
}

TavuHttpAnswer HttpSecondaryServerRequestHandler::HandleIdentityRequest() const {
    XmlWriter writer;
    writer.Start("MediaContainer");
    writer.Attribute("size", "0");
    writer.Attribute("machineIdentifier", preferences_.DeviceUuid().toStdString());
    writer.Attribute("version", TavuDefaultHttpHeaders::Current().version.toStdString());
    writer.End();
    return TavuHttpAnswer(200, writer.Text());
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleLibrarySectionsRequestAsync() {
    const auto sections = co_await GetSyncContainerAsync("/library/sections");
    sections->SetLibraryContainer(true);
    if (preferences_.ShowLocalMedia()) co_await localLibraryRequestHelper_->AppendLocalLibrariesAsync(sections);
    sections->Set("size", sections->Children().size());
    co_return TavuHttpAnswer::FromContainer(*sections);
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleAllChannelsRequestAsync(ChannelOrder order) {
    const auto channels = co_await GetSyncContainerAsync("/channels/all");
    if (order == ChannelOrder::LastUsedFirst) {
        // Items with the same time keep their order.
        std::multimap<qint64, std::shared_ptr<TavuItem>, std::greater<>> byUse;
        for (const auto& channel : channels->Children()) byUse.emplace(channel->Get<qint64>("lastAccessedAt"), channel);
        std::ranges::copy(std::views::values(byUse), channels->Children().begin());
    }
    channels->Set("size", channels->Children().size());
    channels->Set("content", "plugins");
    co_return TavuHttpAnswer::FromContainer(*channels);
}

/// Finds the items whose title has all words of the query.
Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleSearchRequestAsync(TavuHttpRequest request,
                                                                                        std::stop_token token) {
    const QStringList words = request.Query().Get("query").split(' ', Qt::SkipEmptyParts);
    const auto hasWords = [words](const QString& title) {
        const auto isInTitle = [&](const QString& word) { return title.contains(word, Qt::CaseInsensitive); };
        return !words.isEmpty() && std::ranges::all_of(words, isInTitle);
    };
    const auto found = co_await FindCopiesByTitleAsync(hasWords);
    std::ranges::copy(co_await localLibraryRequestHelper_->FindFilesAsync(hasWords, token),
                      std::back_inserter(found->Children()));
    found->SetLibraryContainer(true);
    found->Set("size", found->Children().size());
    co_return TavuHttpAnswer::FromContainer(*found);
}

/// Pictures of this device are sent as they are; a request for any other picture is redirected to its address.
Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandlePhotoTranscodeRequestAsync(TavuHttpRequest request,
                                                                                                std::stop_token token) {
    const auto query = request.Query();
    const auto size = [&](const char* name) { return LocalLibraryRequestHelper::ToInteger(query.Get(name)); };
    const QString url = query.Get("url");
    const bool isAddress = !url.isEmpty() && std::ranges::none_of(url, [](QChar c) { return c < ' '; });
    if (size("width") <= 0 || size("height") <= 0 || !isAddress) {
        serverLog.Error("Invalid photo transcode request");
        co_return TavuHttpAnswer(400);
    }
    const QUrl address = ParseAddress(url);
    if (address.host() != "127.0.0.1") co_return TavuHttpAnswer::Redirect(url.toUtf8());

    request.url = ParseRequestTarget(url);
    const QString path = SafeAbsolutePath(SafeToString(request.url));
    if (const auto refusal = Refuse(request, path)) co_return TavuHttpAnswer(*refusal);
    co_return co_await HandleFileRequestAsync(request, path, token);
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleRateRequestAsync(TavuHttpRequest request) {
    const TavuHttpAnswer answer = co_await localLibraryRequestHelper_->HandleRateRequestAsync(request);
    if (answer.statusCode == 400) serverLog.Error("Not a server path: {0}", request.url);
    co_return answer;
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleFileRequestAsync(TavuHttpRequest request,
                                                                                      QString path,
                                                                                      std::stop_token token) {
    if (IsServerPath(path)) co_return co_await HandleSyncFileRequestAsync(request, path);
    if (LocalLibraryRequestHelper::IsLocalLibraryPath(path))
        co_return co_await localLibraryRequestHelper_->HandleFileRequestAsync(request, path, token);
    serverLog.Error("Not a server path: {0}", path);
    co_return TavuHttpAnswer(404);
}

Async::Task<TavuHttpAnswer> HttpSecondaryServerRequestHandler::HandleSyncFileRequestAsync(TavuHttpRequest request,
                                                                                          QString path) {
    if (!SyncListManager::IsOwnerSignedIn()) co_return TavuHttpAnswer(404);
    // A disk that has to spin up must not block the other connections.
    const auto answer = co_await Async::RunInBackground(
        [&storage = storage_, request, path]() -> std::optional<TavuHttpAnswer> {
            const auto file = storage.TryGetFile(path);
            if (!file) return std::nullopt;
            serverLog.Debug("Accessing local file {0}", *file);
            return AnswerWithFile(request, *file);
        },
        Async::DiskPool());
    if (answer) co_return *answer;
    try {
        co_return TavuHttpAnswer::FromContainer(*co_await GetSyncedContainerAsync(path));
    } catch (const TavuException&) {
        serverLog.Failed("reading file {0}", path);
        co_return TavuHttpAnswer(404);
    }
}

Async::Task<std::shared_ptr<TavuContainer>> HttpSecondaryServerRequestHandler::GetSyncContainerAsync(QString path) {
    const auto merged = std::make_shared<TavuContainer>(nullptr, TavuItemType::MediaContainer, path);
    QStringList servers;
    if (SyncListManager::IsOwnerSignedIn())
        servers =
            co_await Async::RunInBackground([&storage = storage_] { return storage.GetServers(); }, Async::DiskPool());
    if (servers.size() > 1)
        serverLog.Verbose("Merging content for path {0} from {1} sync server folders", path, servers.size());
    for (const QString& serverId : servers) {
        try {
            const auto container = co_await GetSyncedContainerAsync(OriginalServerPathToServerPath(serverId, path));
            std::ranges::copy(container->Children(), std::back_inserter(merged->Children()));
        } catch (const TavuException&) {
            serverLog.Failed("getting {0} from {1}", path, serverId);
        }
    }
    co_return merged;
}

}  // namespace Tavu
