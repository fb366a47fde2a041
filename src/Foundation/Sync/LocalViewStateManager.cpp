#include "LocalViewStateManager.h"

#include "SyncListManager.h"
#include "SyncOperationManager.h"
#include "SyncPaths.h"
#include "SyncedItems.h"

#include <Foundation/Library/ItemKeys.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/RemoteControl/TimelineClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <fmt/chrono.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log viewStateLog{"LocalViewStateManager"};
constexpr auto checkInterval = 10min;
constexpr auto longestWait = std::chrono::days(365);  ///< for a server that may be gone for good
constexpr auto shortestView = 1min;
constexpr auto clockTolerance = 1min;  ///< of the times that this device and a server note

/// Since 1970.
qint64 ToSeconds(Async::Clock::Time time) {
    return std::chrono::floor<std::chrono::seconds>(time.time_since_epoch()).count();
}

TimelineData ToTimeline(const LocalViewState& state) {
    TimelineData timeline;
    timeline.isOffline = true;
    timeline.updatedAt = state.updatedAt;
    timeline.playState = TimelineState::Stopped;
    timeline.key = state.key;
    timeline.identifier = state.identifier;
    timeline.guid = state.guid;
    timeline.ratingKey = state.ratingKey;
    timeline.url = state.url;
    timeline.containerKey = state.containerKey;
    timeline.position = state.viewOffset;
    timeline.duration = state.duration;
    return timeline;
}

Async::Task<> SendAsync(TavuClient::Pointer client, TimelineData timeline) {
    co_await TimelineClient(client).SendTimelineAsync(timeline);
}

using Streams = std::array<std::pair<TavuStreamType, std::optional<int>>, 2>;

Streams GetStreams(const LocalViewState& state) {
    return {{{TavuStreamType::Audio, state.audioStreamId}, {TavuStreamType::Subtitle, state.subtitleStreamId}}};
}

/// Selects the streams in the original item on its server.
Async::Task<> SelectStreamsAsync(TavuClient::Pointer client, LocalViewState state, std::stop_token token) {
    const auto container = co_await client->GetContainerAsync(state.key, token);
    if (container->Children().empty()) co_return;
    auto item = container->Children().front();
    for (const auto& [type, id] : GetStreams(state))
        if (const auto media = id ? FindMediaWithStream(*item, type, *id) : nullptr)
            item = co_await SelectStreamAsync(item, media, type, *id, token);
}

/// How much later it is by the clock of a server, which every answer of it tells.
Async::Task<std::chrono::seconds> GetClockDifferenceAsync(TavuClient::Pointer client, Async::Clock::Time now,
                                                          std::stop_token token) {
    const auto answer = co_await client->GetAsync("/identity", token);
    QDateTime theirs = QLocale::c().toDateTime(answer->Headers().Get("Date"), "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    theirs.setTimeSpec(Qt::UTC);
    co_return theirs.isValid() ? std::chrono::seconds(theirs.toSecsSinceEpoch() - ToSeconds(now)) : 0s;
}

/// The state that the server has, if the user has watched the item elsewhere since. From then on it holds here, too.
Async::Task<std::optional<LocalViewState>> FindNewerAsync(TavuClient::Pointer client, LocalViewState state,
                                                          Async::Clock::Time now, std::stop_token token) {
    try {
        const auto difference = co_await GetClockDifferenceAsync(client, now, token);
        const auto changed = std::chrono::seconds(state.updatedAt) + difference;
        const auto container = co_await client->GetContainerAsync(state.key, token);
        for (const auto& item : container->Children()) {
            if (std::chrono::seconds(item->Get<qint64>("lastViewedAt")) <= changed + clockTolerance) continue;
            state.viewOffset = item->ViewOffset();
            state.viewCountDelta = item->ViewCount() > 0 ? 1 : -1;
            co_return state;
        }
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);  // otherwise the server's answer to the change itself decides
    }
    co_return std::nullopt;
}

