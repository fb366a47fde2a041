#include "MusicPlayerPage.h"

#include "MusicPlayer.h"

#include <App/Pages/Commands/ShareMenu.h>
#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Players/PlayersCommand.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/Paths.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

MusicPlayerPage::MusicPlayerPage() : player_(MusicPlayer::Get()), players_(PlayersCommand::Make(*this)) {
    AddFacet(Async::Make<BackgroundArtFacet>());
    Wishes().SetMenuState(PageWishes::MenuState::Folded);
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
    if (auto* here = IMusicPlayer::Current(); IsRemoteControlPage() && here) here->Pause();
}

bool MusicPlayerPage::OnBackPress() {
    if (!isQueueInFront_ || !DataSource().NowPlaying()) return SuspendResumePage::OnBackPress();
    SetQueueInFront(false);
    return true;
}

void MusicPlayerPage::RegisterPageScope(Async::Scope& scope) {
    connect(&DataSource(), &MusicPlayerPageDataSource::nowPlayingChanged, scope.Context(), [this] { ShowArt(); });
    ShowArt();
}

void MusicPlayerPage::ShowArt() {
    GetFacet<BackgroundArtFacet>()->SetBackgroundArt(DataSource().NowPlayingItem(),
                                                     {"grandparentArt", "parentArt", "art"});
}

void MusicPlayerPage::PlayPause() { player_->IsPlaying() ? player_->Pause() : player_->Play(); }
void MusicPlayerPage::SkipNext() { player_->SkipNext(); }
void MusicPlayerPage::SkipPrevious() { player_->SkipPrevious(); }
void MusicPlayerPage::StepForward() { player_->StepForward(); }
void MusicPlayerPage::StepBack() { player_->StepBack(); }
void MusicPlayerPage::ToggleShuffle() { player_->SetShuffle(ShuffleType::Toggle); }
void MusicPlayerPage::ChangeRepeat() { player_->SetRepeat(RepeatType::Next); }
void MusicPlayerPage::Seek(double milliseconds) { player_->SeekTo(std::chrono::milliseconds(qint64(milliseconds))); }
void MusicPlayerPage::SetVolume(int percent) { player_->SetVolume(percent / 100.0); }
void MusicPlayerPage::ToggleMute() { player_->SetMuted(!DataSource().IsMuted()); }

void MusicPlayerPage::SeekToLyric(int line) {
    const auto* playing = DataSource().NowPlaying();
    const auto* lyric = playing ? playing->ActiveLyric() : nullptr;
    const auto start = lyric ? lyric->GetStart(line) : std::nullopt;
    if (!start) return;
    player_->SeekTo(*start);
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
    } catch (const TavuException& exception) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = exception.what();
        TavuTrace::Error("[{0}] - {1} getting ancestor {2}: {3}", ClassName(),
                         GetInnerExceptionChainText(std::current_exception()), address, failure);
    }
    if (!failure.isEmpty()) co_await ShowSimpleDialogAsync(tr("Error"), failure);
}

}  // namespace Tavu
