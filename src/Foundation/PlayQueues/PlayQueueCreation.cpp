#include "PlayQueueCreation.h"

#include "LocalPlayQueues.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Library/LeafItemResolver.h>
#include <Net/Library/PlayQueueClient.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using Container = PlayQueue::Container;
using Item = PlayQueue::Item;

QStringList AddressesOf(const TavuContainer::Items& items) {
    QStringList addresses;
    for (const Item& item : items) addresses << item->Address();
    return addresses;
}

/// An address that a server can make a queue of: it does not accept a list like "the children of 12". The type of a
/// photo album is unknown, since it may begin with a clip or with another album.
QString GetQueueableAddress(const QString& address, MediaType type, MetadataType containerType, int librarySectionId) {
    const PathParser path(address);
    const auto id = path.MetadataId();
    if (!id || !path.IsMetadataItemChildrenPath()) return address;
    if (type == MediaType::Photo || containerType == MetadataType::Album || containerType == MetadataType::Photo)
        return QStringLiteral("/library/metadata/%1").arg(*id);
    const QString filter = QString::fromLatin1(EnumName(containerType)).toLower();
    return QStringLiteral("/library/sections/%1/all?%2.id=%3").arg(librarySectionId).arg(filter).arg(*id);
}

/// How many trailers to play before the film. A request with trailers cannot name the item to begin with, so they are
/// only possible when the queue begins with that item anyway. For a directory that only the server lists, this is not
/// known here.
int CountTrailers(const CreatePlayQueueParameters& request) {
    const auto& items = request.container->Children();
    if (request.shuffle || items.empty() || items.front()->Type() != TavuItemType::MovieItem) return 0;
    const TavuItem& first = *items.front();
    const bool isListed = request.directoryAddressToCreateFrom.isEmpty();
    if (request.selectedItem && (!isListed || request.selectedItem->Address() != first.Address())) return 0;
    const auto start = request.offset ? request.offset : GetActualViewOffset(first);
    if (start.value_or(std::chrono::milliseconds()).count()) return 0;
    return std::max(0, Preferences::Current()->NumberOfCinemaTrailers());
}

/// Selects the entry of `item`. The server was asked to begin with it, but may have queued it more than once, or may
/// have begun with another one because it does not have the item.
Async::Task<> SelectItemAsync(Container queue, Item item, std::stop_token token) {
    QString selected;
    const QString placeInPlaylist = item->Get("playlistItemID");
    for (const Item& entry : queue->Children()) {
        if (entry->Get("key") != item->Get("key")) continue;
        const QString id = entry->Get("playQueueItemID");
        const bool isIt = id == item->Get("playQueueItemID") ||
                          (!placeInPlaylist.isEmpty() && entry->Get("playlistItemID") == placeInPlaylist);
        if (selected.isEmpty() || isIt) selected = id;
    }
    if (!selected.isEmpty()) queue->Set("playQueueSelectedItemID", selected);
    else if (item->IsMediaItem() && item->IsLibraryItem())
        co_await GetDocumentOfAsync(item, item->Address(), token);  // fails when it has gone
}

/// Fails when the source was deleted, so that the user is told: servers make an empty queue of it.
Async::Task<> ExpectSourceAsync(CreatePlayQueueParameters request, std::stop_token token) {
    if (request.playlist) {
        co_await LoadPlaylistAsync(request.playlist, token);
    } else if (const auto& listed = request.container->Children(); !listed.empty()) {
        co_await GetDocumentOfAsync(listed.front(), listed.front()->Address(), token);
    }
}

