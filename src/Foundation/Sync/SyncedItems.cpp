#include "SyncedItems.h"

#include "LocalViewStateManager.h"
#include "SyncListManager.h"
#include "SyncStorage.h"
#include "SyncTransfer.h"

#include <Async/Clock.h>
#include <Async/Scope.h>
#include <Async/Together.h>
#include <Foundation/Playback/PlayerError.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Compression.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <QFile>
#include <QSet>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using enum SyncableStatus;
using Item = std::shared_ptr<TavuItem>;
using Container = std::shared_ptr<TavuContainer>;

// Whether an item can be synced.

SyncableStatus GetSectionStatus(const TavuServer& server, const QString& uuid) {
    const bool isOurs = IsOwnedOrInHome(server.Ownership());
    if (!server.IsVersionOrGreater(ServerKnowledge::SyncSharedSectionsVersion))
        return isOurs ? Syncable : SharedSectionSyncNotAllowed;
    const auto section = std::ranges::find(server.librarySectionInfo, uuid, &LibrarySectionInfo::uuid);
    if (section == server.librarySectionInfo.end()) return SharedSectionSyncNotAllowed;
    if (section->allowSync) return Syncable;
    if (!isOurs) return SharedSectionSyncNotAllowed;
    return TavuServerManager::Published()->MyTavuAccount().isInHome ? HomeUserNotAllowed : SyncNotSupported;
}

bool IsSyncableContent(const TavuAddressableObject& object) {
    const auto* item = dynamic_cast<const TavuItem*>(&object);
    if (!item) return object.Find("identifier") == LibraryIdentifier && object.GetBoolean("allowSync");
    return !item->IsChannelItem() &&
           (item->GetBoolean("allowSync") || item->containerProperties.GetBoolean("allowSync"));
}

void LogStatus(const TavuAddressableObject& object, const char* verdict, SyncableStatus status) {
    Log(dynamic_cast<const TavuItem*>(&object) ? "TavuItem" : "TavuContainer")
        .Debug("{0} is {1}: {2}", object.GetTitle(), verdict, EnumName(status));
}

// Addresses.

bool IsAtSelf(const TavuItem& item, QLatin1StringView path) {
    return item.Address().startsWith(path) && TavuClient::FromItem(item)->IsSelf();
}

/// The client of our own server. Throws when the copies on this device belong to another user.
TavuClient::Pointer ExpectClient() {
    const auto self = TavuClient::FromSelf();
    if (!self || !SyncListManager::IsOwnerSignedIn()) throw TavuException("This user has no copies on this device");
    return self;
}

/// Where our own server has the copy of `item`, which comes from its original server or from another device that has
/// synced it, too.
QString GetServerPathOf(const TavuItem& item) {
    const QString address = item.Address();
    const auto original = IsServerPath(address) ? ExtractOriginalPath(address)
                                                : OriginalPath{TavuClient::FromItem(item)->DeviceId(), address};
    if (!original || original->serverId.isEmpty() || !original->path.startsWith('/')) throw TavuException("Not found");
    return OriginalServerPathToServerPath(original->serverId, original->path);
}

// Reading copies, on the thread pool.

/// A file gets its final name only when it is complete, so it suffices that it exists.
bool IsFullyTransferred(const TavuItem& copy, const SyncStorage& storage) {
    if (copy.Media().empty()) return false;
    for (const auto& media : copy.Media())
        for (const auto& part : media->Parts())
            if (part->Address().isEmpty() || !storage.TryGetFile(part->Address())) return false;
    return true;
}

void SetAccessibility(const TavuItem& copy, const SyncStorage& storage) {
    const bool isAccessible = IsFullyTransferred(copy, storage);
    for (const auto& media : copy.Media())
        for (const auto& part : media->Parts())
            for (const char* name : {"exists", "accessible"}) part->Set(name, isAccessible);
}

Container ReadContainer(const SyncStorage& storage, const QString& serverPath, const TavuClient::Pointer& self) {
    const auto folder = storage.TryGetFolder(serverPath);
    QFile file(folder.value_or(QString()) + '/' + IndexFilename);
    if (!folder || !file.open(QIODevice::ReadOnly)) throw CopyNotFoundException(serverPath, storage);
    try {
        const QByteArray text = Inflate(file.readAll(), ContentCoding::GZip, Document::MaximumSize);
        const Container container = TavuContainer::FromXml(self, serverPath, text);
        const auto& children = container->Children();
        for (const Item& child : children) child->Delete("primaryExtraKey");  // trailers and music videos have no copy
        if (children.size() == 1 && children.front()->IsMediaItem()) SetAccessibility(*children.front(), storage);
        return container;
    } catch (const XmlException& failure) {
        throw TavuException(QString::fromUtf8(failure.what()));
    }
}

