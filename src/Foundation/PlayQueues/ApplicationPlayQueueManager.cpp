#include "ApplicationPlayQueueManager.h"

#include "PlayQueueEntries.h"

#include <Async/Together.h>
#include <Foundation/Library/ItemKeys.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log applicationLog{"ApplicationPlayQueueManager"};

bool IsKnown(const QString& connectionDeviceId) {
    try {
        TavuClient::Restore(connectionDeviceId, Timeouts::ClientDefault);
        return true;
    } catch (const TavuException&) {
        return false;
    }
}

/// The server may still be looked for, as after a switch to another user. Gives up after a while.
Async::Task<> WaitForServerAsync(TavuServerManager* manager, QString connectionDeviceId, std::stop_token token) {
    Async::Scope wait(token);
    wait.EndAfter(Timeouts::ClientDefault);
    while (!IsKnown(connectionDeviceId) && !wait.Token().stop_requested())
        co_await Async::Emitted(manager, &TavuServerManager::stateChanged, wait.Token()).Ended();
}

}  // namespace

ApplicationPlayQueueManager::ApplicationPlayQueueManager(Preferences& preferences, TavuServerManager& serverManager)
    : preferences_(preferences), serverManager_(serverManager) {
    connect(&preferences, &Preferences::storeChanged, this, &ApplicationPlayQueueManager::OnUserChanged);
    Platform::Listen(EventManager::Current(), &EventManager::itemDeleted, this, [this](const EventManager::Item& item) {
        for (const MediaType type : {MediaType::Video, MediaType::Photo})
            LogExceptionIfFaulted(ForgetAsync(type, item));
    });
}

/// The preferences are those of the new user already, so the last queues stored there are left alone.
void ApplicationPlayQueueManager::OnUserChanged() {
    userToken_ = user_.Begin();
    CancelCreation();
    for (const MediaType type : HandledMediaTypes) StorePlayQueue(type, nullptr);
}

Async::Task<> ApplicationPlayQueueManager::InitializeAsync() {
    return Async::All(std::vector{TryLoadPlayQueueAsync(MediaType::Video, Related::Include),
                                  TryLoadPlayQueueAsync(MediaType::Music, Related::Include),
                                  TryLoadPlayQueueAsync(MediaType::Photo, Related::Exclude)});
}

Async::Task<> ApplicationPlayQueueManager::TryLoadPlayQueueAsync(MediaType type, Related related) {
    try {
        co_await LoadPlayQueueAsync(type, related);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) co_return;
        applicationLog.Failed("initializing application {0} play queue", EnumName(type));
    }
}

Async::Task<PlayQueueManager::Queue> ApplicationPlayQueueManager::LoadPlayQueueAsync(MediaType type, Related related) {
    return LoadAsync(type, related, userToken_);
}

Async::Task<PlayQueueManager::Queue> ApplicationPlayQueueManager::LoadAsync(MediaType type, Related related,
                                                                            std::stop_token user) {
    if (const Queue current = GetPlayQueue(type)) co_return current;  // the same user has signed in again
    const auto last = preferences_.GetLastPlayQueue(type);
    const bool isLocal = last.serverUuid == preferences_.DeviceUuid();
    if (last.serverUuid.isEmpty()) {
        applicationLog.Debug("No {0} PlayQueue exists", EnumName(type));
        ResetCurrentPlayQueue(type);
        co_return nullptr;
    }
    const Queue queue = co_await (isLocal ? LoadFromFileAsync(type, user) : LoadFromServerAsync(type, related, user));
    if (queue) Restore(queue);
    else applicationLog.Debug("{0} PlayQueue is null", EnumName(type));
    co_return GetPlayQueue(type);
}