void Apply(const LocalViewState& state, TavuItem& item) {
    if (IsLocallySyncedItem(item))
        for (const auto& [type, id] : GetStreams(state))
            if (const auto media = id ? FindMediaWithStream(item, type, *id) : nullptr)
                MarkSelectedStream(item, *media, type, *id);
    if (!state.viewOffset && !state.viewCountDelta) return;  // it was not watched
    viewStateLog.Debug("Overriding view offset and view count of {0} from {1} local view state", item.GetTitle(),
                       state.isDirty ? "dirty" : "clean");
    item.SetViewOffset(state.viewOffset.value_or(0ms));  // without an offset it plays from the beginning
    if (const int delta = state.viewCountDelta.value_or(0)) item.SetViewCount(delta < 0 ? 0 : item.ViewCount() + delta);
}

/// The view states that the signed-in user has left at copies from this server.
Async::Task<QList<LocalViewState>> GetStatesAsync(QString serverId) {
    QList<LocalViewState> states;
    try {
        states = co_await LocalDatabase::Current()->GetLocalViewStatesAsync();
    } catch (const Platform::SqliteException& failure) {
        viewStateLog.Error("Reading local view state: {0}", failure.what());
    }
    const qint64 user = TavuServerManager::Published()->MyTavuAccount().id;
    states.removeIf([&](const auto& state) { return state.serverId != serverId || state.userId != user; });
    co_return states;
}

/// The videos of a list, or of all rows of a page.
TavuContainer::Items GetVideos(const TavuContainer& container) {
    TavuContainer::Items videos;
    for (const auto& item : container.Children()) {
        if (item->IsVideoItem()) videos.push_back(item);
        if (item->Type() != TavuItemType::Hub) continue;
        for (const auto& entry : item->HubItems())
            if (entry.item && entry.item->IsVideoItem()) videos.push_back(entry.item);
    }
    return videos;
}

Async::Task<> ApplyAsync(std::shared_ptr<TavuContainer> container, QString serverId,
                         std::function<bool(const LocalViewState&)> isWanted) {
    const auto videos = GetVideos(*container);
    if (videos.empty()) co_return;
    QHash<QString, LocalViewState> states;
    for (const auto& state : co_await GetStatesAsync(serverId))
        if (isWanted(state)) states.insert(state.ratingKey, state);
    for (const auto& item : videos)
        if (const auto state = states.constFind(item->Get("ratingKey")); state != states.cend()) Apply(*state, *item);
}

struct EpisodeCount {
    int all = 0;
    int seen = 0;
};

/// Counts the synced episodes of a show or a season.
Async::Task<EpisodeCount> CountEpisodesAsync(QString serverPath, QString serverId) {
    const auto list = co_await ReadSyncedContainerAsync(serverPath);
    co_await ApplyAsync(list, serverId, [](const auto&) { return true; });
    EpisodeCount count;
    for (const auto& item : list->Children()) {
        if (item->IsAllLeavesItem()) continue;
        EpisodeCount part{.all = 1, .seen = int(item->ViewCount() > 0)};
        if (item->IsDirectory()) part = co_await CountEpisodesAsync(item->Address(), serverId);
        count.all += part.all;
        count.seen += part.seen;
    }
    co_return count;
}

/// The server's own numbers of shows and seasons include what was not synced, and date from the last sync run.
Async::Task<> UpdateEpisodeCountsAsync(std::shared_ptr<TavuContainer> copies, QString serverId) {
    for (const auto& whole : copies->Children()) {
        const auto type = whole->Type();
        if (type != TavuItemType::ShowDirectory && type != TavuItemType::SeasonDirectory) continue;
        if (whole->IsAllLeavesItem()) continue;
        try {
            const auto count = co_await CountEpisodesAsync(whole->Address(), serverId);
            whole->Set("leafCount", count.all);
            whole->Set("viewedLeafCount", count.seen);
        } catch (const TavuException&) {
            continue;  // no run has downloaded the list yet, or the copy was deleted meanwhile
        }
    }
}

}  // namespace

bool IsRefusal(const TavuException& failure) {
    const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
    if (!answer) return false;
    const int status = answer->statusCode;
    return status / 100 == 4 && status != 401 && status != 408 && status != 429;
}

