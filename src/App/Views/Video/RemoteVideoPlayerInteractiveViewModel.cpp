#include "RemoteVideoPlayerInteractiveViewModel.h"

#include "Playback/VideoPlayback.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

void RemoteVideoPlayerInteractiveViewModel::Start(Data data) {
    data_ = std::move(data);
    const MediaType type = data_->ContextualMediaType();
    if (!playback_) {
        playback_ = Async::Make<RemotePlayback>(type);
        connect(playback_.get(), &RemotePlayback::changed, this, &RemoteVideoPlayerInteractiveViewModel::OnChanged);
        connect(playback_.get(), &RemotePlayback::failureChanged, this,
                &RemoteVideoPlayerInteractiveViewModel::ShowStatus);
        connect(RemotePlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, this,
                [this, type](MediaType changed) {
                    if (changed == type) FollowQueue();
                });
    }
    status_ = {.player = playback_->Player()->name};
    if (std::exchange(data_->isAttaching, true)) return OnChanged();
    hasBegun_ = false;
    // A video in a photo album belongs to the queue of photos, which the player already has.
    LogExceptionIfFaulted(type == MediaType::Photo
                              ? playback_->ObeyAsync(PlayerOrder::Play())
                              : playback_->PlayMediaAsync({.queue = data_->GetPlayQueue(),
                                                           .item = data_->GetItem(),
                                                           .media = data_->GetMedia(),
                                                           .offset = data_->initialPosition,
                                                           .failure = tr("Your video could not start")}));
}

void RemoteVideoPlayerInteractiveViewModel::End() {
    if (playback_ && hasBegun_) TellPages();
    if (playback_) std::exchange(playback_, nullptr)->End();
    pause_.reset();
}

void RemoteVideoPlayerInteractiveViewModel::TellPages() const {
    const auto& item = data_->GetItem();
    const Time place = data_->initialPosition;
    auto* events = EventManager::Current();
    if (IsWatchedAt(place, item->Duration())) emit events->itemWatched(item, item->ViewCount() + 1);
    else if (place >= ShortestView) emit events->itemViewed(item, place);
}

// What the player reports.

void RemoteVideoPlayerInteractiveViewModel::OnChanged() {
    const TimelineData& timeline = playback_->Timeline();
    status_.OnTimelineReceived(timeline);
    ShowStatus();
    FollowQueue();
    if (const auto position = GetPositionInItem(*data_->GetItem(), timeline)) {
        data_->initialPosition = *position;  // where this device would resume
        data_->GetItem()->SetViewOffset(*position);
    }

    if (IsPlaying()) hasBegun_ = true;
    if (timeline.playState != TimelineState::Stopped || !hasBegun_) pause_.reset();
    else if (!pause_) LogExceptionIfFaulted(EndLaterAsync(pause_.emplace(Token()).Begin()));
    widget_->Show(*data_->GetItem(), timeline, {CanSkipNext(), CanSkipPrevious()});
    OnPropertiesChanged();
    emit positionChanged();
    emit volumeChanged();
}

Async::Task<> RemoteVideoPlayerInteractiveViewModel::EndLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(IsLastOfQueue() ? LongestPause : LongestCountdown, token);
    emit ended();
}

bool RemoteVideoPlayerInteractiveViewModel::IsLastOfQueue() const {
    const auto queue = data_->GetPlayQueue();
    return !queue || queue->GetIndexOfItem(*data_->GetItem()) + 1 >= std::ssize(queue->GetContainer()->Children());
}

/// The queue arrives after the timeline that names it. Until then there may still be the one before.
void RemoteVideoPlayerInteractiveViewModel::FollowQueue() {
    const MediaType type = data_->ContextualMediaType();
    if (type != MediaType::Video || !playback_ || !playback_->IsUpToDate()) return;
    const auto queue = RemotePlayQueueManager::Current()->GetPlayQueue(type);
    const auto item = queue ? queue->SelectedItem() : nullptr;
    if (!item || !IsSameItem(playback_->Timeline(), *item)) return;
    if (queue != data_->GetPlayQueue() || KeyOf(item) != KeyOf(data_->GetItem()))
        data_->ShowPlayQueue(queue, playback_->Timeline().mediaIndex);
}