void ApplicationPlayQueueManager::Restore(const Queue& queue) {
    const MediaType type = queue->Type();
    if (GetPlayQueue(type)) return;  // another caller has restored it at the same time, and may have edited it
    const auto last = preferences_.GetLastPlayQueue(type);
    if (last.serverUuid != KeeperOf(*queue) || last.id != queue->Id())
        return applicationLog.Warning("Ignoring {0} PlayQueue {1}, since it is not the last one", EnumName(type),
                                      queue->Id().value_or(0));
    applicationLog.Debug("Found {0} {1} PlayQueue: {2}", queue->IsLocal() ? "local" : "server", EnumName(type),
                         *queue->Id());
    if (last.selectedItemId) queue->SetSelectedItemId(last.selectedItemId);
    Remember(queue);
}

void ApplicationPlayQueueManager::RestorePlayQueue(MediaType type, const Container& container) {
    Restore(std::make_shared<PlayQueue>(
        container, type,
        PlayQueue::Origin{.hasBeenEdited = preferences_.GetLastPlayQueue(type).hasBeenEdited.value_or(false)}));
}

Async::Task<PlayQueueManager::Queue> ApplicationPlayQueueManager::LoadFromFileAsync(MediaType type,
                                                                                    std::stop_token user) {
    const auto state = co_await Storage(type).ReadAsync();
    if (!state) co_return nullptr;
    const QString sender = state->container.source.connectionDeviceId;
    if (!sender.isEmpty()) co_await WaitForServerAsync(&serverManager_, sender, user);
    const auto container = co_await Async::RunInBackground([state] { return ToContainer(state->container); });
    if (!container || container->Children().empty()) co_return nullptr;  // the log says why
    co_return std::make_shared<PlayQueue>(
        container, type,
        PlayQueue::Origin{
            .isLocal = true, .hasBeenEdited = state->hasBeenEdited, .selectedAddresses = state->selectedAddresses});
}

Async::Task<PlayQueueManager::Queue> ApplicationPlayQueueManager::LoadFromServerAsync(MediaType type, Related related,
                                                                                      std::stop_token user) {
    const auto last = preferences_.GetLastPlayQueue(type);
    if (!last.id) co_return nullptr;
    co_await WaitForServerAsync(&serverManager_, last.serverUuid, user);
    const auto client = co_await TavuClient::FromServerAsync(last.serverUuid, Timeouts::ClientDefault, user);
    if (!client) co_return nullptr;
    const auto container =
        co_await PlayQueueClient(client).GetPlayQueueAsync(*last.id, last.selectedItemId, related, user);
    const auto queue = std::make_shared<PlayQueue>(
        container, type, PlayQueue::Origin{.hasBeenEdited = last.hasBeenEdited.value_or(false)});
    co_return IsOfAnotherType(*queue) || !IsSameQueue(last.knownEntries, container->Children()) ? nullptr : queue;
}

PlayQueueStorage& ApplicationPlayQueueManager::Storage(MediaType type) {
    const qint64 id = serverManager_.MyTavuAccount().id;
    const auto user = id == MyTavuAccount::InvalidUserId ? std::nullopt : std::optional(id);
    auto& storage = storages_[{type, user}];
    if (!storage) storage = Async::Make<PlayQueueStorage>(type, user);
    return *storage;
}

void ApplicationPlayQueueManager::SetCurrentPlayQueue(Queue queue) {
    Invariant::Assert(!queue->IsPlaylist(), "a playlist is played as a queue that was made of it");
    const MediaType type = queue->Type();
    const Queue current = GetPlayQueue(type);
    if (queue->IsPlaylist() || queue == current) return;
    // A new version of the queue has the selection that its server knows, but the music player may be further on.
    const auto last = preferences_.GetLastPlayQueue(type);
    if (current && current->IsSameAs(*queue) && last.selectedItemId) queue->SetSelectedItemId(last.selectedItemId);

    applicationLog.Debug("Setting {0} PlayQueue to {1} {2}", EnumName(type), queue->Id().value_or(0),
                         queue->IsLocal() ? "local" : "on server " + queue->ServerId());
    Remember(queue);
    if (queue->IsLocal()) LogExceptionIfFaulted(Storage(type).WriteAsync(queue));
}