void LocalViewStateManager::Follow(SyncOperationManager& runs) {
    Platform::Listen(
        &lists_, &SyncListManager::syncListUpdated, this, [this] { LogExceptionIfFaulted(DeleteStaleRowsAsync()); },
        Qt::SingleShotConnection);
    Platform::Listen(&runs, &SyncOperationManager::operationStarted, this, [this](const auto& run) {
        LogExceptionIfFaulted(RememberCleanRowsAsync());
        Platform::Listen(run.get(), &SyncOperation::stateChanged, this, [this](auto, SyncOperationState state) {
            // The run has updated the copies from their servers, which knew the clean rows before it began.
            if (state == SyncOperationState::Complete && !Preferences::Current()->SyncLastSyncOperationMetadataFailed())
                LogExceptionIfFaulted(database_.DeleteCleanLocalViewStatesAsync(cleanRows_));
        });
    });
    Platform::Listen(&servers_, &TavuServerManager::userLeaving, this, [this] {
        upload_.End();
        lastCheckedTime_.clear();  // it says nothing of the next user's changes
        retries_.clear();
    });
    Platform::Listen(&servers_, &TavuServerManager::activeConnectionStateChanged, this,
                     [this](const auto& device, auto, auto, ConnectionState state) {
                         const auto* server = dynamic_cast<const TavuServer*>(device.get());
                         if (server && state == ConnectionState::Available) OnServerAvailable(*server);
                     });
    Platform::Listen(&servers_, &TavuServerManager::connectionDiscovered, this, [this](const auto& connection) {
        const auto device = connection->Device();
        const auto* server = dynamic_cast<const TavuServer*>(device.get());
        if (server && connection->type == TavuConnectionType::Local) OnServerAvailable(*server);
    });
}

// Changes on this device.

Async::Task<bool> LocalViewStateManager::SetItemWatchedAsync(Item item, bool isWatched, ServerKnows serverKnows,
                                                             std::optional<qint64> userId) {
    viewStateLog.Debug("Setting item {1} in local view state: {0}", isWatched ? "watched" : "unwatched",
                       item->Address());
    const bool isKept = co_await TryChangeAsync(item, userId, [=](LocalViewState& state) {
        const bool hasUnknownMark = state.isDirty && state.viewCountDelta;
        state.isDirty = serverKnows == ServerKnows::No || hasUnknownMark;
        state.viewOffset.reset();
        state.viewCountDelta = isWatched ? std::max(state.viewCountDelta.value_or(0), 0) + 1 : -1;
    });
    if (isKept) UploadWhenAvailable(*item);  // what the server knows may follow something that it does not
    co_return isKept;
}

Async::Task<bool> LocalViewStateManager::SetStreamAsync(Item copy, TavuStreamType type, int id) {
    const bool isKept = co_await TryChangeAsync(copy, {}, [=](LocalViewState& state) {
        (type == TavuStreamType::Audio ? state.audioStreamId : state.subtitleStreamId) = id;
        state.areStreamsDirty = true;
    });
    if (isKept) UploadWhenAvailable(*copy);
    co_return isKept;
}

Async::Task<bool> LocalViewStateManager::SendTimelineAsync(Item item, TimelineData timeline, ServerKnows serverKnows,
                                                           std::optional<qint64> userId) {
    if (timeline.ratingKey != item->Get("ratingKey")) co_return false;
    if (!timeline.position) co_return true;  // playback failed: keep the earlier position
    const bool isKept = co_await TryChangeAsync(item, userId, [=](LocalViewState& state) {
        // The user has only looked into it again.
        if (state.IsFinishedWithoutServer() && timeline.position < shortestView) return;
        if (serverKnows == ServerKnows::No) {
            if (!state.isDirty) state.viewCountDelta.reset();  // or the server would count that view twice
            state.isDirty = true;
        } else if (!state.viewCountDelta) {
            state.isDirty = false;  // an earlier position, which the server did not get, is out of date
        }
        state.duration = timeline.duration;
        state.viewOffset = timeline.position;
    });
    const bool isOver = timeline.playState == TimelineState::Stopped;
    if (isKept && isOver && serverKnows == ServerKnows::No) UploadWhenAvailable(*item);
    co_return isKept;
}

