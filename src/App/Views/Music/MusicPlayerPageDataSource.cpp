#include "MusicPlayerPageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/Playback/MediaPlayback.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

Async::Task<> MusicPlayerPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token) {
    if (const auto* wanted = std::any_cast<PlayQueuePageNavigationParams>(&parameter)) emit playRequested(*wanted);
    co_return;
}

void MusicPlayerPageDataSource::ShowQueue(Queue queue) {
    const auto item = queue ? queue->SelectedItem() : nullptr;
    const auto shown = NowPlayingItem();
    const auto idOf = [](const PlayQueue::Item& track) { return track->Get("playQueueItemID"); };
    const bool isSame = shown == item || (shown && item && idOf(shown) == idOf(item) && KeyOf(shown) == KeyOf(item));
    if (!isSame) {
        SetLyricShown(false);
        nowPlaying_ = item ? Async::Make<MusicPlayerItemDataSource>(item) : nullptr;
        isTimedLyricInSync_ = true;
        emit nowPlayingChanged();
    }
    if (queue == CurrentQueue()) ShowSelected();
    else ShowLatest(std::move(queue));
    OnPropertiesChanged();
    UpdateDisplay();
}

void MusicPlayerPageDataSource::SetState(bool isPlaying, bool canSeek) {
    if (isPlaying == isPlaying_ && canSeek == canSeek_) return;
    isPlaying_ = isPlaying;
    canSeek_ = canSeek;
    emit stateChanged();
}

void MusicPlayerPageDataSource::SetRepeat(RepeatType repeat) {
    if (!SetProperty(repeat_, repeat, &MusicPlayerPageDataSource::stateChanged)) return;
    emit progressChanged();  // at the end of the queue, `CanSkipNext` depends on it
    OnPropertiesChanged();
}

void MusicPlayerPageDataSource::SetProgress(Time progress, Time duration) {
    if (progress == progress_ && duration == duration_) return;
    const bool wasPastBeginning = IsPastBeginning();
    progress_ = progress;
    duration_ = duration;
    UpdateLyric();
    emit progressChanged();
    if (IsPastBeginning() != wasPastBeginning) OnPropertiesChanged();
}

void MusicPlayerPageDataSource::SetVolume(int volume, bool isMuted) {
    if (volume == volume_ && isMuted == isMuted_) return;
    volume_ = volume;
    isMuted_ = isMuted;
    emit volumeChanged();
}

void MusicPlayerPageDataSource::SetRemote(Remote remote) {
    if (remote_ == remote) return;
    const bool isOther = !remote_ || remote_->player != remote.player;
    remote_ = std::move(remote);
    if (isOther) SetBreadcrumbs();
    emit stateChanged();
    emit progressChanged();
    OnPropertiesChanged();
}

void MusicPlayerPageDataSource::SetFailure(const QString& text) {
    if (text == (failure_ ? failure_->Message() : QString())) return;
    failure_ = text.isEmpty() ? nullptr : Async::Make<ModelessMessageDataSource>(MessageType::Error, text);
    emit failureChanged();
}

void MusicPlayerPageDataSource::SetBreadcrumbs() {
    if (remote_) ShowTrail({NavigationItem(tr("Controlling %1").arg(remote_->player))});
}

bool MusicPlayerPageDataSource::CanSkipNext() const {
    if (remote_) return Allows(PlayerControl::SkipNext);
    return isPartMissing_ || MusicPlayerPlaylistEnumerator(CurrentRow(), Items().Count(), repeat_).MoveNext();
}

bool MusicPlayerPageDataSource::CanSkipPrevious(Time position) const {
    if (remote_) return Allows(PlayerControl::SkipPrevious);
    return isPartMissing_ || MusicPlayerPlaylistEnumerator(CurrentRow(), Items().Count(), repeat_)
                                 .MovePrev(position, MediaPlayback::RestartTrackOnSkipPrevPosition);
}

bool MusicPlayerPageDataSource::IsPastBeginning() const {
    return progress_ > MediaPlayback::RestartTrackOnSkipPrevPosition;
}

/// The cover of what skipping back leads to: some seconds after its beginning, that is the current song itself.
QString MusicPlayerPageDataSource::PreviousImage() const {
    MusicPlayerPlaylistEnumerator place(CurrentRow(), Items().Count(), repeat_);
    return place.MovePrev(progress_, MediaPlayback::RestartTrackOnSkipPrevPosition)
               ? MusicPlayerItemDataSource::GetImage(Items()[place.Current()]->Item())
               : QString();
}

/// The cover of the next song. After the last one that is the first, when the queue repeats.
QString MusicPlayerPageDataSource::NextImage() const {
    MusicPlayerPlaylistEnumerator place(CurrentRow(), Items().Count(), repeat_);
    return place.MoveNext() && place.Current() != CurrentRow()
               ? MusicPlayerItemDataSource::GetImage(Items()[place.Current()]->Item())
               : QString();
}

QString MusicPlayerPageDataSource::NowPlayingProgressText() const { return ToRuntimeString(progress_); }

QString MusicPlayerPageDataSource::NowPlayingTimeRemainingText() const {
    return duration_ > progress_ ? QStringLiteral("−") + ToRuntimeString(duration_ - progress_) : QString();
}

// Lyrics.

void MusicPlayerPageDataSource::SetLyricShown(bool isShown) {
    if (std::exchange(isLyricShown_, isShown) == isShown) return;
    if (isShown && nowPlaying_) nowPlaying_->RetrieveLyric();
    UpdateLyric();
    UpdateDisplay();
    emit isLyricShownChanged();
}

void MusicPlayerPageDataSource::SetTimedLyricInSync(bool isInSync) {
    if (std::exchange(isTimedLyricInSync_, isInSync) == isInSync) return;
    UpdateDisplay();
    emit isLyricShownChanged();
}

void MusicPlayerPageDataSource::UpdateLyric() {
    if (isLyricShown_ && nowPlaying_ && nowPlaying_->ActiveLyric()) nowPlaying_->ActiveLyric()->SetPosition(progress_);
}

void MusicPlayerPageDataSource::UpdateDisplay() {
    const auto* lyric = nowPlaying_ ? nowPlaying_->ActiveLyric() : nullptr;
    const bool isRead =
        isLyricShown_ && isTimedLyricInSync_ && lyric && lyric->IsTimed() && Page() && Page()->IsInPage();
    if (isRead && !display_) display_.emplace();
    if (!isRead) display_.reset();
}

}  // namespace Tavu