/// The episode with which the user continues a show, which only its server knows. Null when the user has not begun the
/// show, and for everything else.
Async::Task<Item> FindNextEpisodeAsync(Container show, std::stop_token token) {
    const PathParser path(show->address);
    const auto id = path.MetadataId();
    if (!id || !path.IsMetadataItemChildrenPath() || show->type != TavuItemType::ShowDirectory) co_return nullptr;
    try {
        const auto details = co_await TavuClient::FromItem(*show)->GetContainerAsync(
            QStringLiteral("/library/metadata/%1?includeOnDeck=1").arg(*id), token);
        for (const Item& item : details->Children())
            if (item->OnDeck() && item->OnDeck()->video)
                co_return item->ReadItem(item->OnDeck()->video->SourceElement());
    } catch (const TavuException&) {  // then the queue begins where the server chooses
        Async::ThrowIfCanceled(token);
    }
    co_return nullptr;
}

/// Servers list the specials of a show before its first season. Nobody begins with them.
void SkipSpecials(TavuContainer& queue) {
    const auto& entries = queue.Children();
    const auto selected = std::ranges::find(entries, queue.Get<std::optional<int>>("playQueueSelectedItemID"),
                                            &TavuItem::PlayQueueItemId);
    if (selected == entries.end() || !IsUnseenSpecial(**selected)) return;
    const auto next = std::ranges::find_if_not(entries, [](const Item& entry) { return IsUnseenSpecial(*entry); });
    if (next != entries.end()) queue.Set("playQueueSelectedItemID", (*next)->Get("playQueueItemID"));
}

/// Downloaded items are played from this device, whatever their server supports.
bool LivesOnServer(const CreatePlayQueueParameters& request) {
    const auto& items = request.container->Children();
    if (!items.empty() && IsLocallySyncedItem(*items.front())) return false;
    return !request.directoryAddressToCreateFrom.isEmpty() || CanUseServerPlayQueue(*request.container);
}

/// In lists of recommendations, only each item says which section it belongs to.
QString GetOfSection(const TavuContainer& container, std::string_view name) {
    const QString own = container.Get(name);
    return own.isEmpty() && !container.Children().empty() ? container.Children().front()->Get(name) : own;
}

Async::Task<Container> CreateOnServer(CreatePlayQueueParameters request, MediaType type, std::stop_token token) {
    const TavuContainer& container = *request.container;
    const auto& children = container.Children();
    const PlayQueueClient client(TavuClient::FromItem(container));
    const auto childType = children.empty() ? MetadataType::Unknown : ToMetadataType(children.front()->Type());
    const auto orChildType = [&](MetadataType known) { return known == MetadataType::Unknown ? childType : known; };
    const auto containerType = orChildType(ToMetadataType(container.type));
    const auto leafType = orChildType(ToMetadataType(ToLeafType(container.type)));
    const QString sectionUuid = GetOfSection(container, "librarySectionUUID");
    const int sectionId = GetOfSection(container, "librarySectionID").toInt();
    const PlayQueueClient::Order order{.isShuffled = request.shuffle, .isContinuous = request.continuous};

    if (request.createFromChildren) {
        PlayQueueClient::LibrarySubset subset{sectionUuid,   sectionId, leafType,         childType,
                                              containerType, {},        request.unwatched};
        for (const Item& child : children)
            if (const auto id = child->MetadataId()) subset.metadataIds << *id;
        const auto queue = co_await client.CreatePlayQueueFromLibrarySubsetAsync(type, order, subset, token);
        if (request.selectedItem) co_await SelectItemAsync(queue, request.selectedItem, token);
        co_return queue;
    }

    const QString& directory = request.directoryAddressToCreateFrom;
    const QString address =
        GetQueueableAddress(directory.isEmpty() ? container.address : directory, type, containerType, sectionId);
    const int trailers = type == MediaType::Video ? CountTrailers(request) : 0;
    const bool isContinued = request.unwatched && !request.shuffle && !request.selectedItem && directory.isEmpty();
    const Item next = isContinued ? co_await FindNextEpisodeAsync(request.container, token) : nullptr;
    const Item first = trailers ? nullptr : next ? next : request.selectedItem;
    const auto queue =
        co_await client.CreatePlayQueueAsync({.mediaType = type,
                                              .order = order,
                                              .content = {sectionUuid, address, leafType, request.unwatched},
                                              .extrasPrefixCount = trailers,
                                              .firstItemKey = first ? first->Address() : QString()},
                                             token);
    if (first) co_await SelectItemAsync(queue, first, token);
    else if (isContinued) SkipSpecials(*queue);
    co_return queue;
}