/// The state of an item that the user has neither watched nor changed yet. None for an item that is no copy,
/// and whose server keeps no such state.
std::optional<LocalViewState> LocalViewStateManager::FromItem(const TavuItem& item,
                                                              std::optional<qint64> userId) const {
    const bool isCopy = IsLocallySyncedItem(item);
    const auto key = isCopy ? GetPrimaryKey(item) : SyncedItemKey{.ratingKey = item.Get("ratingKey")};
    if (!key) viewStateLog.Error("Unable to get local view state primary key for item {0}", item.Address());
    const auto [serverId, address] = OriginalKeyOf(item);
    const auto server = servers_.FindServer(serverId);
    if (!key || key->ratingKey.isEmpty() || (!isCopy && (!server || server->IsSecondary()))) return std::nullopt;
    const QString container = StripQueryString(item.containerAddress);
    return LocalViewState{.syncItemId = key->syncItemId,
                          .ratingKey = key->ratingKey,
                          .serverId = serverId,
                          .userId = userId.value_or(servers_.MyTavuAccount().id),
                          .duration = item.Duration(),
                          .guid = item.Get("guid"),
                          .url = item.Get("url"),
                          .key = address,
                          .containerKey = isCopy ? ServerPathToOriginalServerPath(container) : container,
                          .identifier = item.containerProperties.Get("identifier")};
}

Async::Task<bool> LocalViewStateManager::TryChangeAsync(Item item, std::optional<qint64> userId,
                                                        std::function<void(LocalViewState&)> change) {
    const auto fresh = FromItem(*item, userId);
    if (!fresh) co_return false;
    const qint64 now = ToSeconds(clock_.Now());
    try {
        co_await database_.ChangeLocalViewStateAsync(*fresh, [=](LocalViewState& state) {
            if (fresh->syncItemId) state.syncItemId = fresh->syncItemId;  // it was synced after its server was away
            change(state);
            state.updatedAt = now;
            return true;
        });
    } catch (const Platform::SqliteException&) {
        viewStateLog.Failed("while updating local view state from item {0}", item->Address());
        co_return false;
    }
    co_return true;
}

// Changes on other devices that play our copies.

Async::Task<bool> LocalViewStateManager::SendSecondaryTimelineAsync(TimelineData timeline) {
    if (!IsServerPath(timeline.key)) co_return true;
    const auto original = ExtractOriginalPath(timeline.key);
    const auto container = ExtractOriginalPath(timeline.containerKey);
    if (!original || (!container && !timeline.containerKey.isEmpty())) co_return false;
    Item copy;
    try {
        const auto copies = co_await GetSyncedContainerAsync(timeline.key);
        if (copies->Children().empty()) co_return false;
        copy = copies->Children().front();
    } catch (const TavuException&) {
        viewStateLog.Failed("loading local container for {0}", timeline.key);
        co_return false;
    }
    timeline.key = original->path;
    timeline.containerKey = container ? container->path : QString();

    auto serverKnows = ServerKnows::No;
    const auto client = TavuClient::FromServer(original->serverId, Timeouts::SendTimeline);
    if (client && client->IsAvailable()) {
        viewStateLog.Debug("Relaying timeline to server {0} at {1}", client->DeviceName(), client->Address());
        try {
            co_await SendAsync(client, timeline);
            serverKnows = ServerKnows::Yes;
        } catch (const TavuException&) {
            viewStateLog.Failed(TavuEventLevel::Warning, "relaying timeline to server {0}", client->DeviceName());
        }
    }
    co_return !copy->IsVideoItem() || co_await SendTimelineAsync(copy, timeline, serverKnows);
}

// Uploads to the servers.

void LocalViewStateManager::UploadWhenAvailable(const TavuItem& item) {
    const auto server = servers_.FindServer(OriginalKeyOf(item).first);
    if (!server) return;
    lastCheckedTime_.remove(server->id);
    const auto connection = server->ActiveConnection();
    if (connection && connection->State() == ConnectionState::Available) OnServerAvailable(*server);
}

void LocalViewStateManager::OnServerAvailable(const TavuServer& server) {
    if (!server.IsSecondary()) LogExceptionIfFaulted(ProcessDirtyRowsAsync(server.id));
}

Async::Task<> LocalViewStateManager::ProcessDirtyRowsAsync(QString serverId) {
    const auto turn = co_await uploading_.Obtain(Token());
    const auto now = clock_.Uptime();
    if (const auto last = lastCheckedTime_.constFind(serverId);
        last != lastCheckedTime_.cend() && now - *last < checkInterval)
        co_return viewStateLog.Verbose(
            "Skipping dirty row processing for server {0} because last check was performed {1} ago", serverId,
            now - *last);
    lastCheckedTime_.insert(serverId, now);
    if (co_await UploadAsync(serverId, upload_.Begin())) {
        retries_.erase(serverId);
        co_return;
    }
    lastCheckedTime_.remove(serverId);  // so that the next chance is not skipped
    LogExceptionIfFaulted(TryLaterAsync(serverId));
}

