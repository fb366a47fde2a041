#include "CameraUploadTarget.h"

#include "CameraUploadOwner.h"
#include "UploadedFiles.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log targetLog{"CameraUploadManager"};
const QString cameraRollName = QStringLiteral("Camera Roll");

using Server = std::shared_ptr<TavuServer>;

TavuException Unavailable() { return TavuException(QObject::tr("The server is unavailable")); }

bool IsReachable(const TavuServer& server) { return server.IsAvailable() && server.ActiveConnection(); }

/// The first item with this title, or rather the one that also has `preferredKey`; null when there is none.
std::shared_ptr<TavuItem> FindTitle(const TavuContainer& container, const QString& title, const QString& preferredKey) {
    std::shared_ptr<TavuItem> found;
    for (const auto& item : container.Children())
        if (item->Get("title") == title && (!found || item->Get("key") == preferredKey)) found = item;
    return found;
}

/// The chosen library, which may have another name by now; null when the server has lost it. Then somebody may have
/// made it anew, maybe with the same key, but with another folder.
std::shared_ptr<TavuItem> FindChosen(const TavuContainer& sections) {
    const auto& preferences = *Preferences::Current();
    const QString location = preferences.CameraUploadLocationId();
    const auto isKnown = [&](const auto& folder) { return folder.Get("id") == location; };
    for (const auto& section : sections.Children()) {
        if (section->Get("key") != preferences.CameraUploadSectionId()) continue;
        const bool isSame = location.isEmpty()
                                ? section->Get("title") == preferences.CameraUploadSectionTitle()
                                : section->Locations().empty() || std::ranges::any_of(section->Locations(), isKnown);
        if (isSame) return section;
    }
    return nullptr;
}

/// Whether a server's list of libraries can tell that one is lost. While a server starts, its list may be empty.
bool IsComplete(const TavuContainer& sections) {
    const auto& children = sections.Children();
    return !children.empty() && sections.Get("size").toULongLong() <= children.size() &&
           std::ranges::none_of(children, [](const auto& section) { return section->Get("key").isEmpty(); });
}

/// Finds the library `name`; null when there is none. When the server has lost the chosen one, all files count as new
/// from now on.
Async::Task<std::shared_ptr<TavuItem>> FindSectionAsync(TavuClient::Pointer client, QString serverUuid, QString name,
                                                        ExistingSection existing, std::stop_token token) {
    const auto sections = co_await client->GetContainerAsync("/library/sections/all", token);
    auto& preferences = *Preferences::Current();
    co_await preferences.TakenOverAsync().Ended();  // another process may have created the library again
    if (IsCameraUploadLibrary(serverUuid, name)) {
        if (auto chosen = FindChosen(*sections)) co_return chosen;
        if (existing == ExistingSection::Taken && !IsComplete(*sections)) throw Unavailable();
        targetLog.Warning("The server has lost the library section {0}, uploading everything again", name);
        co_await ForgetUploadedFilesAsync();
    }
    co_return FindTitle(*sections, name, preferences.CameraUploadSectionId());
}

/// Null when there is no such directory, or the server cannot be reached.
Async::Task<std::shared_ptr<TavuItem>> GetDirectoryAsync(Server server, QString name, QString path,
                                                         std::stop_token token) {
    const auto client = server && IsReachable(*server) ? AsOwner(TavuClient::FromDevice(server)) : nullptr;
    if (!client) co_return nullptr;
    co_return FindTitle(*co_await client->GetContainerAsync(ToFullUrl(path, {{"title", name}}), token), name, {});
}

}  // namespace

bool TakesCameraUploads(const TavuServer& server) {
    if (server.IsSecondary()) return false;
    if (server.IsVersionOrGreater(ServerKnowledge::AllowCameraUploadAttributeVersion))
        return server.capabilities.testFlag(ConnectionCapability::AllowCameraUpload);
    return IsOwnedOrInHome(server.Ownership()) && server.IsVersionOrGreater(ServerKnowledge::CameraUploadVersion);
}

QList<Server> GetServersForCameraUpload(const KnownDevices& known) {
    using enum TavuConnectionType;
    QList<Server> servers;
    for (const auto type : {Local, Remote, MyTavu, Relay})
        for (const Server& server : known.NonSharedServers())
            if (IsReachable(*server) && server->ActiveConnection()->type == type && TakesCameraUploads(*server))
                servers << server;
    return servers;
}

bool HasOwnedServerForCameraUpload(const KnownDevices& known) {
    return std::ranges::any_of(GetServersForCameraUpload(known),
                               [](const Server& server) { return server->Ownership() == ConnectionOwnership::Owned; });
}

bool HasObsoleteServersForCameraUpload(const KnownDevices& known) {
    return std::ranges::any_of(known.NonSharedServers(), [](const Server& server) {
        return IsReachable(*server) && IsOwnedOrInHome(server->Ownership()) && !server->IsSecondary() &&
               !server->IsVersionOrGreater(ServerKnowledge::CameraUploadVersion);
    });
}