Async::Task<Container> CreateFromPlaylist(CreatePlayQueueParameters request, MediaType type, std::stop_token token) {
    const PlayQueueClient client(TavuClient::FromItem(*request.playlist));
    const Item first = request.selectedItem;
    const auto queue = co_await client.CreatePlayQueueAsync({.mediaType = type,
                                                             .order = {.isShuffled = request.shuffle},
                                                             .playlistId = request.playlist->Get("ratingKey"),
                                                             .firstItemKey = first ? first->Address() : QString()},
                                                            token);
    if (first) co_await SelectItemAsync(queue, first, token);
    co_return queue;
}

/// Leaves out the videos and songs that have yet to be downloaded, unless the user has chosen one of them, or none is
/// here.
Async::Task<Container> WithoutMissingCopiesAsync(Container copies, Item chosen) {
    const auto downloaded = co_await FindDownloadedAsync(copies->Children());
    TavuContainer::Items items = copies->Children();
    std::erase_if(items, [&](const Item& copy) {
        const bool isChosen = chosen && copy->Address() == chosen->Address();
        return !copy->IsPhotoItem() && !isChosen && !std::ranges::count(downloaded, copy);
    });
    co_return items.empty() ? copies : std::make_shared<TavuContainer>(*copies, std::move(items));
}

Async::Task<Container> CreateHere(CreatePlayQueueParameters request, std::stop_token token) {
    Container items = request.container;
    if (!items->Children().empty() && IsLocallySyncedItem(*items->Children().front()))
        items = co_await WithoutMissingCopiesAsync(
            co_await PlayQueueClient::CreatePlayQueueFromSyncedItemsAsync(items, token), request.selectedItem);
    // Pages load long lists in parts, and the container may be such a part.
    else if (items->Get<int>("totalSize") > int(items->Children().size()))
        items = co_await TavuClient::FromItem(*items)->GetContainerAsync(items->address, token);
    // Albums and seasons are replaced by their tracks and episodes.
    if (std::ranges::none_of(items->Children(), [](const Item& item) { return item->IsMediaItem(); })) {
        const auto leaves = co_await LeafItemResolver::ResolveAsync(items, token);
        items = std::make_shared<TavuContainer>(*items, leaves->Children());
    }
    co_return CreateLocalPlayQueue(*items, request.selectedItem, {request.shuffle, request.unwatched},
                                   Async::Clock::Current());
}

/// The same request for the copies, when the server does not answer, but the items were downloaded. Otherwise `request`
/// itself.
Async::Task<CreatePlayQueueParameters> OrOfCopiesAsync(CreatePlayQueueParameters request, std::stop_token token) {
    const auto& listed = request.container->Children();
    if (!request.container->Client() || (!listed.empty() && IsLocallySyncedItem(*listed.front()))) co_return request;
    const bool isDirectory = !request.directoryAddressToCreateFrom.isEmpty();
    const Container copies = co_await FindCopiesWithoutServerAsync(
        TavuClient::FromItem(*request.container)->DeviceId(),
        isDirectory ? request.directoryAddressToCreateFrom : request.container->address, token);
    if (!copies) co_return request;

    // The user may have selected items of the list, or filtered it. Pages load long lists in parts.
    TavuContainer::Items items = copies->Children();
    if (!isDirectory) {
        const bool isWhole =
            request.createFromChildren || request.container->Get<int>("totalSize") <= std::ssize(listed);
        QSet<QString> keys;
        for (const Item& item : listed) keys.insert(item->Get("ratingKey"));
        std::erase_if(items, [&](const Item& copy) {
            const bool isShown = std::ranges::any_of(std::array{"ratingKey", "parentRatingKey", "grandparentRatingKey"},
                                                     [&](const char* name) { return keys.contains(copy->Get(name)); });
            return !isShown && (isWhole || !IsInFilteredList(*copy, request.container->address));
        });
    }
    const Item selected = request.selectedItem ? FindCopy(*copies, *request.selectedItem) : nullptr;
    if (items.empty() || (request.selectedItem && request.selectedItem->IsMediaItem() && !selected)) co_return request;
    request.container = std::make_shared<TavuContainer>(*copies, std::move(items));
    request.selectedItem = selected;
    request.directoryAddressToCreateFrom.clear();
    co_return request;
}

