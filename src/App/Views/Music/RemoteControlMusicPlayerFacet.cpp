#include "RemoteControlMusicPlayerFacet.h"

#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// What a player that has stopped can still do.
constexpr PlayerControllable controllableWhenStopped = PlayerControl::PlayPause;

}  // namespace

RemoteControlMusicPlayerFacet::RemoteControlMusicPlayerFacet(RemotePlayQueueManager& queues)
    : MusicPlayer(Place::ControlledPlayer), queues_(queues) {
    connect(&queues, &PlayQueueManager::playQueueChanged, this, [this](MediaType type) {
        if (type == MediaType::Music && playback_ && playback_->IsUpToDate()) ShowQueue();
    });
}

Async::Task<> RemoteControlMusicPlayerFacet::LoadStateAsync() {
    FollowPlayer();
    co_return;
}

// Which player.

void RemoteControlMusicPlayerFacet::FollowPlayer() {
    if (playback_) std::exchange(playback_, nullptr)->End();
    dataSource_->SetFailure({});
    ShowOnDesktop();
    if (!PlayerSubscriptionManager::Current()->Player()) return;
    dataSource_->ShowQueue(nullptr);
    playback_ = Async::Make<RemotePlayback>(MediaType::Music);
    connect(playback_.get(), &RemotePlayback::changed, this, &RemoteControlMusicPlayerFacet::ShowState);
    connect(playback_.get(), &RemotePlayback::failureChanged, this, &RemoteControlMusicPlayerFacet::ShowFailure);
    ShowState();
}

// The player's state.

void RemoteControlMusicPlayerFacet::ShowQueue() {
    const auto queue = queues_.GetPlayQueue(MediaType::Music);
    if (!queue) return;  // the player has stopped; its last queue stays, to start it again
    const auto playing = FindEntry(*queue, playback_->Timeline());
    const auto id = playing ? playing->PlayQueueItemId() : std::nullopt;
    if (id && id != queue->SelectedItemId()) queues_.SetSelectedItem(MediaType::Music, *id);
    const auto selected = queue->SelectedItem();
    if (!selected || !IsSameItem(playback_->Timeline(), *selected)) return;  // the queue of the timeline is loading
    if (queue != dataSource_->CurrentQueue() || selected != dataSource_->NowPlayingItem())
        dataSource_->ShowQueue(queue);
}

/// Either the player could not be reached, or it says itself why it does not play.
void RemoteControlMusicPlayerFacet::ShowFailure() {
    const TimelineData& timeline = playback_->Timeline();
    const bool hasFailed = playback_->Failure().isEmpty() && timeline.playState == TimelineState::Error;
    dataSource_->SetFailure(hasFailed ? timeline.status : playback_->Failure());
}

void RemoteControlMusicPlayerFacet::ShowState() {
    ShowFailure();
    const TimelineData& timeline = playback_->Timeline();
    if (playback_->IsUpToDate()) ShowQueue();
    const bool isStopped = timeline.playState == TimelineState::Stopped;
    dataSource_->SetRemote({.player = playback_->Player()->name,
                            .controllable = isStopped ? controllableWhenStopped : playback_->Controllable(),
                            .isShuffled = timeline.shuffle.value_or(false)});
    dataSource_->SetState(playback_->IsPlaying(), !isStopped && playback_->Can(PlayerControl::SeekTo));
    // While the next song opens, the player can neither seek nor step. The buttons for steps stay.
    if (playback_->Can(PlayerControl::SeekTo)) dataSource_->SetStepping(playback_->Can(PlayerControl::StepForward));
    if (timeline.repeat) dataSource_->SetRepeat(*timeline.repeat);
    dataSource_->SetVolume(qRound(playback_->Volume() * 100), playback_->IsMuted());
    ShowOnDesktop();

    const auto track = dataSource_->NowPlayingItem();
    if (!track || (!timeline.key.isEmpty() && !IsSameItem(timeline, *track))) return;  // its queue is loading
    const Time duration = timeline.seekRange ? timeline.seekRange->end : track->Duration();
    dataSource_->SetProgress(timeline.position.value_or(dataSource_->NowPlayingProgress()), duration);
}

/// Shows the song in the desktop's media controls, or the video that the player plays instead. When the page of a video
/// is open, that page does it.
void RemoteControlMusicPlayerFacet::ShowOnDesktop() {
    const auto* page = PageNavigation::Current();
    const bool isVideoShown =
        page && (page->IsVideoPlayerPage() || page->Kind() == NavigationPage::RemoteVideoPlayerPage);
    const bool isVideo = FindOpenOnPlayer() == MediaType::Video;
    const auto videos = queues_.GetPlayQueue(MediaType::Video);
    const auto video = videos ? videos->SelectedItem() : nullptr;
    const auto item = isVideo ? video : dataSource_->NowPlayingItem();
    const TimelineData timeline = isVideo ? TimelineOnPlayer(MediaType::Video) : GetMediaTimelineData({});
    const bool isStopped = timeline.playState.value_or(TimelineState::Stopped) == TimelineState::Stopped;
    const bool isLoading = isVideo && item && !IsSameItem(timeline, *item);
    if (isVideoShown || !item || isStopped || isLoading) {
        if (widget_ && !isVideoShown) widget_->Clear();
        return widget_.reset();
    }
    if (!widget_) widget_ = Async::Make<MediaWidget>();
    const auto can = [&](PlayerControl control) {
        return timeline.controllable.value_or(PlayerControllable()).testFlag(control);
    };
    widget_->Show(*item, timeline,
                  isVideo ? MediaWidget::Skip{can(PlayerControl::SkipNext), can(PlayerControl::SkipPrevious)}
                          : MediaWidget::Skip{CanSkipNext(), CanSkipPrevious()});
}

TimelineData RemoteControlMusicPlayerFacet::GetMediaTimelineData(TimelineDataTargets) const {
    return playback_ ? playback_->Timeline() : TimelineData();
}

// The user's orders.

/// Skips to another track when the player has this queue already, else sends it the queue.
Async::Task<> RemoteControlMusicPlayerFacet::ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) {
    const auto queue = parameter.queue;
    const auto track = queue ? queue->SelectedItem() : nullptr;
    if (!playback_ || !track) co_return;
    const TimelineData& playing = playback_->Timeline();
    const bool isListed = IsPlaying() && !parameter.viewOffset && playing.IsAccessible() &&
                          IsInSameContainer(playing, queue.get(), *track);
    dataSource_->ShowQueue(queue);
    if (isListed) co_return co_await playback_->ObeyAsync(PlayerOrder::SkipTo{track->Get("key")});
    co_await playback_->PlayMediaAsync({.queue = queue,
                                        .item = track,
                                        .offset = parameter.viewOffset.value_or(0ms),
                                        .failure = tr("Your music could not start")});
}

void RemoteControlMusicPlayerFacet::CarryOut(const PlayerOrder::Any& order) {
    if (!playback_) return;
    const auto state = playback_->Timeline().playState;
    const bool isPlay = std::holds_alternative<PlayerOrder::Play>(order);
    if (isPlay && state == TimelineState::Stopped)
        return LogExceptionIfFaulted(ChangeCurrentItemAsync({.queue = dataSource_->CurrentQueue()}));
    if (state || !isPlay) LogExceptionIfFaulted(playback_->ObeyAsync(order));
}

void RemoteControlMusicPlayerFacet::SetMuted(bool isMuted) {
    if (playback_) LogExceptionIfFaulted(playback_->SetMutedAsync(isMuted));
}

}  // namespace Tavu
