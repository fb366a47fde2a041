#include "MusicPlayerPage.h"

#include "MusicPlayer.h"

#include <App/Pages/Commands/ShareMenu.h>
#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Views/Players/PlayersCommand.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/Paths.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

MusicPlayerPage::MusicPlayerPage() : player_(MusicPlayer::Get()), players_(PlayersCommand::Make(*this)) {
    AddFacet(Async::Make<BackgroundArtFacet>());
    Chrome().SetMenuState(PageChrome::MenuState::Folded);
}

std::vector<std::shared_ptr<PageFacet>> MusicPlayerPage::Facets() const {
    auto facets = SuspendResumePage::Facets();
    facets.push_back(player_);
    return facets;
}

bool MusicPlayerPage::IsRemoteControlPage() const { return player_->IsRemote(); }

std::shared_ptr<PageDataSource> MusicPlayerPage::ProvideDataSource() { return player_->DataSource(); }

/// The desktop's widget may have begun music here while the user controls another player.
void MusicPlayerPage::OnNavigatedTo(NavigationMode mode) {
    SuspendResumePage::OnNavigatedTo(mode);
    SetQueueInFront(false);
    if (auto* here = IMusicPlayer::Current(); IsRemoteControlPage() && here) here->Obey(PlayerOrder::Pause());
}

bool MusicPlayerPage::OnBackPress() {
    if (!isQueueInFront_ || !DataSource().NowPlaying()) return SuspendResumePage::OnBackPress();
    SetQueueInFront(false);
    return true;
}

void MusicPlayerPage::RegisterPageScope(Async::Scope& scope) {
    connect(&DataSource(), &MusicPlayerPageDataSource::nowPlayingChanged, scope.Context(), [this] { ShowArt(); });
    ShowArt();
    connect(&DataSource(), &MusicPlayerPageDataSource::stateChanged, scope.Context(), [this] { ShowWait(); });
    connect(&DataSource(), &MusicPlayerPageDataSource::isSoundingChanged, scope.Context(), [this] { ShowWait(); });
    ShowWait();
}

void MusicPlayerPage::ShowWait() {
    const bool isWaiting = !IsRemoteControlPage() && DataSource().IsPlaying() && !DataSource().IsSounding();
    if (isWaiting == wait_.has_value()) return;
    wait_.reset();
    busy_.reset();
    if (isWaiting) LogExceptionIfFaulted(ShowWaitAsync(wait_.emplace(Token()).Token()));
}

/// A moment between two songs is nothing to look at.
Async::Task<> MusicPlayerPage::ShowWaitAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    busy_.emplace(this);
}

void MusicPlayerPage::ShowArt() {
    GetFacet<BackgroundArtFacet>()->SetBackgroundArt(DataSource().NowPlayingItem(),
                                                     {"grandparentArt", "parentArt", "art"});
}

void MusicPlayerPage::PlayPause() { player_->Obey(PlayerOrder::TogglePlayPause()); }
void MusicPlayerPage::SkipNext() { player_->Obey(PlayerOrder::SkipNext()); }
void MusicPlayerPage::SkipPrevious() { player_->Obey(PlayerOrder::SkipPrevious()); }
void MusicPlayerPage::StepForward() { player_->Obey(PlayerOrder::StepForward()); }
void MusicPlayerPage::StepBack() { player_->Obey(PlayerOrder::StepBack()); }
void MusicPlayerPage::ToggleShuffle() { player_->Obey(PlayerOrder::SetShuffle{ShuffleType::Toggle}); }
void MusicPlayerPage::ChangeRepeat() { player_->Obey(PlayerOrder::SetRepeat{RepeatType::Next}); }
void MusicPlayerPage::Seek(double milliseconds) {
    player_->Obey(PlayerOrder::SeekTo{std::chrono::milliseconds(qint64(milliseconds))});
}
void MusicPlayerPage::SetVolume(int percent) { player_->Obey(PlayerOrder::SetVolume{percent / 100.0}); }
void MusicPlayerPage::ToggleMute() { player_->SetMuted(!DataSource().IsMuted()); }

void MusicPlayerPage::SeekToLyric(int line) {
    const auto* playing = DataSource().NowPlaying();
    const auto* lyric = playing ? playing->ActiveLyric() : nullptr;
    const auto start = lyric ? lyric->GetStart(line) : std::nullopt;
    if (!start) return;
    player_->Obey(PlayerOrder::SeekTo{*start});
    DataSource().SetTimedLyricInSync(true);
}

void MusicPlayerPage::PlayMusicVideo() {
    const auto track = DataSource().NowPlayingItem();
    if (track) LogExceptionIfFaulted(PlayVideoAtAsync(*this, track, track->Get("primaryExtraKey"), "nowplaying"));
}

void MusicPlayerPage::Share(const QRectF& place) {
    const auto* track = DataSource().NowPlaying();
    if (!track) return;
    ShareData data(*track->Item());
    QStringList album{track->Artist(), track->Album()};
    album.removeAll(QString());
    if (!album.isEmpty()) data.title = album.join(" - ");
    data.text = tr("I am playing %1 from %2 by %3.").arg(track->Title(), track->Album(), track->Artist());
    OpenFlyout(MakeShareMenu(data), place);
}

void MusicPlayerPage::NavigateToAncestor(const char* attribute) {
    const auto track = DataSource().NowPlayingItem();
    if (track) LogExceptionIfFaulted(NavigateToAncestorAsync(track, track->MakeFullPath(track->Get(attribute))));
}

Async::Task<> MusicPlayerPage::NavigateToAncestorAsync(PlayQueue::Item track, QString address) {
    QString failure;
    try {
        const ProgressBarScope busy(this);
        const auto container = co_await TavuClient::FromItem(*track)->GetContainerAsync(address, PageScope().Token());
        if (!container->Children().empty()) co_await NavigateByItemAsync(*this, container->Children().front());
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        Trace().Failed("getting ancestor {0}", address);
    }
    if (!failure.isEmpty()) co_await ShowSimpleDialogAsync(tr("Error"), failure);
}

}  // namespace Tavu