CameraUploadSection CameraUploadSection::From(const TavuItem& item, Server server) {
    const auto& locations = item.Locations();
    return {.server = std::move(server),
            .title = item.Get("title"),
            .sectionId = item.Get("key"),
            .locationId = locations.empty() ? QString() : locations.front().Get("id")};
}

bool IsCameraUploadLibrary(const QString& serverUuid, const QString& title) {
    const auto& preferences = *Preferences::Current();
    return !preferences.CameraUploadSectionId().isEmpty() && preferences.CameraUploadServerUuid() == serverUuid &&
           preferences.CameraUploadSectionTitle() == title;
}

Async::Task<CameraUploadSection> CreateLibrarySectionAsync(QString serverUuid, QString name, ExistingSection existing,
                                                           bool enablePhotoAutoTags, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(serverUuid, SharedServers::LeftOut);
    if (!server || !server->IsAvailable() || name.isEmpty()) throw Unavailable();
    const auto client = AsOwner(co_await TavuClient::FromServerAsync(serverUuid, Timeouts::CameraUpload, token));
    if (!client) throw Unavailable();

    // This notices a lost library before it is created again. Afterwards it might have the same key as before.
    auto section = co_await FindSectionAsync(client, serverUuid, name, existing, token);
    if (section && existing == ExistingSection::Refused) {
        if (section->Get("title") == name) throw TavuException(QObject::tr("The library already exists on the server"));
        section = nullptr;  // it had this name before
    }
    if (!section) {
        targetLog.Debug("Creating library section {0}", name);
        const QueryStringBuilder query{{"type", "photo"},
                                       {"agent", "com.tavuapp.agents.none"},
                                       {"scanner", "Tavu Photo Scanner"},
                                       {"language", "xn"},
                                       {"location", name},
                                       {"name", name},
                                       {"relative", "1"}};
        const auto created = co_await client->PostContainerAsync("/library/sections" + query.ToString(), {}, token);
        if (created->Children().empty()) throw Unavailable();
        section = created->Children().front();
        const auto response =
            co_await client->PutAsync(QStringLiteral("/library/sections/%1/prefs?enableAutoPhotoTags=%2")
                                          .arg(section->Get("key"))
                                          .arg(int(enablePhotoAutoTags)),
                                      token);
        co_await response->ThrowIfUnsuccessfulAsync(token);
    }
    auto found = CameraUploadSection::From(*section, server);
    if (found.locationId.isEmpty()) throw Unavailable();
    found.title = name;
    co_return found;
}

Async::Task<QString> VerifyAlbumAndModifyIfNecessaryAsync(CameraUploadSection section, QString albumName,
                                                          std::stop_token token) {
    const QString all = QStringLiteral("/library/sections/%1/all").arg(section.sectionId);
    std::shared_ptr<TavuItem> cameraRoll;
    if (albumName.isEmpty()) {
        cameraRoll = co_await GetDirectoryAsync(section.server, cameraRollName, all, token);
    } else if (const auto album = co_await GetDirectoryAsync(section.server, albumName, all, token)) {
        cameraRoll = co_await GetDirectoryAsync(section.server, cameraRollName, album->Get("key"), token);
    } else {
        targetLog.Debug("Failed to find the users album on server");
    }
    if (!cameraRoll) {
        targetLog.Debug("No Camera Roll folder exists on server, uploading to root or album");
        co_return albumName;
    }
    targetLog.Debug("Found a Camera Roll folder on server, so uploading to root/Camera Roll/ or album/Camera Roll/");
    co_return albumName.isEmpty() ? cameraRollName : albumName + '/' + cameraRollName;
}

CameraUploadChoice CameraUploadChoice::Current() {
    const auto& preferences = *Preferences::Current();
    return {preferences.CameraUploadIsEnabled(), preferences.CameraUploadServerUuid(),
            preferences.CameraUploadSectionTitle(), preferences.CameraUploadAlbumName()};
}

Async::Task<CameraUploadTarget> FindCameraUploadTargetAsync(std::stop_token token) {
    CameraUploadTarget target{.choice = CameraUploadChoice::Current()};
    target.section = co_await CreateLibrarySectionAsync(target.choice.serverUuid, target.choice.sectionTitle,
                                                        ExistingSection::Taken, false, token);
    target.folder = co_await VerifyAlbumAndModifyIfNecessaryAsync(target.section, target.choice.albumName, token);
    if (target.choice != CameraUploadChoice::Current()) throw Async::OperationCanceled();
    auto& preferences = *Preferences::Current();
    {
        const auto together = preferences.Together();
        preferences.CameraUploadSectionId.Set(target.section.sectionId);
        preferences.CameraUploadLocationId.Set(target.section.locationId);
    }
    LogExceptionIfFaulted(KeepOwnersTokenAsync());  // the owner's token has just been accepted
    co_return target;
}

}  // namespace Tavu