bool IsOf(const TavuItem& leaf, std::optional<qint64> syncItemId) {
    return !syncItemId || (!leaf.Media().empty() && GetSyncItemId(*leaf.Media().front()) == syncItemId);
}

/// Null when no run has downloaded the container yet.
Container TryReadContainer(const SyncStorage& storage, const QString& serverPath, const TavuClient::Pointer& self) {
    try {
        return ReadContainer(storage, serverPath, self);
    } catch (const TavuException&) {
        return nullptr;
    }
}

/// Shows `onItem` everything in a container and in all containers below it, level by level. An item in several
/// containers counts once. `onMissing` is called for each container that no run has downloaded yet.
void Walk(const SyncStorage& storage, const Container& first, const TavuClient::Pointer& self,
          const std::function<void(const Item&)>& onItem, const std::function<void()>& onMissing) {
    QStringList lists;
    QSet<QString> known;
    for (qsizetype i = 0; i <= lists.size(); ++i) {
        const Container list = i == 0 ? first : TryReadContainer(storage, lists[i - 1], self);
        if (!list) {
            onMissing();
            continue;
        }
        for (const Item& child : list->Children()) {
            const QString address = StripQueryString(child->Address());
            if (child->IsAllLeavesItem() || known.contains(address)) continue;
            known.insert(address);
            if (child->IsDirectory()) lists << address;
            onItem(child);
        }
    }
}

SyncedLeaves FindLeaves(const SyncStorage& storage, const QString& serverPath, std::optional<qint64> syncItemId,
                        const TavuClient::Pointer& self) {
    const Container first = ReadContainer(storage, serverPath, self);
    SyncedLeaves leaves;
    TavuContainer::Items present;
    const auto onItem = [&](const Item& item) {
        if (item->IsDirectory() || !IsOf(*item, syncItemId)) return;
        ++leaves.count;
        if (IsFullyTransferred(*item, storage)) present.push_back(item);
    };
    Walk(storage, first, self, onItem, [&] { ++leaves.count; });  // a missing container has at least one item
    leaves.present = std::make_shared<TavuContainer>(*first, std::move(present));
    return leaves;
}

/// Leaves out the folders of a section, such as "All Movies", and what has yet to be downloaded.
TavuContainer::Items FindByTitle(const SyncStorage& storage, const QString& serverId, const IsTitleWanted& isWanted,
                                 const TavuClient::Pointer& self) {
    TavuContainer::Items found;
    const auto onItem = [&](const Item& item) {
        const bool isThere = item->IsDirectory() ? item->Has("ratingKey") : IsFullyTransferred(*item, storage);
        if (isWanted(item->GetTitle()) && isThere) found.push_back(item);
    };
    for (const char* path : {"/library/sections", "/channels/all"})
        if (const auto list = TryReadContainer(storage, OriginalServerPathToServerPath(serverId, path), self))
            Walk(storage, list, self, onItem, [] {});
    return found;
}

/// The item's values for a filter such as "genre" or "year".
QStringList GetFilterValues(const TavuItem& item, const QString& filter) {
    if (filter == "unwatched") return {GetItemWatchedStatus(item) == ItemWatchedStatus::Watched ? "0" : "1"};
    if (filter == "decade") return {QString::number(item.Get<int>("year") / 10 * 10)};
    QStringList values{item.Get(filter.toStdString())};
    for (const auto& media : item.Media())
        if (filter == "resolution") values << media->Get("videoResolution");
    const QString tagName = filter == "actor" ? "Role" : filter;
    for (const TavuTag& tag : item.Tags())
        if (tagName.compare(QLatin1StringView(tag.name), Qt::CaseInsensitive) == 0)
            values << tag.Value() << tag.Get("id");
    return values;
}

/// Returns when the task has ended, or needs so long that it must be waiting for a disk that sleeps.
template <class Result>
Async::Task<> WaitForDiskAsync(Async::Task<Result> task, std::stop_token token) {
    Async::Scope wait(token);
    co_await Async::First(task, Async::Clock::Current().DelayAsync(300ms, wait.Token()));
}

Async::Task<bool> HasCopyAsync(QString serverPath) {
    try {
        co_await ReadSyncedContainerAsync(serverPath);
        co_return true;
    } catch (const TavuException&) {
        co_return false;
    }
}

}  // namespace

// Whether the user can sync an item.

