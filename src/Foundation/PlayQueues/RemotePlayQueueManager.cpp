#include "RemotePlayQueueManager.h"

#include "LocalPlayQueues.h"

#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/Paths.h>
#include <Net/Http/RequestRules.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log remoteLog{"RemotePlayQueueManager"};

/// Players report every second, which is too often to repeat an attempt.
constexpr auto timeBetweenEqualAttempts = 30s;

/// The address of the part of the queue around the player's item, in the size that the server prefers.
QString CenteredContainerKey(const TimelineData& timeline) {
    const QString key = ContainerKeyOf(timeline);
    if (!timeline.playQueueItemId || !PathParser(key).IsPlayQueuePath()) return key;
    auto parameters = ParseQueryString(key);
    parameters.Set("center", QString::number(*timeline.playQueueItemId));
    parameters.Delete("window");
    return StripQueryString(key) + parameters.ToString();
}

/// The item may be in the queue more than once, so the same entry is preferred.
PlayQueue::Item FindItem(const TavuContainer& container, const TimelineData& timeline) {
    PlayQueue::Item found;
    for (const auto& item : container.Children()) {
        if (item->Get("key") != timeline.key) continue;
        if (item->PlayQueueItemId() == timeline.playQueueItemId) return item;
        if (!found) found = item;
    }
    return found;
}

/// Null when the server does not have this list, or no longer: after a restart, the number of a queue may be that of
/// another one, without the player's item.
Async::Task<PlayQueue::Container> UnlessLostAsync(Async::Task<PlayQueue::Container> list, TimelineData timeline) {
    try {
        const auto container = co_await list;
        co_return FindItem(*container, timeline) ? container : nullptr;
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode == 401 || failure.statusCode == 403) throw;  // the user may not see what plays
    }
    co_return nullptr;
}

void SetQueueAttributes(TavuContainer& container, const TimelineData& timeline) {
    if (timeline.playQueueId) container.Set("playQueueID", *timeline.playQueueId);
    if (timeline.playQueueItemId) container.Set("playQueueItemID", *timeline.playQueueItemId);
    if (timeline.playQueueVersion) container.Set("playQueueVersion", *timeline.playQueueVersion);
}

bool SaysTheSame(const TimelineData& a, const TimelineData& b) {
    return a.key == b.key && a.containerKey == b.containerKey && a.playQueueId == b.playQueueId &&
           a.playQueueItemId == b.playQueueItemId && a.playQueueVersion == b.playQueueVersion;
}

enum class Difference { None, AnotherItem, AnotherQueue };
Difference Compare(const PlayQueue* queue, const TimelineData& timeline) {
    using enum Difference;
    if (!queue) return AnotherQueue;
    if (queue->IsSynthetic())
        return !timeline.IsAccessible() && RepresentsSyntheticPlayQueue(timeline, queue) ? None : AnotherQueue;
    if (queue->IsLocal()) {
        const QString address = queue->OriginatingContainerAddress();
        const bool isSameList = IsSameContainer(ContainerKeyOf(timeline), address, ContainerSource::Other);
        if (timeline.playQueueId || !isSameList) return AnotherQueue;
        const auto selected = queue->SelectedItem();
        return selected && selected->Get("key") == timeline.key ? None : AnotherItem;
    }
    const QString server = queue->ServerId();
    const bool isSameServer =
        server.isEmpty() || timeline.machineIdentifier.isEmpty() || server == timeline.machineIdentifier;
    if (!isSameServer || queue->Id() != timeline.playQueueId) return AnotherQueue;
    if (!timeline.playQueueItemId) return None;
    const bool isSameVersion =
        !queue->Version() || !timeline.playQueueVersion || queue->Version() == timeline.playQueueVersion;
    return queue->SelectedItemId() == timeline.playQueueItemId && isSameVersion ? None : AnotherItem;
}

}  // namespace

RemotePlayQueueManager::RemotePlayQueueManager(PlayerSubscriptionManager& players, EventManager& events)
    : players_(players) {
    Platform::Listen(&players, &PlayerSubscriptionManager::timelineReceived, this,
                     &RemotePlayQueueManager::OnTimelineReceived);
    Platform::Listen(&events, &EventManager::selectedPlayerChanged, this, &RemotePlayQueueManager::BeginAnew);
    // The next user may not be allowed to see what the player plays, so the queue is loaded again in that user's name.
    connect(Preferences::Current(), &Preferences::storeChanged, this, &RemotePlayQueueManager::BeginAnew);
}