/// A server that has a problem may stay available meanwhile, so no signal tells when it has none any more. It may also
/// fail at one item for good, so the pauses grow.
Async::Task<> LocalViewStateManager::TryLaterAsync(QString serverId) {
    auto& next = retries_.try_emplace(serverId, Token()).first->second;
    co_await clock_.DelayAsync(next.pause, next.wait.Begin());
    // Attempts for other reasons, such as a new connection, come in quick succession, and make no pause longer.
    if (const auto retry = retries_.find(serverId); retry != retries_.end())
        retry->second.pause = std::min<std::chrono::milliseconds>(retry->second.pause * 4, checkInterval);
    const auto server = servers_.FindServer(serverId);
    if (server && server->IsAvailable()) OnServerAvailable(*server);
}

Async::Task<bool> LocalViewStateManager::UploadAsync(QString serverId, std::stop_token token) {
    const auto client = co_await TavuClient::FromServerAsync(serverId, Timeouts::UploadLocalViewState, token);
    if (!client) {
        viewStateLog.Error("Not processing dirty view state for unknown server {0}", serverId);
        co_return false;
    }
    QList<LocalViewState> states = co_await database_.GetLocalViewStatesAsync();
    const qint64 user = servers_.MyTavuAccount().id;  // the server would ascribe the changes of others to this user
    states.removeIf(
        [&](const auto& state) { return !state.IsAwaited() || state.serverId != serverId || state.userId != user; });
    // In this order, since the server suggests what follows the last one.
    std::ranges::sort(states, {}, [](const auto& state) { return std::pair(state.updatedAt, state.id); });
    viewStateLog.Debug("Processing {0} dirty view state entry(ies) for server {1}", states.size(),
                       client->DeviceName());
    Answer worst = Answer::Decision;
    for (const auto& state : states) {
        if (state.areStreamsDirty) worst = std::max(worst, co_await UploadStreamsAsync(client, state, token));
        if (state.isDirty && worst != Answer::None)
            worst = std::max(worst, co_await UploadViewStateAsync(client, state, token));
        if (worst == Answer::None) break;
    }
    if (!states.isEmpty()) emit uploaded(serverId);
    co_return worst == Answer::Decision;
}

Async::Task<LocalViewStateManager::Answer> LocalViewStateManager::GetAnswerAsync(Async::Task<> request,
                                                                                 const char* work, QString ratingKey,
                                                                                 QString server) {
    try {
        co_await request;
    } catch (const TavuException& failure) {
        const auto exception = std::current_exception();
        if (IsOperationCanceledException(exception)) throw;
        viewStateLog.Failed(exception, "{0} item {1} on server {2}", work, ratingKey, server);
        if (!IsRefusal(failure)) {
            const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
            co_return answer && answer->statusCode == 500 ? Answer::Failure : Answer::None;
        }
    }
    co_return Answer::Decision;
}

Async::Task<LocalViewStateManager::Answer> LocalViewStateManager::UploadStreamsAsync(TavuClient::Pointer client,
                                                                                     LocalViewState sent,
                                                                                     std::stop_token token) {
    const Answer answer = co_await GetAnswerAsync(SelectStreamsAsync(client, sent, token), "selecting streams of",
                                                  sent.ratingKey, client->DeviceName());
    const auto settle = [=](LocalViewState& state) {
        const bool isSame =
            state.audioStreamId == sent.audioStreamId && state.subtitleStreamId == sent.subtitleStreamId;
        if (!state.id || !isSame) return false;  // deleted meanwhile, or chosen anew
        state.areStreamsDirty = false;
        return true;
    };
    if (answer == Answer::Decision) co_await database_.ChangeLocalViewStateAsync(sent, settle);
    co_return answer;
}

