#include "PlayQueueUpNextPopup.h"

#include "MusicPlayer.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/Players/PlayerSelection.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<PlayQueue::Item> GetActiveItemAsync(MediaType type) {
    auto* manager = PlayQueueManager::Get();
    auto queue = manager->GetPlayQueue(type);
    if (!queue) queue = co_await manager->TryRefreshPlayQueueAsync(type, PlayQueueManager::Related::Exclude);
    co_return queue ? queue->SelectedItem() : nullptr;
}

/// This device's music player while the user's commands are for another one.
MusicPlayer* FindPlayerHere() {
    auto* here = IMusicPlayer::Current();
    return here == IMusicPlayer::Get() ? nullptr : static_cast<MusicPlayer*>(here);
}

/// Opens the page that controls the other player. False when the user controls none.
bool TryOpenOtherPlayer(PageBase& page, MediaType type) {
    const auto* players = PlayerSubscriptionManager::Current();
    if (!players->Player()) return false;
    LogExceptionIfFaulted(OpenRemotePlayerPageAsync(page, type, players->LastTimeline()));
    return true;
}

}  // namespace

bool PlayQueueUpNextPopup::IsVideoPlaying() { return IsPlaying(StateOnPlayer(MediaType::Video)); }

void PlayQueueUpNextPopup::OnPopupOpening() {
    LogExceptionIfFaulted(LoadAsync());
    Platform::Listen(PlayerSubscriptionManager::Current(), &PlayerSubscriptionManager::timelineReceived, this,
                     &PlayQueueUpNextPopup::OnPropertiesChanged);
    if (const auto player = MusicPlayer::Get())
        connect(player->DataSource().get(), &MusicPlayerPageDataSource::nowPlayingChanged, this,
                [this] { LogExceptionIfFaulted(LoadAsync()); });
    if (const auto* here = FindPlayerHere()) {
        const auto* data = here->DataSource().get();
        connect(data, &MusicPlayerPageDataSource::nowPlayingChanged, this, &PlayQueueUpNextPopup::UpdateMusicHere);
        connect(data, &MusicPlayerPageDataSource::stateChanged, this, &PlayQueueUpNextPopup::UpdateMusicHere);
    }
    UpdateMusicHere();
}

bool PlayQueueUpNextPopup::IsMusicHerePlaying() {
    const auto* here = FindPlayerHere();
    return here && here->IsPlaying();
}

void PlayQueueUpNextPopup::UpdateMusicHere() {
    const auto* here = FindPlayerHere();
    const auto song = here && here->IsOpen() ? here->DataSource()->NowPlayingItem() : nullptr;
    if (song != (musicHere_ ? musicHere_->Item() : nullptr))
        musicHere_ = song ? Async::Make<MusicPlayerItemDataSource>(song) : nullptr;
    emit musicHereChanged();
}

Async::Task<> PlayQueueUpNextPopup::LoadAsync() {
    const ProgressBarScope busy(progressBar_);
    const auto video = GetActiveItemAsync(MediaType::Video), music = GetActiveItemAsync(MediaType::Music);
    if (const auto item = co_await video) video_ = Async::Make<PlayQueueItemDataSource>(item);
    if (const auto item = co_await music) music_ = Async::Make<MusicPlayerItemDataSource>(item);
    emit itemsChanged();
}

void PlayQueueUpNextPopup::OpenVideo() {
    page_.ReportClick("video");
    Close();
    if (TryOpenOtherPlayer(page_, MediaType::Video)) return;
    const auto queue = Async::Make<PlayQueuePopup>(page_);
    queue->buttonOriginPoint = buttonOriginPoint;
    LogExceptionIfFaulted(queue->ShowAsync(page_.PageScope().Token()));
}

void PlayQueueUpNextPopup::OpenMusic() {
    page_.ReportClick("music");
    Close();
    if (TryOpenOtherPlayer(page_, MediaType::Music)) return;
    LogExceptionIfFaulted(OpenInPlaceOfPlayerAsync(page_, NavigationPage::MusicPlayerPage, {}));
}

void PlayQueueUpNextPopup::PauseOrResumeMusicHere() {
    if (auto* here = FindPlayerHere()) here->Obey(PlayerOrder::TogglePlayPause());
}

}  // namespace Tavu