// What the player reports.

void RemotePlayQueueManager::BeginAnew() {
    following_.End();
    follower_.reset();
    reported_.clear();
    attempts_.clear();
    last_.clear();
    for (const MediaType type : HandledMediaTypes) ResetCurrentPlayQueue(type);
}

void RemotePlayQueueManager::OnTimelineReceived(const TimelineDataContainer& timelines) {
    for (const MediaType type : HandledMediaTypes)
        if (const auto& timeline = timelines.GetTimeline(type)) reported_[type] = *timeline;
    if (follower_ && !follower_->IsDone()) return;
    follower_ = FollowAsync(following_.Begin());
    LogExceptionIfFaulted(*follower_);
}

/// Processes one timeline after the other, each as it was reported last.
Async::Task<> RemotePlayQueueManager::FollowAsync(std::stop_token token) {
    while (!reported_.empty()) {
        const Timeline timeline = reported_.extract(reported_.begin()).mapped();
        co_await RefreshFromTimelineAsync(timeline, token);
    }
}

Async::Task<> RemotePlayQueueManager::RefreshFromTimelineAsync(Timeline timeline, std::stop_token token) {
    const MediaType type = *timeline.type;
    const Queue queue = GetPlayQueue(type);
    if (timeline.key.isEmpty()) {
        attempts_.erase(type);
        if (queue) ResetCurrentPlayQueue(type);
        co_return;
    }
    const auto difference = Compare(queue.get(), timeline);
    if (difference == Difference::None) co_return;
    if (difference == Difference::AnotherItem && queue->IsLocal()) {
        const Item item = FindItem(*queue->GetContainer(), timeline);
        if (!item) co_return;
        queue->SetSelectedItemId(item->PlayQueueItemId());
        co_return SetCurrentPlayQueue(queue);
    }

    const auto now = Async::Clock::Current().Uptime();
    const auto last = attempts_.find(type);
    if (last != attempts_.end() && SaysTheSame(last->second.timeline, timeline)) {
        // Nobody can load more than the item of a lost queue.
        const Item known = queue && queue->IsLocal() ? queue->SelectedItem() : nullptr;
        const bool hasItemAlone = known && known->Get("key") == timeline.key;
        if (hasItemAlone || now < last->second.time + timeBetweenEqualAttempts) co_return;
    }
    attempts_.insert_or_assign(type, Attempt{timeline, now});

    const bool isCentering = difference == Difference::AnotherItem;
    try {
        if (!isCentering || !co_await TryCenterAsync(queue, timeline, token))
            co_await CreatePlayQueueFromTimelineAsync(timeline, UnknownServer::IsAnError, token);
    } catch (const std::exception&) {
        Async::ThrowIfCanceled(token);
        remoteLog.Failed("{0} from timeline", isCentering ? "centering PQ" : "creating remote PQ");
        emit mirroringFailed(type, std::current_exception());
    }
}

Async::Task<bool> RemotePlayQueueManager::TryCenterAsync(Queue queue, Timeline timeline, std::stop_token token) {
    const PlayQueueClient client(TavuClient::FromItem(*queue->GetContainer()));
    const auto part = co_await UnlessLostAsync(
        client.GetPlayQueueAsync(*queue->Id(), timeline.playQueueItemId, Related::Include, token), timeline);
    if (!part) co_return false;
    const Queue centered = Replace(*queue, part,
                                   {.hasBeenEdited = queue->HasBeenEdited(),
                                    .sourcePlaylist = queue->GetOrigin().sourcePlaylist,
                                    .request = queue->GetOrigin().request});
    // The player reports another selection than the server.
    if (centered && centered->SelectedItemId() != timeline.playQueueItemId) {
        centered->SetSelectedItemId(timeline.playQueueItemId);
        SetCurrentPlayQueue(centered);
    }
    co_return true;
}

Async::Task<PlayQueueManager::Queue> RemotePlayQueueManager::TryGetOrCreatePlayQueueFromTimelineAsync(
    Timeline timeline) {
    const Queue queue = GetPlayQueue(timeline.type);
    if (queue && !timeline.IsAccessible() && RepresentsSyntheticPlayQueue(timeline, queue.get())) co_return queue;
    co_return co_await CreatePlayQueueFromTimelineAsync(timeline, UnknownServer::MeansNone, Token());
}