/// The identifier of the server that has the queue, or of this device.
QString ApplicationPlayQueueManager::KeeperOf(const PlayQueue& queue) const {
    return queue.IsLocal() ? preferences_.DeviceUuid() : queue.ServerId();
}

void ApplicationPlayQueueManager::Remember(const Queue& queue) {
    const QString entries = queue->IsLocal() ? QString() : ToEntries(queue->GetContainer()->Children());
    // In the next run, other music may replace this music without a question: nobody remembers what he had changed. A
    // local queue stays marked, or the music player would play the songs that the user has removed.
    const bool isProtected = queue->HasBeenEdited() && (queue->IsLocal() || queue->Type() != MediaType::Music);
    preferences_.SetLastPlayQueue(queue->Type(),
                                  {KeeperOf(*queue), queue->Id(), queue->SelectedItemId(), isProtected, entries});
    StorePlayQueue(queue->Type(), queue);
}

void ApplicationPlayQueueManager::ResetCurrentPlayQueue(MediaType type) {
    applicationLog.Debug("Setting {0} PlayQueue to null", EnumName(type));
    preferences_.SetLastPlayQueue(type, {});
    StorePlayQueue(type, nullptr);
}

PlayQueueManager::Queue ApplicationPlayQueueManager::SetSelectedItem(MediaType type, int playQueueItemId) {
    const Queue queue = GetPlayQueue(type);
    if (!queue) return nullptr;
    queue->SetSelectedItemId(playQueueItemId);
    auto last = preferences_.GetLastPlayQueue(type);
    last.selectedItemId = playQueueItemId;
    preferences_.SetLastPlayQueue(type, last);
    return queue;
}

Async::Task<> ApplicationPlayQueueManager::ForgetAsync(MediaType type, EventManager::Item deleted) {
    const Queue queue = GetPlayQueue(type);
    if (!queue) co_return;
    const auto items = queue->GetContainer()->Children();
    const auto isGone = [&](const Item& item) { return IsGoneWith(*item, *deleted); };
    if (std::ranges::none_of(items, isGone)) co_return;
    if (queue->IsLocal()) {
        for (const Item& item : items)
            if (isGone(item)) co_await DeletePlayQueueItemAsync(GetPlayQueue(type), *item->PlayQueueItemId());
        co_return;
    }
    // The server has removed the item from its queue.
    Queue latest = co_await TryRefreshPlayQueueAsync(type, Related::Include);
    if (latest == queue && type != MediaType::Music) {  // but no new version has arrived; the music player asks again
        auto rest = items;
        const auto count = queue->ItemCount() - int(std::erase_if(rest, isGone));
        const auto container = std::make_shared<TavuContainer>(*queue->GetContainer(), std::move(rest));
        container->Set("playQueueTotalCount", count);
        latest = std::make_shared<PlayQueue>(container, type, queue->GetOrigin());
        SetCurrentPlayQueue(latest);
    }
    if (!latest || !latest->IsSameAs(*queue)) co_return;
    // When the selected item was deleted, the one after it is selected, and not the first.
    const auto selected = std::ranges::find(items, queue->SelectedItem());
    const auto next =
        std::find_if(selected, items.end(), [&](const Item& item) { return latest->GetIndexOfItem(*item) >= 0; });
    if (next != items.end()) SetSelectedItem(type, *(*next)->PlayQueueItemId());
}

void ApplicationPlayQueueManager::ResetApplicationPlayQueueIfNecessary(const PlayQueue& playedElsewhere) {
    const Queue queue = GetPlayQueue(playedElsewhere.Type());
    if (queue && queue->IsSameAs(playedElsewhere)) ResetCurrentPlayQueue(queue->Type());
}

}  // namespace Tavu