void RemoteVideoPlayerInteractiveViewModel::ShowStatus() {
    status_.localStatus = playback_->Failure();
    const QString text = status_.Status();
    if (text == data_->VideoPlayerStatus() && data_->ModelessMessage()) return;
    data_->SetVideoPlayerStatus(text);
    const bool isError = !status_.localStatus.isEmpty() || status_.state == TimelineState::Error;
    data_->SetModelessMessage(
        Async::Make<ModelessMessageDataSource>(isError ? MessageType::Error : MessageType::Information, text));
}

VideoControls::Time RemoteVideoPlayerInteractiveViewModel::Duration() const {
    // Of a film in several parts, the player reports the range of the part that plays.
    const auto* timeline = playback_ ? &playback_->Timeline() : nullptr;
    if (timeline && timeline->seekRange && !timeline->partIndex) return timeline->seekRange->end;
    return data_ ? data_->GetItem()->Duration() : 0ms;
}

// What the user wants.

bool RemoteVideoPlayerInteractiveViewModel::CanSkipNext() const {
    const auto skip = data_ ? data_->Options().skipNext : std::nullopt;
    return skip ? skip->isPossible() : Can(Control::SkipNext);
}

bool RemoteVideoPlayerInteractiveViewModel::CanSkipPrevious() const {
    const auto skip = data_ ? data_->Options().skipPrevious : std::nullopt;
    return skip ? skip->isPossible() : Can(Control::SkipPrevious);
}

Async::Task<> RemoteVideoPlayerInteractiveViewModel::ObeyAsync(PlayerOrder::Any order) {
    const auto playback = playback_;
    if (std::holds_alternative<PlayerOrder::Stop>(order)) emit ended();  // a slot may reset `playback_`
    if (!playback) co_return;
    const auto state = playback->Timeline().playState;
    const VideoPlayerOptions& options = data_->Options();
    if (std::holds_alternative<PlayerOrder::SkipNext>(order) && options.skipNext) co_return options.skipNext->execute();
    if (std::holds_alternative<PlayerOrder::SkipPrevious>(order) && options.skipPrevious)
        co_return options.skipPrevious->execute();
    if (std::holds_alternative<PlayerOrder::TogglePlayPause>(order))
        order = IsPlaying() ? PlayerOrder::Any(PlayerOrder::Pause()) : PlayerOrder::Play();
    const auto* seek = std::get_if<PlayerOrder::SeekTo>(&order);
    if (seek && seek->origin == PlayerOrder::SeekTo::Origin::Item) co_return co_await SeekToAsync(seek->position);
    if (!std::holds_alternative<PlayerOrder::Play>(order)) co_return co_await playback->ObeyAsync(order);
    if (!state) co_return;
    if (state != TimelineState::Stopped) co_return co_await playback->ObeyAsync(order);
    data_->isAttaching = false;
    Start(data_);
}

Async::Task<> RemoteVideoPlayerInteractiveViewModel::SeekToAsync(Time position) {
    const auto place = GetPlaceInParts(*data_->GetItem(), playback_->Timeline(), position);
    if (!place || place->partIndex == playback_->Timeline().partIndex)
        co_return co_await playback_->ObeyAsync(PlayerOrder::SeekTo{place ? place->initialPosition : position});
    // Players seek only in the part that plays. So the film starts again, there.
    data_->initialPosition = position;
    data_->isAttaching = false;
    Start(data_);
}

void RemoteVideoPlayerInteractiveViewModel::SetMuted(bool isMuted) {
    if (playback_) LogExceptionIfFaulted(playback_->SetMutedAsync(isMuted));
}

}  // namespace Tavu
