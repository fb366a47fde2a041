#include "MusicSession.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/MediaDecision/ServerMediaDecision.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto ShortestSession = 30s;

}  // namespace

MusicSession::MusicSession(std::shared_ptr<Communicator> link, std::shared_ptr<const MusicPlayerPageDataSource> data)
    : link_(std::move(link)), data_(std::move(data)) {
    connect(TimelineSenderManager::Current(), &TimelineSenderManager::answered, this, &MusicSession::OnServerAnswered);
}

// The song.

bool MusicSession::IsLastHeard() const {
    const auto track = data_->NowPlayingItem();
    return track && heard_ && heard_->IsOf(*track);
}

MusicSession::Time MusicSession::Position() const {
    return IsHeard() ? Player().Position() : data_->NowPlayingProgress();
}

MusicSession::Time MusicSession::Duration() const {
    const auto track = data_->NowPlayingItem();
    return IsHeard() && Player().Duration() > 0ms ? Player().Duration() : track ? track->Duration() : 0ms;
}

TimelineData MusicSession::GetTimeline(TimelineDataTargets targets) const {
    const auto track = data_->NowPlayingItem();
    const auto state = Player().State();
    const bool isForController = targets.testFlag(TimelineDataTarget::Controller);
    if (farewell_ && targets.testFlag(TimelineDataTarget::Server)) return *farewell_;
    auto timeline = TimelineData::FromItem(track);
    timeline.type = MediaType::Music;
    if (const auto& queue = data_->CurrentQueue()) SetPlayQueueData(timeline, *queue);

    // A server that is told `Playing` and a position may count the song as played, so wait until it is heard.
    const bool isSounding = state == AudioPlayerStatus::State::Playing && (IsHeard() || !track);
    // `Stopped` ends the session with a server. Controllers are told `Paused`, since there is a song to go on with.
    const bool canGoOn = state == AudioPlayerStatus::State::Paused || (track && isForController);
    timeline.playState = isSounding             ? TimelineState::Playing
                         : Player().IsPlaying() ? TimelineState::Buffering
                         : canGoOn              ? TimelineState::Paused
                                                : TimelineState::Stopped;
    if (track) {
        timeline.position = Position();
        // Where the user stopped, so that an audio book can go on there; or the end, when the last song has ended by
        // itself.
        const bool isOver = state == AudioPlayerStatus::State::Stopped && IsLastHeard();
        if (timeline.playState == TimelineState::Stopped && (stoppedAt_ || isOver))
            timeline.position = stoppedAt_.value_or(Duration());
        timeline.duration = Duration();
    }
    if (!isForController) return timeline;

    using enum PlayerControl;
    PlayerControllable controllable = Repeat;
    if (track) controllable |= PlayPause | Stop | Volume;
    if (data_->CanSeek()) controllable |= SeekTo | StepBack | StepForward;
    controllable.setFlag(SkipPrevious, data_->CanSkipPrevious(Position()));
    controllable.setFlag(SkipNext, data_->CanSkipNext());
    controllable.setFlag(Shuffle, data_->CanShuffle());
    timeline.controllable = controllable;
    timeline.volume = data_->IsMuted() ? 0 : data_->Volume() / 100.0;
    if (track && !track->Media().empty() && !track->Media().front()->Parts().empty())
        if (const auto stream = track->Media().front()->Parts().front()->GetSelectedStream(TavuStreamType::Audio))
            timeline.audioStreamId = stream->Id();
    if (timeline.duration.value_or(0ms) > 0ms) timeline.seekRange = {{}, *timeline.duration};
    timeline.repeat = data_->RepeatState();
    timeline.shuffle = data_->IsShuffled();
    if (!track && !data_->Items().IsEmpty()) timeline.continuing = true;
    if (track && trouble_ == Trouble::Failure && !Player().IsOpen()) {
        const TavuError error = ToError(RemoteControlError::MusicPlaybackFailed);
        timeline.playState = TimelineState::Error;
        timeline.code = error.errorCode;
        timeline.status = error.status;
    }
    return timeline;
}

