#include "PlayQueueManager.h"

#include "ApplicationPlayQueueManager.h"
#include "LocalPlayQueues.h"
#include "PlayQueueCreation.h"
#include "PlayQueueEdits.h"
#include "PlayQueueEntries.h"
#include "RemotePlayQueueManager.h"

#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log managerLog{"PlayQueueManager"};

/// Within this time, no server can restart and give the number of a queue to another one. So many edits in a row cost
/// one question.
constexpr auto shortestRestart = 1s;

using Container = PlayQueue::Container;
using Item = PlayQueue::Item;

TavuClient::Pointer ClientOf(const PlayQueue& queue) {
    const auto& client = queue.GetOrigin().client;
    return client ? client() : TavuClient::FromItem(*queue.GetContainer());
}

Async::Task<Container> CompleteAsync(Container queue, std::stop_token token) {
    const auto list = co_await TavuClient::FromItem(*queue)->GetContainerAsync(queue->address, token);
    co_return co_await Async::RunInBackground(
        [list, beginning = LocalPlayQueueBeginning(*queue)] { return CompleteLocalPlayQueue(beginning, *list); });
}

bool IsPartOf(const PlayQueue& queue, const TavuContainer& answer) {
    return IsSameQueue(ToEntries(queue.GetContainer()->Children()), answer.Children());
}

/// The error that a server reports when no other queue has taken the number yet.
TavuHttpException LostQueue() {
    return TavuHttpException(404,
                             PlayQueueManager::tr("The server no longer has this Play Queue. Please start it again."));
}

bool CanBeEdited(const std::shared_ptr<PlayQueue>& queue) {
    const bool canBeEdited = queue && (queue->IsLocal() || queue->IsOnServer());
    Invariant::Assert(!queue || canBeEdited, "nobody edits what another player reports, and playlists in another way");
    return canBeEdited;
}

/// The number of a playlist. A queue that was made from one has a number of its own, which may be that of another
/// playlist.
int ExpectPlaylistId(const PlayQueue& playlist) {
    if (!playlist.IsPlaylist()) throw std::invalid_argument("playlist");
    return playlist.Id().value();
}

}  // namespace

PlayQueueManager* PlayQueueManager::Get() {
    const auto* players = PlayerSubscriptionManager::Current();
    if (players && players->Player()) return RemotePlayQueueManager::Current();
    return ApplicationPlayQueueManager::Current();
}

PlayQueueManager::Queue PlayQueueManager::GetPlayQueue(std::optional<MediaType> type) const {
    const auto place = std::ranges::find(HandledMediaTypes, type);
    return place == HandledMediaTypes.end() ? nullptr : queues_[std::size_t(place - HandledMediaTypes.begin())];
}

void PlayQueueManager::StorePlayQueue(MediaType type, Queue queue) {
    const auto place = std::ranges::find(HandledMediaTypes, type);
    if (place == HandledMediaTypes.end()) return;
    queues_[std::size_t(place - HandledMediaTypes.begin())] = std::move(queue);
    emit playQueueChanged(type);
}

bool PlayQueueManager::IsOfAnotherType(const PlayQueue& queue) {
    const auto& items = queue.GetContainer()->Children();
    return !items.empty() && std::ranges::all_of(items, [&](const Item& item) {
        return ToLeafMediaType(*item).value_or(queue.Type()) != queue.Type();
    });
}

// New queues.