/// Loading their list takes seconds, and the user wants to see one of them at once.
bool HasVeryManyPhotos(const CreatePlayQueueParameters& request, MediaType type) {
    constexpr int many = 1000;
    return type == MediaType::Photo && request.selectedItem && request.selectedItem->IsMediaItem() &&
           !request.shuffle && !request.unwatched && !IsLocallySyncedItem(*request.selectedItem) &&
           request.container->Get<int>("totalSize") > many &&
           request.container->Get<int>("totalSize") > int(request.container->Children().size());
}

}  // namespace

std::optional<MediaType> GetQueueType(const TavuContainer::Items& items) {
    if (items.empty()) return std::nullopt;
    const bool isPhotoAlbum = items.front()->Type() == TavuItemType::ClipItem &&
                              std::ranges::any_of(items, [](const Item& item) { return item->IsPhotoItem(); });
    return isPhotoAlbum ? MediaType::Photo : ToLeafMediaType(*items.front());
}

bool CanUseServerPlayQueue(const TavuContainer& container) {
    if (!container.IsLibraryContainer() || !container.Client()) return false;
    const auto server = TavuClient::FromItem(container)->Server();
    return server && MeetsRequirementsForPlayQueues(*server);
}

Async::Task<std::shared_ptr<PlayQueue>> MakePlayQueueAsync(CreatePlayQueueParameters request, PlayQueueExtent extent,
                                                           std::stop_token token) {
    const auto type = request.QueueType();
    if (type && !request.playlist) request = co_await OrOfCopiesAsync(request, token);
    PlayQueue::Origin origin{.sourcePlaylist = request.playlist,
                             .selectedAddresses = AddressesOf(request.multiSelectedItems)};
    if (const Item& item = request.selectedItem)
        origin.choice = {.item = KeyOf(*item),
                         .mediaIndex = request.mediaIndex,
                         .startsOver = request.offset == std::chrono::milliseconds(0)};
    Container queue;
    if (type && request.playlist) {
        queue = co_await CreateFromPlaylist(request, *type, token);
    } else if (type && LivesOnServer(request)) {
        queue = co_await CreateOnServer(request, *type, token);
    } else if (type) {
        const bool isBegun = extent == PlayQueueExtent::BeginningIfLong && HasVeryManyPhotos(request, *type);
        queue = isBegun ? BeginLocalPlayQueue(*request.container, request.selectedItem)
                        : co_await CreateHere(request, token);
        origin.isLocal = true;
    }
    Async::ThrowIfCanceled(request.end);
    if (queue && !queue->Children().empty()) {
        if (type == MediaType::Photo) origin.request = std::make_shared<CreatePlayQueueParameters>(request);
        co_return std::make_shared<PlayQueue>(queue, *type, origin);
    }
    // The user has watched everything, so all of it is queued.
    if (type && std::exchange(request.unwatched, false)) co_return co_await MakePlayQueueAsync(request, extent, token);
    if (queue && !origin.isLocal) co_await ExpectSourceAsync(request, token);
    throw TavuException(QObject::tr("The Play Queue does not contain any media"));
}

}  // namespace Tavu
