#include "SelectedPlayerPopup.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

QString SelectedPlayerPopup::Title() const {
    const RemotePlayer player = PlayerSubscriptionManager::Current()->Player();
    if (!player) return {};
    return (nowPlaying_->IsEmpty() ? tr("Connected To: %1") : tr("Playing On: %1")).arg(player->name);
}

bool SelectedPlayerPopup::IsActive() const {
    return std::ranges::any_of(PlayQueueManager::HandledMediaTypes, IsOpenOnPlayer);
}

void SelectedPlayerPopup::OnPopupOpening() {
    Platform::Listen(PlayerSubscriptionManager::Current(), &PlayerSubscriptionManager::timelineReceived, this,
                     &SelectedPlayerPopup::Refresh);
    connect(RemotePlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, this,
            &SelectedPlayerPopup::Refresh);
    Platform::Listen(EventManager::Current(), &EventManager::selectedPlayerChanged, this, &SelectedPlayerPopup::Close);
    Refresh();
}

void SelectedPlayerPopup::Refresh() {
    std::vector<std::shared_ptr<PlayQueue>> playing;
    for (const auto type : PlayQueueManager::HandledMediaTypes)
        if (const auto queue = RemotePlayQueueManager::Current()->GetPlayQueue(type);
            queue && queue->SelectedItem() && IsOpenOnPlayer(type))
            playing.push_back(queue);
    // The type is that of the queue, which leads to the page that controls it: photos may have clips among them.
    SmartRefresh(
        *nowPlaying_, playing,
        Merge{.key = [](const auto& queue) { return queue->Type(); },
              .rowKey = [](const MediaTypeDataSource& line) { return line.MediaType(); },
              .make =
                  [](const auto& queue) {
                      return Async::Make<MediaTypeDataSource>(queue->Type(), queue->SelectedItem());
                  },
              .update = [](MediaTypeDataSource& line, const auto& queue) { line.SetItem(queue->SelectedItem()); }});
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