Async::Task<PlayQueueManager::Queue> RemotePlayQueueManager::CreatePlayQueueFromTimelineAsync(
    Timeline timeline, UnknownServer unknownServer, std::stop_token token) {
    const auto client = TavuClient::FromTimeline(timeline);
    if (!client && unknownServer == UnknownServer::MeansNone) co_return nullptr;
    if (!client) throw TavuException(tr("The player is playing media from an unknown server"));
    const QString containerKey = ContainerKeyOf(timeline);
    if (timeline.key.isEmpty() || !MayLeadTo(playerOrController, containerKey))
        throw TavuException(tr("The player is playing unknown content"));
    if (!timeline.type) throw TavuException(tr("The player is playing an unknown content type"));

    const bool isAccessible = timeline.IsAccessible();
    Container container = co_await (
        isAccessible ? UnlessLostAsync(client->GetContainerAsync(CenteredContainerKey(timeline), token), timeline)
                     : PollContainerAsync(client, timeline, token));
    if (!container && MayLeadTo(playerOrController, timeline.key)) {  // the server still knows the item
        timeline.playQueueId.reset();
        container = co_await client->GetContainerAsync(timeline.key, token);
    }
    if (!container) throw TavuException(tr("The player is playing unknown content"));
    const Item selected = isAccessible ? FindItem(*container, timeline) : container->Children().front();
    if (!selected) throw TavuException(tr("The player is playing unknown content: %1").arg(timeline.key));

    const bool isLocal = isAccessible && !timeline.playQueueId;
    if (isLocal)
        container = CreateLocalPlayQueue(*container, selected, {.isShuffled = timeline.shuffle.value_or(false)},
                                         Async::Clock::Current());
    else SetQueueAttributes(*container, timeline);
    const Queue last = GetLatestQueue(*timeline.type);
    const bool isSame = Compare(last.get(), timeline) != Difference::AnotherQueue;
    const auto queue = std::make_shared<PlayQueue>(
        container, *timeline.type,
        PlayQueue::Origin{.isLocal = isLocal, .hasBeenEdited = isSame && last->HasBeenEdited()});
    if (const auto id = selected->PlayQueueItemId(); id && !isLocal) queue->SetSelectedItemId(id);
    SetCurrentPlayQueue(queue);
    co_return queue;
}

/// Only the player can reach what it plays, so it is asked for a description.
Async::Task<PlayQueueManager::Container> RemotePlayQueueManager::PollContainerAsync(TavuClient::Pointer client,
                                                                                    Timeline timeline,
                                                                                    std::stop_token) {
    const auto container = std::make_shared<TavuContainer>(client, TavuItemType::MediaContainer,
                                                           StripQueryString(ContainerKeyOf(timeline)));
    container->isSynthetic = true;
    const auto player = players_.Player();
    for (int polls = 0; polls < 2; ++polls) {  // the player may be changing to the next item
        const auto answer = co_await TrySendPollCommandAsync(player, container, {{"includeMetadata", "1"}});
        if (!answer) throw TavuException(tr("Cannot connect to %1 player").arg(player ? player->name : QString()));
        const auto& now = answer->GetTimeline(*timeline.type);
        if (now) timeline.key = now->key;
        if (!now || !now->item) continue;
        SetQueueAttributes(*container, *now);
        container->Children().push_back(now->item);
        co_return container;
    }
    throw TavuException(tr("The player is playing unknown content: %1").arg(timeline.key));
}

// The current queues.

void RemotePlayQueueManager::SetCurrentPlayQueue(Queue queue) {
    const MediaType type = queue->Type();
    last_[type] = queue;
    StorePlayQueue(type, std::move(queue));
}

PlayQueueManager::Queue RemotePlayQueueManager::SetSelectedItem(MediaType type, int playQueueItemId) {
    const Queue queue = GetPlayQueue(type);
    if (queue) queue->SetSelectedItemId(playQueueItemId);
    return queue;
}

Async::Task<PlayQueueManager::Queue> RemotePlayQueueManager::LoadPlayQueueAsync(MediaType type, Related) {
    co_return GetPlayQueue(type);
}

PlayQueueManager::Queue RemotePlayQueueManager::GetLatestQueue(MediaType type) const {
    const auto last = last_.find(type);
    return last == last_.end() ? nullptr : last->second;
}

void RemotePlayQueueManager::OnEdited(const Queue& queue) {
    Invariant::Assert(!queue->IsSynthetic(), "nobody edits what only the player knows");
    if (queue->IsOnServer())
        LogExceptionIfFaulted(Tavu::TryRefreshPlayQueueAsync(players_.Player(), queue->Type(), *queue->Id()));
}

}  // namespace Tavu