Async::Task<PlayQueueManager::Queue> PlayQueueManager::CreatePlayQueueAsync(CreatePlayQueueParameters parameters) {
    if (!parameters.container && !parameters.playlist) throw std::invalid_argument("container");
    return CreateAsync(std::move(parameters), creation_.Begin());
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::CreateAsync(CreatePlayQueueParameters request,
                                                                   std::stop_token token) {
    // Another player gets the whole queue at once.
    const auto extent = PlaysHere() ? PlayQueueExtent::BeginningIfLong : PlayQueueExtent::Whole;
    const Queue created = co_await MakePlayQueueAsync(request, extent, token);
    if (request.mayPlay && !co_await request.mayPlay(created)) co_return nullptr;
    // A server that has lost its queues numbers new ones from the beginning, so this may have the number of the old
    // queue without being a later version of it.
    const MediaType type = created->Type();
    if (const Queue before = GetPlayQueue(type); before && before->IsSameAs(*created)) ResetCurrentPlayQueue(type);
    SetCurrentPlayQueue(created);
    NoteOnServer(*created);
    co_return created;
}

// Loading the current queue.

Async::Task<PlayQueueManager::Queue> PlayQueueManager::RefreshPlayQueueAsync(MediaType type, Related related) {
    const Queue queue = GetPlayQueue(type);
    if (!queue) co_return co_await LoadPlayQueueAsync(type, related);
    if (queue->IsPlaylist() || queue->IsSynthetic() || !queue->SelectedItemId()) co_return queue;
    co_return co_await CenterPlayQueueAsync(type, *queue->SelectedItemId(), related);
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::TryRefreshPlayQueueAsync(MediaType type, Related related) {
    try {
        co_return co_await RefreshPlayQueueAsync(type, related);
    } catch (const std::exception&) {
        managerLog.Failed(TavuEventLevel::Warning, "refreshing {0} play queue", EnumName(type));
    }
    co_return GetPlayQueue(type);
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::CenterPlayQueueAsync(MediaType type, int playQueueItemId,
                                                                            Related related, std::stop_token token) {
    if (!token.stop_possible()) token = Token();
    const Queue queue = GetPlayQueue(type);
    if (queue && queue->IsLocal() && IsOnlyBegun(*queue->GetContainer()))
        co_return Replace(*queue, co_await CompleteAsync(queue->GetContainer(), token), queue->GetOrigin());
    if (!queue || !queue->IsOnServer()) co_return queue;
    const auto window =
        co_await PlayQueueClient(ClientOf(*queue)).GetPlayQueueAsync(*queue->Id(), playQueueItemId, related, token);
    QStringList ids;
    for (const Item& item : window->Children()) ids << item->Get("playQueueItemID");
    managerLog.Verbose("{0} PQ centered around {1} now contains {2}", EnumName(type), playQueueItemId, ids.join(','));
    // A queue that another player reports is the right one, whatever had its number before. For our own queues, a part
    // far from the known one contains no known entry either, so the server is asked.
    if (PlaysHere() && !IsPartOf(*queue, *window) && co_await IsLostAsync(queue, token)) throw LostQueue();
    co_return Replace(*queue, window,
                      {.hasBeenEdited = queue->HasBeenEdited(),
                       .sourcePlaylist = queue->GetOrigin().sourcePlaylist,
                       .request = queue->GetOrigin().request});
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::ResetPlayQueueToBeginningAsync(MediaType type, Related related) {
    const Queue queue = GetPlayQueue(type);
    if (!queue || !queue->IsOnServer()) co_return queue;
    const auto beginning =
        co_await PlayQueueClient(ClientOf(*queue)).GetPlayQueueAsync(*queue->Id(), {}, related, Token());
    if (beginning->Children().empty()) co_return nullptr;
    const auto first = beginning->Children().front()->PlayQueueItemId();
    if (!first) co_return nullptr;
    co_return co_await CenterPlayQueueAsync(type, *first, related);
}

Async::Task<bool> PlayQueueManager::IsLostAsync(Queue queue, std::stop_token token) {
    if (queue->IsLocal()) co_return PathParser(queue->OriginatingContainerAddress()).IsPlayQueuePath();
    if (!queue->IsOnServer()) co_return false;
    // A server may still report an entry as selected that it has removed.
    const Item known = queue->SelectedItem();
    const auto center = known ? known->PlayQueueItemId() : std::nullopt;
    try {
        const auto latest =
            co_await PlayQueueClient(ClientOf(*queue)).GetPlayQueueAsync(*queue->Id(), center, Related::Exclude, token);
        co_return !IsPartOf(*queue, *latest);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;
    }
    co_return true;
}

// Edits.

void PlayQueueManager::NoteOnServer(const PlayQueue& queue) {
    lastSeen_[queue.ServerId() + queue.OriginatingContainerAddress()] = Async::Clock::Current().Now();
}

/// Called before each edit. A queue that its server has lost is turned into a local one, so that nobody edits another
/// user's queue under the same number. Fails for the queue of another player.
Async::Task<PlayQueueManager::Queue> PlayQueueManager::FindEditableAsync(Queue queue) {
    if (queue->IsLocal()) co_return queue;
    const auto lastSeen = lastSeen_.value(queue->ServerId() + queue->OriginatingContainerAddress());
    if (std::chrono::abs(Async::Clock::Current().Now() - lastSeen) <= shortestRestart) co_return queue;
    if (!co_await IsLostAsync(queue, Token())) {
        NoteOnServer(*queue);
        co_return queue;
    }
    if (!PlaysHere()) throw LostQueue();
    PlayQueue::Origin origin = queue->GetOrigin();
    origin.isLocal = true;
    co_return std::make_shared<PlayQueue>(AdoptPlayQueue(*queue->GetContainer()), queue->Type(), origin);
}

/// The entry of `queue` that the user is at: the selected one or, when that was removed, the one after it. None when
/// something else plays.
std::optional<int> PlayQueueManager::FindPlace(const PlayQueue& queue, std::optional<int> removedId) const {
    const Queue current = GetPlayQueue(queue.Type());
    if (!current || !current->IsSameAs(queue)) return {};
    const auto selected = current->SelectedItemId();
    if (!selected || selected != removedId) return selected;
    const auto& items = current->GetContainer()->Children();
    const auto removed = std::ranges::find(items, removedId, &TavuItem::PlayQueueItemId);
    if (removed == items.end() || items.size() == 1) return {};
    return (removed + 1 != items.end() ? *(removed + 1) : *(removed - 1))->PlayQueueItemId();
}

/// After an edit of a long queue, a server sends the part around the entry that it considers selected, which may be far
/// from where the user is. Then the right part is loaded.
Async::Task<PlayQueueManager::Container> PlayQueueManager::ShowPlaceAsync(Queue queue, Container answer,
                                                                          std::optional<int> removedId) {
    const auto place = FindPlace(*queue, removedId);
    const auto& items = answer->Children();
    const bool isWhole = answer->Get<int>("playQueueTotalCount") <= std::ssize(items);
    if (!place || isWhole || std::ranges::find(items, place, &TavuItem::PlayQueueItemId) != items.end())
        co_return answer;
    try {
        co_return co_await PlayQueueClient(ClientOf(*queue))
            .GetPlayQueueAsync(*queue->Id(), place, Related::Include, Token());
    } catch (const TavuException&) {  // the edit itself has succeeded
        managerLog.Failed("centering PQ");
    }
    co_return answer;
}

/// Replaces `queue` by its next version, unless something else plays by now or a later edit was answered before this
/// one. Returns the current queue. Fails when `next` is not a queue.
PlayQueueManager::Queue PlayQueueManager::Replace(const PlayQueue& queue, Container next, PlayQueue::Origin origin) {
    const Queue current = GetLatestQueue(queue.Type());
    if (!current || !current->IsSameAs(queue)) return GetPlayQueue(queue.Type());
    origin.client = nullptr;
    origin.hasBeenEdited |= current->HasBeenEdited();  // maybe since `next` was asked for
    origin.choice = queue.GetOrigin().choice;
    const auto replaced = std::make_shared<PlayQueue>(std::move(next), queue.Type(), std::move(origin));
    if (!replaced->Id()) throw TavuException(tr("The server didn’t send the Play Queue"));
    if (IsOfAnotherType(*replaced)) throw LostQueue();
    if (!replaced->IsLocal()) NoteOnServer(queue);
    if (replaced->Version() && replaced->Version() < current->Version()) return current;
    SetCurrentPlayQueue(replaced);
    return replaced;
}

PlayQueueManager::Queue PlayQueueManager::ReplaceEdited(const PlayQueue& queue, Container next,
                                                        PlayQueue::Origin origin) {
    const Queue edited = Replace(queue, std::move(next), std::move(origin));
    if (edited && edited->IsSameAs(queue)) OnEdited(edited);
    return edited;
}

bool PlayQueueManager::CanAddToUpNext(const Container& container, std::optional<MediaType> type) const {
    const Queue queue = GetPlayQueue(type);
    if (!queue || !container || container->Children().empty() || !container->Client()) return false;
    if (queue->IsShuffled() || queue->IsLocal() || queue->IsSynthetic()) return false;
    const QString server = TavuClient::FromItem(*container)->DeviceId();
    return queue->GetContainer()->IsLibraryContainer() && !server.isEmpty() && server == ClientOf(*queue)->DeviceId();
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::AddToPlayQueueAsync(Queue queue, Container container,
                                                                           bool unwatched, Place place) {
    return AddAsync(queue, container->IsLibraryContainer() ? TavuClient::FromItem(*container)->DeviceId() : QString(),
                    {container->Get("librarySectionUUID"), container->address,
                     ToMetadataType(ToLeafType(container->type)), unwatched},
                    place);
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::AddToPlayQueueAsync(Queue queue, Item item, bool unwatched,
                                                                           Place place, QString directoryAddress) {
    const QString address =
        directoryAddress.isEmpty() ? item->Address() : ToFullUrl(directoryAddress, {{"excludeSeedItem", "1"}});
    return AddAsync(queue, TavuClient::FromItem(*item)->DeviceId(),
                    {item->LibrarySectionUuid(), address, ToMetadataType(ToLeafType(item->Type())), unwatched}, place);
}

/// `serverId` is the server of the content; empty for content that a server's queue cannot contain.
Async::Task<PlayQueueManager::Queue> PlayQueueManager::AddAsync(Queue queue, QString serverId,
                                                                PlayQueueClient::LibraryContent content, Place place) {
    if (queue && queue->IsSynthetic()) throw TavuException(tr("Cannot add to synthetic Play Queue"));
    // Another server may have a queue with this number, too, which belongs to somebody else.
    if (!queue || !queue->IsOnServer() || queue->IsShuffled() || serverId.isEmpty() || serverId != queue->ServerId())
        throw TavuException(tr("Cannot add to Up Next on current Play Queue"));
    if ((co_await FindEditableAsync(queue))->IsLocal()) throw LostQueue();
    const auto answer = co_await PlayQueueClient(ClientOf(*queue))
                            .AddToPlayQueueAsync(*queue->Id(), queue->Type(), content, place, Token());
    co_return ReplaceEdited(*queue, co_await ShowPlaceAsync(queue, answer), {.hasBeenEdited = true});
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::MovePlayQueueItemAsync(Queue queue, int playQueueItemId,
                                                                              std::optional<int> afterItemId) {
    if (!CanBeEdited(queue)) co_return queue;
    queue = co_await FindEditableAsync(queue);
    if (queue->IsLocal()) {
        PlayQueue::Origin origin = queue->GetOrigin();
        origin.hasBeenEdited = true;
        co_return ReplaceEdited(*queue, MoveInLocalPlayQueue(*queue->GetContainer(), playQueueItemId, afterItemId),
                                origin);
    }
    const auto answer = co_await PlayQueueClient(ClientOf(*queue))
                            .MovePlayQueueItemAsync(*queue->Id(), playQueueItemId, afterItemId, Token());
    co_return ReplaceEdited(*queue, co_await ShowPlaceAsync(queue, answer),
                            {.hasBeenEdited = true, .sourcePlaylist = queue->GetOrigin().sourcePlaylist});
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::DeletePlayQueueItemAsync(Queue queue, int playQueueItemId) {
    if (!CanBeEdited(queue)) co_return queue;
    queue = co_await FindEditableAsync(queue);
    PlayQueue::Origin origin = queue->GetOrigin();
    origin.hasBeenEdited = true;
    if (queue->IsLocal()) {
        const auto& items = queue->GetContainer()->Children();
        const auto isIt = [&](const Item& item) { return item->Get<int>("playQueueItemID") == playQueueItemId; };
        if (const auto item = std::ranges::find_if(items, isIt); item != items.end())
            origin.selectedAddresses.removeOne((*item)->Address());
        co_return ReplaceEdited(*queue, DeleteFromLocalPlayQueue(*queue->GetContainer(), playQueueItemId), origin);
    }
    origin.selectedAddresses.clear();
    const PlayQueueClient client(ClientOf(*queue));
    Container answer;
    try {
        answer = co_await client.DeletePlayQueueItemAsync(*queue->Id(), playQueueItemId, Token());
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;  // 404: the entry was removed before, and the answer to that was lost
    }
    if (!answer)
        answer = co_await client.GetPlayQueueAsync(*queue->Id(), queue->SelectedItemId(), Related::Include, Token());
    co_return ReplaceEdited(*queue, co_await ShowPlaceAsync(queue, answer, playQueueItemId), origin);
}

Async::Task<PlayQueueManager::Queue> PlayQueueManager::ShufflePlayQueueAsync(Queue queue, bool shuffle) {
    if (!CanBeEdited(queue)) co_return queue;
    queue = co_await FindEditableAsync(queue);
    if (queue->IsLocal())
        co_return ReplaceEdited(*queue, ShuffleLocalPlayQueue(*queue->GetContainer(), shuffle, Async::Clock::Current()),
                                queue->GetOrigin());
    const PlayQueueClient client(ClientOf(*queue));
    const auto answer = co_await ShowPlaceAsync(
        queue, co_await client.ShufflePlayQueueAsync(*queue->Id(), shuffle, queue->Type(), Token()));
    answer->Set("playQueueShuffled", shuffle);  // not every server sends this attribute
    co_return ReplaceEdited(*queue, answer, queue->GetOrigin());
}

Async::Task<bool> PlayQueueManager::TrySetPlayQueueOwnershipAsync(Queue queue, QString ownerId) {
    Invariant::Assert(queue->IsOnServer(), "a server has the queue");
    if (!queue->IsOnServer()) co_return false;
    try {
        co_await PlayQueueClient(ClientOf(*queue)).SetPlayQueueOwnerAsync(*queue->Id(), ownerId, Token());
        OnEdited(queue);
        co_return true;
    } catch (const std::exception&) {
        managerLog.Failed(TavuEventLevel::Warning, "setting {0} play queue ownership to {1}", EnumName(queue->Type()),
                          ownerId);
    }
    co_return false;
}

// Playlists.

Async::Task<PlayQueueManager::Container> PlayQueueManager::MovePlaylistItemAsync(Queue playlist, int playlistItemId,
                                                                                 std::optional<int> afterItemId) {
    const int id = ExpectPlaylistId(*playlist);
    co_return co_await PlayQueueClient(ClientOf(*playlist))
        .MovePlaylistItemAsync(id, playlistItemId, afterItemId, Token());
}

Async::Task<PlayQueueManager::Container> PlayQueueManager::DeletePlaylistItemAsync(Queue playlist, int playlistItemId) {
    const int id = ExpectPlaylistId(*playlist);
    co_return co_await PlayQueueClient(ClientOf(*playlist)).DeletePlaylistItemAsync(id, playlistItemId, Token());
}

Async::Task<bool> PlayQueueManager::DeletePlaylistAsync(Item playlist, AskUser ask) {
    const QString question = tr("Are you sure you want to delete %1?").arg(playlist->GetTitle());
    if (!co_await ask(tr("Delete Playlist"), question)) co_return false;
    std::exception_ptr refusal;
    try {
        co_await PlayQueueClient(TavuClient::FromItem(*playlist))
            .DeletePlaylistAsync(playlist->MetadataId().value(), Token());
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;
        refusal = std::current_exception();
    }
    if (refusal && !co_await ItemOperationClient(playlist).IsGoneAsync(Token())) std::rethrow_exception(refusal);
    EndEditsOf(*playlist);
    co_return true;
}

}  // namespace Tavu