// The session.

void MusicSession::OnStatusChanged() {
    const auto before = std::exchange(state_, Player().State());
    if (Player().IsPlaying() && !AudioPlayerStatus{before}.IsPlaying()) trouble_ = Trouble::None;
    if (state_ != before) Report();
    if (state_ == AudioPlayerStatus::State::Stopped) stoppedAt_.reset();
    if (!Player().IsOpen()) farewell_.reset();
}

void MusicSession::OnQueueEnding() {
    if (!Player().IsOpen()) return;
    farewell_ = GetTimeline(TimelineDataTarget::Server);
    farewell_->playState = TimelineState::Stopped;
}

void MusicSession::OnServerChanging() {
    if (!timeline_) return;
    OnQueueEnding();
    Report();
    farewell_.reset();
    timeline_.reset();  // `Report` makes the next one when the new music begins
}

void MusicSession::OnSuspending() {
    timeline_.reset();
    state_ = AudioPlayerStatus::State::Closed;
}

void MusicSession::Report() {
    auto* sender = TimelineSenderManager::Current();
    if (!sender) return;  // Tavu ends
    const auto track = data_->NowPlayingItem();
    if (Player().IsPlaying() && !timeline_ && track) timeline_ = sender->AddContext(track);
    if (timeline_) timeline_->SetIsPaused(!Player().IsPlaying());
    LogExceptionIfFaulted(sender->TrySendTimelineAsync(TimelineSenderManager::Force::No, Token()));
    if (!Player().IsOpen()) timeline_.reset();
}

void MusicSession::OnServerAnswered(const std::shared_ptr<TavuContainer>& answer, MediaType type) {
    if (type != MediaType::Music) return;  // the answer is about a video, while the music pauses
    const auto track = data_->NowPlayingItem();
    const auto client = track && Player().IsOpen() ? TavuClient::FromItem(*track) : nullptr;
    // The server that the music has left may answer late.
    if (!client || client->DeviceId() != answer->Client()->DeviceId() || IsLocallySyncedItem(*track) ||
        !IsSupported(client->Connection(), ConnectionCapability::StreamingDecision))
        return;
    const ServerMediaDecision decision(answer);
    if (decision.HasDecisionPart())
        musicLog.Warning("Received new media decision, but music restart functionality is not yet implemented");
    if (!decision.IsTerminationRequested()) return;
    const auto [code, text] = decision.Termination();
    if (trouble_ == Trouble::Termination)
        return musicLog.Verbose(
            "Ignoring received termination order ({0}), since we're already in the process of terminating playback",
            code.value_or(0));
    musicLog.Error("Session terminated by server with code {0}. Reason: {1}", code.value_or(0), text);
    // Renew the session once, but not again and again: then the server wants the music to end.
    const Time now = Async::Clock::Current().Uptime();
    if (code == TavuServerDecisionInfo::SessionDoesNotExistOrTimedOut &&
        (!renewedAt_ || now - *renewedAt_ > ShortestSession)) {
        renewedAt_ = now;
        return LogExceptionIfFaulted(RenewAsync());
    }
    trouble_ = Trouble::Termination;
    emit terminated();
    LogExceptionIfFaulted(ShowSimpleDialogAsync(tr("Session terminated by server"), text, UntilNextPlayRequest()));
}

/// Begins a new session with the server while the music plays on.
Async::Task<> MusicSession::RenewAsync() {
    timeline_.reset();
    musicLog.Info("Sending message to background task and trying to restart playback");
    co_await link_->TrySendMessageAsync(AudioRequest::SessionTerminated{});
    const auto track = data_->NowPlayingItem();
    if (track && Player().IsOpen())  // also while it pauses
        timeline_ = TimelineSenderManager::Current()->AddContext(track);
    Report();
}

}  // namespace Tavu