SyncableStatus GetSyncableStatusFor(const TavuAddressableObject& object) {
    if (!TavuServerManager::Published()->MyTavuAccount().IsSignedIn()) return TavuAccountSignInRequired;
    if (!SyncListManager::IsOwnerSignedIn()) return UserIsNotOwner;
    if (object.Has("recommender") || object.Has("id")) return ContentSourceNotSupported;
    const auto client = TavuClient::FromItem(object);
    const auto server = client->Server();
    if (!server) return UnknownServer;
    if (IsSupported(*server, ConnectionCapability::Secondary))
        return server->IsSelf() && IsServerPath(object.GetAddress()) ? Syncable : SecondaryServersNotSyncable;
    if (!server->ActiveConnection()) return UnknownServer;
    if (!IsSupported(*server, ConnectionCapability::IsSignedIntoMyTavu)) return ServerTavuAccountSignInRequired;
    if (const QString uuid = GetLibrarySectionUuid(object); !uuid.isEmpty())
        if (const auto status = GetSectionStatus(*server, uuid); status != Syncable) return status;
    return IsSyncableContent(object) ? Syncable : ContentNotSyncable;
}

bool IsSyncable(const TavuAddressableObject& object) {
    const SyncableStatus status = GetSyncableStatusFor(object);
    LogStatus(object, status == Syncable ? "syncable" : "not syncable", status);
    return status == Syncable;
}

bool IsSyncFunctionalityVisible(const TavuAddressableObject& object) {
    const SyncableStatus status = GetSyncableStatusFor(object);
    const bool isExplained = status == SharedSectionSyncNotAllowed || status == UserIsNotOwner;
    if (status == Syncable) LogStatus(object, "syncable", status);
    else LogStatus(object, isExplained ? "not syncable (but UI can show up)" : "not syncable", status);
    return status == Syncable || isExplained;
}

QString GetLibrarySectionUuid(const TavuAddressableObject& object) {
    const auto* item = dynamic_cast<const TavuItem*>(&object);
    return item ? item->LibrarySectionUuid() : object.Get("librarySectionUUID");
}

// Copies.

CopyNotFoundException::CopyNotFoundException(const QString& serverPath, const SyncStorage& storage)
    : TavuFileNotFoundException(serverPath), isDiskMissing(!storage.IsDiskThere()) {
    using enum PlayerError::Cause;
    message_ = PlayerError{isDiskMissing ? DiskMissing : NotDownloaded}.Reason({}).toUtf8();
}

bool IsLocallySyncedItem(const TavuItem& item) { return IsAtSelf(item, QLatin1StringView(SyncRootPath)); }
bool IsItemFromLocalLibrary(const TavuItem& item) { return IsAtSelf(item, QLatin1StringView("/library")); }
bool IsOnThisDevice(const TavuItem& item) { return IsLocallySyncedItem(item) || IsItemFromLocalLibrary(item); }

ItemKey OriginalKeyOf(const TavuItem& item) {
    const ItemKey key = KeyOf(item);
    const auto original = IsLocallySyncedItem(item) ? ExtractOriginalPath(key.second) : std::nullopt;
    return original ? ItemKey(original->serverId, ServerPathToOriginalServerPath(key.second)) : key;
}

Async::Task<Item> GetLocallySyncedItemAsync(Item item) {
    if (IsLocallySyncedItem(*item)) co_return item;
    try {
        const Container container = co_await GetSyncedContainerAsync(item);
        const auto& children = container->Children();
        Invariant::Assert(children.size() < 2, "the copy of one item");
        co_return children.empty() ? nullptr : children.front();
    } catch (const TavuException&) {
        co_return nullptr;
    }
}

Async::Task<Item> GetLocallySyncedItemAtOnceAsync(Item item, std::stop_token token) {
    const auto copy = GetLocallySyncedItemAsync(item);
    co_await WaitForDiskAsync(copy, token);
    co_return copy.IsDone() ? copy.Get() : nullptr;
}

Async::Task<TavuContainer::Items> FindDownloadedAsync(TavuContainer::Items copies) {
    co_return co_await Async::RunInBackground(
        [copies, storage = SyncStorage::Current()]() mutable {
            std::erase_if(copies, [&](const Item& copy) { return !IsFullyTransferred(*copy, *storage); });
            return copies;
        },
        Async::DiskPool());
}

Async::Task<Container> GetSyncedContainerAsync(Item item) {
    ExpectClient();
    if (!item->IsChannelItem()) co_return co_await GetSyncedContainerAsync(GetServerPathOf(*item));
    // The channel may have been synced from any server.
    const QString channel = item->containerProperties.Get("identifier"), address = item->Address();
    for (const QString& serverId : co_await Async::RunInBackground(
             [storage = SyncStorage::Current()] { return storage->GetServers(); }, Async::DiskPool())) {
        try {
            co_return co_await GetSyncedContainerAsync(ChannelPathToServerPath(serverId, channel, address));
        } catch (const TavuException&) {
            continue;
        }
    }
    throw TavuException("Not found");
}

