#include "PlayQueueUpNextPopup.h"

#include <App/Pages/PlayMedia.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<PlayQueue::Item> GetActiveItemAsync(MediaType type) {
    auto* manager = PlayQueueManager::Get();
    auto queue = manager->GetPlayQueue(type);
    if (!queue) queue = co_await manager->TryRefreshPlayQueueAsync(type, PlayQueueManager::Related::Exclude);
    co_return queue ? queue->SelectedItem() : nullptr;
}

}  // namespace

void PlayQueueUpNextPopup::OnPopupOpening() { LogExceptionIfFaulted(LoadAsync()); }

Async::Task<> PlayQueueUpNextPopup::LoadAsync() {
    const ProgressBarScope busy(progressBar_);
    const auto video = GetActiveItemAsync(MediaType::Video), music = GetActiveItemAsync(MediaType::Music);
    if (const auto item = co_await video) video_ = Async::Make<PlayQueueItemDataSource>(item);
    if (const auto item = co_await music) music_ = Async::Make<MusicPlayerItemDataSource>(item);
    emit itemsChanged();
}

// TODO(players): while another player is controlled, either queue can go on there.

void PlayQueueUpNextPopup::OpenVideo() {
    page_.ReportClick("video");
    const auto queue = Async::Make<PlayQueuePopup>(page_);
    queue->buttonOriginPoint = buttonOriginPoint;
    Close();
    LogExceptionIfFaulted(queue->ShowAsync(page_.PageScope().Token()));
}

void PlayQueueUpNextPopup::OpenMusic() {
    page_.ReportClick("music");
    Close();
    LogExceptionIfFaulted(OpenInPlaceOfPlayerAsync(page_, NavigationPage::MusicPlayerPage, {}));
}

}  // namespace Tavu