Async::Task<LocalViewStateManager::Answer> LocalViewStateManager::UploadViewStateAsync(TavuClient::Pointer client,
                                                                                       LocalViewState sent,
                                                                                       std::stop_token token) {
    Answer answer = Answer::Decision;
    const auto age = clock_.Now() - Async::Clock::Time(std::chrono::seconds(sent.updatedAt));
    const auto newer = age > clockTolerance ? co_await FindNewerAsync(client, sent, clock_.Now(), token) : std::nullopt;
    if (newer) viewStateLog.Debug("Item {0} was viewed since on server {1}", sent.ratingKey, client->DeviceName());
    if (sent.viewCountDelta && !newer) {
        const bool isWatched = *sent.viewCountDelta > 0;
        viewStateLog.Debug("Marking item {0} as {2} from local view state on server {1}", sent.ratingKey,
                           client->DeviceName(), isWatched ? "watched" : "unwatched");
        answer =
            co_await GetAnswerAsync(ItemOperationClient::MarkItemWatchedAsync(client, sent.ratingKey, isWatched, token),
                                    "marking", sent.ratingKey, client->DeviceName());
        if (answer != Answer::Decision) co_return answer;
    }
    if (sent.viewOffset && !newer) {
        viewStateLog.Debug("Sending local view state timeline with position {0} for item {1}", sent.viewOffset->count(),
                           sent.ratingKey);
        answer = co_await GetAnswerAsync(SendAsync(client, ToTimeline(sent)), "sending local view state timeline for",
                                         sent.ratingKey, client->DeviceName());
    }
    const auto settle = [=, known = newer.value_or(sent), now = ToSeconds(clock_.Now())](LocalViewState& state) {
        if (!state.id) return false;  // deleted meanwhile
        const bool isSameMark = state.viewCountDelta == sent.viewCountDelta;
        if (answer == Answer::Decision && isSameMark && state.viewOffset == sent.viewOffset) {
            state.isDirty = false;
            state.viewOffset = known.viewOffset;
            state.viewCountDelta = known.viewCountDelta;
        } else if (isSameMark && state.viewCountDelta) {
            state.viewCountDelta.reset();  // or the server would count it twice
            state.updatedAt = now;         // the server has noted a view just now, which is no newer one
        }
        return true;
    };
    co_await database_.ChangeLocalViewStateAsync(sent, settle);
    co_return answer;
}

// Rows that are not needed any more.

Async::Task<> LocalViewStateManager::DeleteStaleRowsAsync() {
    const auto states = co_await database_.GetLocalViewStatesAsync();
    if (!SyncListManager::IsOwnerSignedIn()) co_return;  // the list is another user's
    viewStateLog.Debug("Looking for stale rows in local view state");
    const auto isStale = [&](const LocalViewState& state) {
        // Servers hear of deleted copies, too.
        if (state.IsAwaited())
            return clock_.Now() - Async::Clock::Time(std::chrono::seconds(state.updatedAt)) > longestWait;
        return !lists_.GetSyncItem(state.syncItemId) || !lists_.IsSyncServer(state.serverId);
    };
    QList<qint64> stale;
    for (const auto& state : states)
        if (isStale(state)) stale.append(state.id);
    if (!stale.isEmpty()) viewStateLog.Debug("Deleting {0} stale row(s) from local view state", stale.size());
    co_await database_.DeleteLocalViewStatesAsync(stale);
}

Async::Task<> LocalViewStateManager::RememberCleanRowsAsync() {
    QList<qint64> rows;
    for (const auto& state : co_await database_.GetLocalViewStatesAsync())
        if (!state.IsAwaited()) rows.append(state.id);
    cleanRows_ = rows;
}

// View states in the containers that pages show.

Async::Task<> ApplyLocalViewStateAsync(std::shared_ptr<TavuContainer> copies) {
    const auto original = ExtractOriginalPath(copies->address);
    if (!original) co_return;
    co_await ApplyAsync(copies, original->serverId, [](const auto&) { return true; });
    co_await UpdateEpisodeCountsAsync(copies, original->serverId);
}

Async::Task<> ApplyDirtyViewStateAsync(std::shared_ptr<TavuContainer> originals) {
    const auto client = originals->Client();
    if (client) co_await ApplyAsync(originals, client->DeviceId(), &LocalViewState::isDirty);
}

Async::Task<QSet<QString>> FindFinishedWithoutServerAsync(QString serverId) {
    QSet<QString> finished;
    for (const auto& state : co_await GetStatesAsync(serverId))
        if (state.IsFinishedWithoutServer()) finished.insert(state.ratingKey);
    co_return finished;
}

}  // namespace Tavu