Async::Task<Container> GetSyncedContainerAsync(QString serverPath) {
    const Container container = co_await ReadSyncedContainerAsync(serverPath);
    co_await ApplyLocalViewStateAsync(container);
    co_return container;
}

Async::Task<Container> ReadSyncedContainerAsync(QString serverPath) {
    co_return co_await Async::RunInBackground(
        [path = StripQueryString(serverPath), self = ExpectClient(), storage = SyncStorage::Current()] {
            return ReadContainer(*storage, path, self);
        },
        Async::DiskPool());
}

Async::Task<SyncedLeaves> FindSyncedLeavesAsync(QString serverPath, std::optional<qint64> syncItemId) {
    co_return co_await Async::RunInBackground(
        [path = StripQueryString(serverPath), syncItemId, self = ExpectClient(), storage = SyncStorage::Current()] {
            return FindLeaves(*storage, path, syncItemId, self);
        },
        Async::DiskPool());
}

Async::Task<Container> FindCopiesByTitleAsync(IsTitleWanted isWanted) {
    const auto found = std::make_shared<TavuContainer>(nullptr, TavuItemType::MediaContainer, QString());
    const auto self = TavuClient::FromSelf();
    if (!self || !SyncListManager::IsOwnerSignedIn()) co_return found;
    const auto storage = SyncStorage::Current();
    const auto getServers = [storage] { return storage->GetServers(); };
    for (const QString& serverId : co_await Async::RunInBackground(getServers, Async::DiskPool())) {
        const auto copies = std::make_shared<TavuContainer>(nullptr, TavuItemType::MediaContainer,
                                                            OriginalServerPathToServerPath(serverId, "/search"));
        copies->Children() = co_await Async::RunInBackground(
            [=] { return FindByTitle(*storage, serverId, isWanted, self); }, Async::DiskPool());
        co_await ApplyLocalViewStateAsync(copies);
        std::ranges::copy(copies->Children(), std::back_inserter(found->Children()));
    }
    co_return found;
}

Async::Task<Container> FindCopiesWithoutServerAsync(QString serverId, QString address, std::stop_token token) {
    const auto server = serverId.isEmpty() ? nullptr : TavuServerManager::Current()->FindServer(serverId);
    if (!server || server->IsSelf() || !address.startsWith('/') || IsServerPath(address)) co_return nullptr;
    Container copies;
    try {
        ExpectClient();
        const QString path = StripQueryString(OriginalServerPathToServerPath(serverId, address));
        // Without a copy nobody has to ask the server.
        const auto hasCopy = HasCopyAsync(path);
        co_await WaitForDiskAsync(hasCopy, token);
        if (hasCopy.IsDone() && !hasCopy.Get()) co_return nullptr;
        if (!server->IsUnavailable() && co_await server->IsReachableAsync(token)) co_return nullptr;
        if (!co_await hasCopy) co_return nullptr;
        copies = (co_await FindSyncedLeavesAsync(path)).present;
    } catch (const TavuException&) {  // there is no copy
        Async::ThrowIfCanceled(token);
    }
    if (!copies || copies->Children().empty()) co_return nullptr;
    Log("SyncedItems")
        .Info("{0} does not answer: found {1} copies for {2}", server->name, copies->Children().size(), address);
    co_await ApplyLocalViewStateAsync(copies);
    co_return copies;
}

bool IsInFilteredList(const TavuItem& copy, const QString& address) {
    QueryStringBuilder filters = ParseQueryString(address);
    if (!filters.Has("sourceType")) return true;  // every filtered list has it
    for (const char* name : {"type", "sourceType", "sort", "excludeFields"}) filters.Delete(name);
    return std::ranges::all_of(filters.Pairs(), [&](const auto& filter) {
        const QStringList wanted = filter.second.split(',', Qt::SkipEmptyParts);
        return std::ranges::any_of(GetFilterValues(copy, filter.first),
                                   [&](const QString& value) { return wanted.contains(value); });
    });
}

Item FindCopy(const TavuContainer& copies, const TavuItem& item) {
    const QString key = item.Get("ratingKey");
    const auto found =
        std::ranges::find(copies.Children(), key, [](const Item& copy) { return copy->Get("ratingKey"); });
    return key.isEmpty() || found == copies.Children().end() ? nullptr : *found;
}

std::optional<SyncedItemKey> GetPrimaryKey(const TavuItem& copy) {
    const auto id = copy.Media().empty() ? std::nullopt : GetSyncItemId(*copy.Media().front());
    const QString ratingKey = copy.Get("ratingKey");
    if (!id || ratingKey.isEmpty()) return std::nullopt;
    return SyncedItemKey{*id, ratingKey};
}

}  // namespace Tavu
