#include "SelectedPlayerPopup.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

QString SelectedPlayerPopup::Title() const {
    const RemotePlayer player = PlayerSubscriptionManager::Current()->Player();
    if (!player) return {};
    return (nowPlaying_->IsEmpty() ? tr("Connected To: %1") : tr("Playing On: %1")).arg(player->name);
}

bool SelectedPlayerPopup::IsActive() const {
    const auto timelines = PlayerSubscriptionManager::Current()->LastTimeline();
    return timelines && std::ranges::any_of(PlayQueueManager::HandledMediaTypes, [&](MediaType type) {
               const auto& timeline = timelines->GetTimeline(type);
               const auto state =
                   timeline ? timeline->playState.value_or(TimelineState::Stopped) : TimelineState::Stopped;
               return IsPlaying(state) || state == TimelineState::Paused;
           });
}

void SelectedPlayerPopup::OnPopupOpening() {
    connect(PlayerSubscriptionManager::Current(), &PlayerSubscriptionManager::timelineReceived, this,
            &SelectedPlayerPopup::OnPropertiesChanged);
    connect(RemotePlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, this,
            &SelectedPlayerPopup::Refresh);
    connect(EventManager::Current(), &EventManager::selectedPlayerChanged, this, &SelectedPlayerPopup::Close);
    Refresh();
}

void SelectedPlayerPopup::Refresh() {
    std::vector<PlayQueue::Item> playing;
    for (const auto type : PlayQueueManager::HandledMediaTypes)
        if (const auto queue = RemotePlayQueueManager::Current()->GetPlayQueue(type); queue && queue->SelectedItem())
            playing.push_back(queue->SelectedItem());
    SmartRefresh(
        *nowPlaying_, playing,
        Merge{.key = [](const PlayQueue::Item& item) { return item->MediaType(); },
              .rowKey = [](const MediaTypeDataSource& line) { return line.MediaType(); },
              .make =
                  [](const PlayQueue::Item& item) { return Async::Make<MediaTypeDataSource>(item->MediaType(), item); },
              .update = [](MediaTypeDataSource& line, const PlayQueue::Item& item) { line.SetItem(item); }});
    OnPropertiesChanged();
}

void SelectedPlayerPopup::JumpTo(MediaTypeDataSource* line) {
    jumpTo_ = line->MediaType();
    Close();
}

void SelectedPlayerPopup::Disconnect() { LogExceptionIfFaulted(DisconnectAsync()); }

Async::Task<> SelectedPlayerPopup::DisconnectAsync() {
    const ProgressBarScope busy(progressBar_);
    co_await PlayerSubscriptionManager::Current()->UnsubscribeAsync();
}

}  // namespace Tavu
