#include "VideoPlayerFacet.h"

#include <App/Model/Items/Streams.h>
#include <App/Pages/Facets/IMusicPlayer.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/ServerReturn.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Rating/RateReminder.h>
#include <App/Views/Video/Playback/MediaPlayback.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;
using Force = TimelineSenderManager::Force;

namespace {

constexpr auto LongestStart = 15s;
/// Most have begun by then. Others leave people before an old picture, who wonder.
constexpr auto LongestQuietStart = 3s;
/// What may be missing at the end of a stream whose length nobody knows.
constexpr auto LongestRest = 10s;

/// A film that got no farther from where it failed has not played since: its file may be damaged there.
constexpr auto ShortestPlay = 1s;

/// What the next start has to avoid, on top of what this one did. Nothing more when there is no use in another one.
ForceMediaDecisions GetWaysToAvoid(const PlayerError& error, bool wasPlayedAsItIs) {
    using enum ForceMediaDecision;
    switch (error.cause) {
        case PlayerError::Cause::Damaged: return NoDirectPlay | NoDirectStream;
        case PlayerError::Cause::FileNotFound:
        case PlayerError::Cause::Other: return {};
        default: return wasPlayedAsItIs ? NoDirectPlay : NoDirectStream;
    }
}

/// It may be away for a moment. False when nobody would wait any longer.
Async::Task<bool> IsThereSoonAsync(QString serverId, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    if (!server || co_await server->IsReachableAsync(token)) co_return true;
    Async::Scope patience(token);
    patience.EndAfter(Patience);
    co_await ServerReturn::WaitAsync(server, patience.Token()).Ended();
    Async::ThrowIfCanceled(token);
    co_return server->IsAvailable();
}

/// The streams that a file has, in the order that players give them.
std::vector<std::shared_ptr<TavuStream>> GetAudioStreams(const PartDecision& decision) {
    std::vector<std::shared_ptr<TavuStream>> streams;
    for (const auto& stream : decision.part->Streams())
        if (stream->Type() == TavuStreamType::Audio) streams.push_back(stream);
    std::ranges::sort(streams, {}, [](const auto& stream) { return std::pair(stream->Index(), stream->Id()); });
    return streams;
}

/// Among these; below 0 without one.
int GetSelectedAudioTrack(const PartDecision& decision) {
    const auto streams = GetAudioStreams(decision);
    const auto found = std::ranges::find(streams, decision.part->GetSelectedStream(TavuStreamType::Audio));
    return found == streams.end() ? -1 : int(found - streams.begin());
}

/// Those of a film on this device, which no server sends beside it.
std::optional<int> GetSubtitlesInFile(const PartDecision& decision) {
    const auto stream = decision.part->GetSelectedStream(TavuStreamType::Subtitle);
    return stream && IsOnThisDevice(*decision.item) ? stream->Get<std::optional<int>>("index") : std::nullopt;
}

VideoPlayer::Source ToSource(const PartPlaybackContext& part, VideoPlayerFacet::Time position) {
    VideoPlayer::Source source{.address = part.source, .startPosition = position - part.streamOffset};
    if (!part.Decision().directPlay) return source;  // there is only what was asked for
    for (const auto& stream : GetAudioStreams(part.Decision()))
        source.audioTracks.push_back({stream->GetFirstOf({"title", "language"}), stream->Get("language"),
                                      stream->Get<std::optional<int>>("index")});
    source.audioTrack = GetSelectedAudioTrack(part.Decision());
    source.subtitles = GetSubtitlesInFile(part.Decision());
    return source;
}

}  // namespace

VideoPlayerFacet::VideoPlayerFacet(MakePlayer makePlayer) : makePlayer_(std::move(makePlayer)) {}

VideoPlayerFacet::Data VideoPlayerFacet::GetData() const {
    auto* data = Page() ? dynamic_cast<VideoPlayerPageDataSource*>(Page()->UntypedDataSource()) : nullptr;
    return data ? Data(data->KeepAlive(), data) : nullptr;
}

// The visit.

void VideoPlayerFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    if (auto* music = IMusicPlayer::Current()) music->Pause();
    FollowPlayer();
    const Data data = GetData();
    connect(data.get(), &VideoPlayerPageDataSource::qualityChosen, this, &VideoPlayerFacet::ChangeQuality);
    connect(data.get(), &VideoPlayerPageDataSource::streamChosen, this,
            [this](TavuStreamType type, int id) { LogExceptionIfFaulted(ChangeStreamAsync(type, id)); });
    connect(TimelineSenderManager::Current(), &TimelineSenderManager::answered, this,
            &VideoPlayerFacet::OnServerAnswered, Qt::UniqueConnection);
    connect(ApplicationPlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, page.PageScope().Context(),
            [this, data = data.get()](MediaType type) {
                if (type != data->ContextualMediaType()) return;
                data->OnPlayQueueChanged(ApplicationPlayQueueManager::Current()->GetPlayQueue(type));
                if (playback_) emit changed();
            });
    Start();
}

void VideoPlayerFacet::OnResumedState() {
    if (player_) Start();
}

void VideoPlayerFacet::OnSuspending() {
    if (IsOver()) return;
    isSuspended_ = true;
    Stop();
}

void VideoPlayerFacet::OnAppResumed() {
    if (!std::exchange(isSuspended_, false) || !player_) return;
    isPlayWanted_ = false;  // nobody may be in the room
    Start();
}

void VideoPlayerFacet::OnNavigatedFrom(NavigationMode, IPageBase&) {
    start_.End();
    suspension_.reset();  // it can come when this waits for its end
    const bool wasCompleted = stopReason_ == MediaStopReason::Completed;
    LogExceptionIfFaulted(EndPlaybackAsync(MediaStopReason::Stopped));
    const Data data = GetData();
    data->disconnect(this);
    metrics_.ReportSessionEnd(*data);
    auto& successes = Preferences::Current()->RateReminderSuccessfulPlaybackCount;
    if (!wasSuccessful_) successes.Set(0);
    else if (wasCompleted) {
        successes.Set(successes() + 1);
        RateReminderHelper::ShowReminder();
    }
    timeline_.reset();
    place_.reset();
    isPlayWanted_.reset();
    if (player_) player_->disconnect(this);
    subtitles_.reset();
    player_.reset();
    emit playerChanged();
}

void VideoPlayerFacet::FollowPlayer() {
    if (player_) return;
    player_ = makePlayer_();
    subtitles_ = Async::Make<VideoSubtitles>(*player_);
    player_->SetVolume(Preferences::Current()->VideoPlayerVolume() / 100.0);
    const auto follow = [this](auto signal, auto hook) {
        connect(player_.get(), signal, this, [this, hook](const auto&... news) {
            if (playback_) (this->*hook)(news...);
        });
    };
    follow(&VideoPlayer::opened, &VideoPlayerFacet::OnOpened);
    follow(&VideoPlayer::started, &VideoPlayerFacet::OnStarted);
    follow(&VideoPlayer::ended, &VideoPlayerFacet::OnEnded);
    follow(&VideoPlayer::stateChanged, &VideoPlayerFacet::OnStateChanged);
    follow(&VideoPlayer::positionChanged, &VideoPlayerFacet::OnPositionChanged);
    follow(&VideoPlayer::bufferingProgressChanged, &VideoPlayerFacet::OnBufferingProgressChanged);
    connect(player_.get(), &VideoPlayer::failed, this, [this](const PlayerError& error) {
        if (playback_) LogExceptionIfFaulted(OnFailedAsync(error));
    });
    connect(player_.get(), &VideoPlayer::volumeChanged, this, [this] {
        constexpr double rounding = 1e-6;  // 0.57 * 100 is a little less than 57
        Preferences::Current()->VideoPlayerVolume.Set(int(player_->Volume() * 100 + rounding));
    });
    emit playerChanged();
}

// From the wish to the first picture.

void VideoPlayerFacet::Start(ServerDecision serverDecision) {
    LogExceptionIfFaulted(StartAsync(std::move(serverDecision), start_.Begin()));
}

Async::Task<> VideoPlayerFacet::StartAsync(ServerDecision serverDecision, std::stop_token token) {
    const Data data = GetData();
    if (!player_ || !data || !data->IsDataLoaded()) co_return;
    const auto* reports = TimelineSenderManager::Current();
    if (!reports) co_return;                 // Tavu ends
    const auto kept = reports->KeepAlive();  // then it goes a moment before us
    stopReason_ = MediaStopReason::Unknown;
    // From now on: the window may close before there is anything to play.
    suspension_.emplace(AppLifetimeStatus::Current()->CancellationToken(), [this] { OnSuspending(); });
    Async::ThrowIfCanceled(token);
    data->SetModelessMessage({});
    if (!data->GetItem()->IsVideoItem()) {
        Invariant::Assert(false, "a video");
        co_return co_await CloseVideoPlayerAsync(MediaStopReason::Failure, token);
    }
    Playback playback;
    std::optional<VideoRefusal> refusal;
    try {
        playback =
            co_await Async::Make<VideoPlaybackPlanner>(data, place_)->PrepareAsync(std::move(serverDecision), token);
    } catch (const VideoRefusal& reason) {
        refusal = reason;
    }
    if (refusal) {
        co_await ShowFailureAsync(refusal->title, refusal->what(), token);
        co_return co_await CloseVideoPlayerAsync(MediaStopReason::Failure, token);
    }
    if (playback->parts.empty()) co_return Page()->GoBack();
    playback_ = playback;
    if (!timeline_) {
        const auto& item = data->GetItem();
        const auto& played = playback->choice.item;
        const bool isCopy = played != item && IsLocallySyncedItem(*played);
        timeline_ = TimelineSenderManager::Current()->AddContext(item, isCopy ? played : nullptr);
    }
    if (!display_) display_.emplace();
    OpenPart(playback->startPosition);
    if (const auto position = std::exchange(wantedPosition_, {})) SeekTo(*position);
    LogExceptionIfFaulted(PreparePostPlayAsync());
}

void VideoPlayerFacet::Restart(const QString& reason, ServerDecision serverDecision) {
    TavuTrace::Debug("[{0}] - Restarting video playback (reason: {1})", videoTag, reason);
    const auto end = EndPlaybackAsync(MediaStopReason::Restart);
    restartReason_ = reason;
    LogExceptionIfFaulted(RestartAsync(end, std::move(serverDecision), start_.Begin()));
}

Async::Task<> VideoPlayerFacet::RestartAsync(Async::Task<> end, ServerDecision serverDecision, std::stop_token token) {
    co_await end.Ended();
    Async::ThrowIfCanceled(token);
    co_await StartAsync(std::move(serverDecision), token);
}

void VideoPlayerFacet::OpenPart(Time position) {
    const Data data = GetData();
    PartPlaybackContext& part = playback_->Current();
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Media loading", videoTag);
    position_ = GetStartPosition(position, part.duration);
    isMediaStarted_ = isStartSlow_ = false;
    part_.emplace(Token());
    ping_.reset();  // was about the part before
    data->videoTranscodeSessionId = part.sessionId;
    data->OnPartOpening(part.playback->decision);
    player_->Open(ToSource(part, position_));
    LogExceptionIfFaulted(WatchStartAsync(part_->Token()));
    emit changed();
}

Async::Task<> VideoPlayerFacet::WatchStartAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestQuietStart, token);
    isStartSlow_ = true;
    if (player_->State() == PlayerState::Opening) OnStateChanged();
    co_await Async::Clock::Current().DelayAsync(LongestStart - LongestQuietStart, token);
    const bool isOpen = stallWatch_ != nullptr;  // a slow server is on its way
    if (isOpen) co_await Async::Clock::Current().DelayAsync(LongestStart, token);
    if (player_ && player_->State() == PlayerState::Opening)
        LogExceptionIfFaulted(OnFailedAsync({PlayerError::Cause::Late}));
}

// What the player tells.

void VideoPlayerFacet::OnOpened() {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Media opened", videoTag);
    PartPlaybackContext& part = playback_->Current();
    if (part.streamOffset == 0ms && player_->Duration() > 0ms) part.duration = player_->Duration();
    // The server may have taken the part for longer than it is.
    if (part.duration > 0ms && position_ >= part.duration) {
        if (playback_->IsLastPart()) return OpenPart(std::max(part.duration - ShortestRest, 0ms));
        return LogExceptionIfFaulted(GoToNextPartAsync(position_ - part.duration));
    }
    stopReason_ = MediaStopReason::NotStopped;
    wasSuccessful_ = false;
    stallWatch_ = Async::Make<VideoStallWatch>(player_, position_);
    connect(stallWatch_.get(), &VideoStallWatch::stalled, this, &VideoPlayerFacet::OnStalled);
    LogExceptionIfFaulted(LearnHowItIsPlayedAsync(playback_, part_->Token()));
    emit changed();
}

Async::Task<> VideoPlayerFacet::LearnHowItIsPlayedAsync(Playback playback, std::stop_token token) {
    const Data data = GetData();
    co_await data->OnPartOpenedAsync(playback->Current().client, playback->Duration(), token);
    if (!std::exchange(playback->isReported, true))
        metrics_.ReportItemStart(*data, *playback, {playback->startPosition, restartReason_});
    restartReason_ = {};
}

void VideoPlayerFacet::OnStarted() {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Media started", videoTag);
    isMediaStarted_ = true;
    isPictureOld_ = false;
    wasSuccessful_ = hasPlayed_ = true;
    const bool isLocked = TavuServerManager::Current()->MyTavuAccount().isLocked;
    IsPlayWanted() && !isLocked ? player_->Play() : player_->Pause();
    StartSubtitles();
    emit changed();
}

void VideoPlayerFacet::OnStateChanged() {
    const PlayerState state = State();
    const bool wasBuffering = std::exchange(isBuffering_, state == PlayerState::Buffering);
    metrics_.SetPlaying(state == PlayerState::Playing);
    if (stopReason_ > MediaStopReason::NotStopped) return;  // it is over; nobody needs to hear it twice
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - VideoPlayer state is now {1} ({2})", videoTag,
                                       EnumName(state), player_->Position().count());
    const Data data = GetData();
    if (timeline_ && state == PlayerState::Playing) timeline_->SetIsPaused(false);
    if (timeline_ && state == PlayerState::Paused) timeline_->SetIsPaused(true);
    if (state != PlayerState::Buffering) buffering_.reset();
    // Also why it took so long is over with it. What a server has ordered is not.
    const auto* message = data->ModelessMessage();
    const bool isOrder = termination_ && message && message->IsError();
    if (wasBuffering && !isOrder) data->SetModelessMessage({});
    data->SetVideoPlayerStatus(GetPlayerStatus());
    OnBufferingProgressChanged();

    const PartPlaybackContext& part = playback_->Current();
    if (state != PlayerState::Paused) {
        ping_.reset();
    } else if (!ping_) {
        ping_.emplace(part_->Token());
        LogExceptionIfFaulted(PingWhilePausedAsync(part, ping_->Begin()));
    }
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::No, Token()));
    emit changed();
}

void VideoPlayerFacet::OnBufferingProgressChanged() {
    if (State() != PlayerState::Buffering) return;
    const Data data = GetData();
    data->SetVideoPlayerStatus(GetPlayerStatus());
    if (const auto* message = data->ModelessMessage(); !message || !message->IsError())
        data->SetModelessMessage(
            Async::Make<ModelessMessageDataSource>(MessageType::Information, data->VideoPlayerStatus()));
    if (buffering_) return;
    buffering_.emplace(part_->Token());
    LogExceptionIfFaulted(TellWhileBufferingAsync(buffering_->Begin()));
}

QString VideoPlayerFacet::GetPlayerStatus() const {
    const double progress = player_->State() == PlayerState::Buffering ? player_->BufferingProgress() : 0;
    switch (State()) {
        case PlayerState::Closed: return tr("Closed");
        case PlayerState::Opening: return tr("Opening…");
        case PlayerState::Buffering: return tr("Buffering… %1 %").arg(qRound(progress * 100));
        case PlayerState::Playing: return tr("Playing");
        case PlayerState::Paused: return tr("Paused");
        case PlayerState::Stopped: return tr("Stopped");
        default: return {};
    }
}

void VideoPlayerFacet::OnPositionChanged() {
    const PartPlaybackContext& part = playback_->Current();
    position_ = part.streamOffset + player_->Position();
    const Time inItem = playback_->ToPositionInItem(position_);
    if (inItem > 0ms && stopReason_ <= MediaStopReason::NotStopped) {
        const Data data = GetData();
        data->initialPosition = inItem;
        const auto& item = data->GetItem();
        item->SetViewOffset(item->Duration() > 0ms ? std::min(inItem, item->Duration()) : inItem);
        const auto queue = ApplicationPlayQueueManager::Current()->GetPlayQueue(data->ContextualMediaType());
        const auto selected = queue ? queue->SelectedItem() : nullptr;
        if (selected && selected->Has("playQueueItemID") &&
            selected->Get("playQueueItemID") == item->Get("playQueueItemID"))
            selected->SetViewOffset(item->ViewOffset());
    }
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::No, Token()));
}

void VideoPlayerFacet::OnEnded() {
    TavuTrace::Debug("[{0}] - Media ended ({1})", videoTag, playback_->ToPositionInItem(position_).count());
    const bool isCutOff = position_ + LongestRest < playback_->Current().duration;
    const PlayerError error{PlayerError::Cause::ConnectionLost};
    // A stream without a length ends when its connection does.
    if (isCutOff && player_->Duration() == 0ms) return LogExceptionIfFaulted(OnFailedAsync(error));
    const bool isLast = playback_->IsLastPart();
    const bool isSeen = isLast ? playback_->IsWatchedAt(position_) : position_ >= playback_->Current().duration * 0.9;
    // There is no more of the file, so it would end there again.
    if (isCutOff && !isSeen) return DeclareFailure(error, tr("Its file ends early"));
    if (!isLast) return LogExceptionIfFaulted(GoToNextPartAsync(0ms));
    LogExceptionIfFaulted(CloseVideoPlayerAsync(MediaStopReason::Completed, start_.Begin()));
}

Async::Task<> VideoPlayerFacet::GoToNextPartAsync(Time position) {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Info, "[{0}] - Going to next playlist item", videoTag);
    const Playback playback = playback_;
    const PartPlaybackContext over = playback->Current();
    player_->Stop();  // what it still tells would be taken for the next one
    part_.emplace(Token());
    stallWatch_.reset();
    hasPlayed_ = false;
    GetData()->SetModelessMessage({});
    ++playback->current;
    position_ = position;
    co_await StopTranscodeSessionAsync(over);  // the next part has the same one
    if (playback == playback_) OpenPart(position);
}

// When something goes wrong.

Async::Task<> VideoPlayerFacet::OnFailedAsync(PlayerError error) {
    const Data data = GetData();
    const Playback playback = playback_;
    const PartPlaybackContext part = playback->Current();
    const Time now = Async::Clock::Current().Uptime();
    const Time place = playback->ToPositionInItem(position_);
    if (!failure_ || std::chrono::abs(place - failure_->place) > ShortestPlay) failure_ = {place, now};
    const bool isServersFault = failure_->isServersFault =
        error.IsAboutConnection() && now - failure_->since < Patience;
    wasSuccessful_ = false;
    TavuTrace::Error("[{0}] - Video playback failed: {1} - State: {2}", videoTag, error.Message(),
                     EnumName(player_->State()));
    const auto server = part.client ? part.client->Server() : nullptr;
    if (server && server->IsVersionOrGreater(ServerKnowledge::StreamingDecisionVersion)) {
        // Maybe it was the server that ended it, and says why.
        co_await TimelineSenderManager::Current()->TrySendTimelineAsync(Force::Yes, {});
        if (playback != playback_) co_return;
        const bool isLate = error.cause == PlayerError::Cause::Late;
        if (isLate && player_->State() != PlayerState::Opening) co_return;  // it has begun, or failed by itself
        if (termination_) co_return co_await CloseVideoPlayerAsync(MediaStopReason::Terminated, start_.Begin());
    }
    ReportPlaybackFailure(*playback->choice.media, error.Message());
    if (AppLifetimeStatus::Current()->IsSuspending()) co_return DeclareFailure(error);
    if (!isServersFault) {
        const auto avoided = data->forceMediaDecision;
        data->forceMediaDecision |= GetWaysToAvoid(error, part.Decision().directPlay);
        if (data->forceMediaDecision == avoided) co_return DeclareFailure(error);
    }
    if (server && error.cause != PlayerError::Cause::Damaged) {
        const bool isThere = co_await IsThereSoonAsync(server->id, part_->Token());
        if (playback != playback_) co_return;
        if (!isThere) co_return DeclareFailure(error);
    }
    if (isServersFault) {
        co_await Async::Clock::Current().DelayAsync(PauseBetweenTries, part_->Token());
        if (playback != playback_) co_return;
    }
    Restart({}, part.playback->serverMediaDecision);
}

/// For people who can do something about it; of the rest they read what the player says.
QString VideoPlayerFacet::GetReason(const PlayerError& error) const {
    if (error.cause == PlayerError::Cause::FileNotFound) return tr("Its file isn’t there any more");
    if (hasPlayed_ && error.IsAboutContent()) return tr("Its file ends early, or is damaged here");
    return error.Message();
}

void VideoPlayerFacet::DeclareFailure(const PlayerError& error, QString reason) {
    if (reason.isEmpty()) reason = GetReason(error);
    const Data data = GetData();
    data->SetVideoPlayerStatus(reason);  // controllers show it
    LogExceptionIfFaulted(EndPlaybackAsync(MediaStopReason::Failure));
    data->SetModelessMessage(
        Async::Make<ModelessMessageDataSource>(MessageType::Error, tr("The video failed to play\n\n%1").arg(reason)));
    data->forceMediaDecision = {};  // whoever plays it again may have mended the server
    failure_.reset();
    timeline_.reset();
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::Yes, Token()));
    emit changed();
}

Async::Task<> VideoPlayerFacet::ShowFailureAsync(QString title, QString text, std::stop_token token) {
    GetData()->SetVideoPlayerStatus(text);
    LogExceptionIfFaulted(EndPlaybackAsync(MediaStopReason::Failure));
    co_await ShowSimpleDialogAsync(title, text, token);
    Async::ThrowIfCanceled(token);
}

void VideoPlayerFacet::OnStalled(bool isFirstTime) {
    if (termination_) return LogExceptionIfFaulted(CloseVideoPlayerAsync(MediaStopReason::Terminated, start_.Begin()));
    if (isFirstTime) LogExceptionIfFaulted(ExplainStallAsync(part_->Token()));
}

Async::Task<> VideoPlayerFacet::ExplainStallAsync(std::stop_token token) {
    TavuTrace::Info("[{0}] - Buffer underflow detected!", videoTag);
    const QString text = co_await DescribeStallAsync(GetData(), playback_->Current(), token);
    TavuTrace::Info("[{0}] - {1}", videoTag, text);
    wasSuccessful_ = false;
    ShowModelessMessage(text);
}

void VideoPlayerFacet::ShowModelessMessage(const QString& text) {
    const auto message = Async::Make<ModelessMessageDataSource>(MessageType::Error, text);
    GetData()->SetModelessMessage(message);
    LogExceptionIfFaulted(TakeMessageAwayAsync(message, part_->Token()));
}

Async::Task<> VideoPlayerFacet::TakeMessageAwayAsync(std::shared_ptr<ModelessMessageDataSource> message,
                                                     std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(ModelessMessageDuration::Medium, token);
    if (const Data data = GetData(); data->ModelessMessage() == message.get()) data->SetModelessMessage({});
    OnBufferingProgressChanged();  // may have waited for its place
}

// What the user wants.

VideoPlayerFacet::Time VideoPlayerFacet::Position() const { return playback_ ? position_ : 0ms; }
VideoPlayerFacet::Time VideoPlayerFacet::Duration() const { return playback_ ? playback_->Current().duration : 0ms; }

bool VideoPlayerFacet::IsPlayWanted() const { return isPlayWanted_.value_or(GetData()->Options().autoPlay); }

PlayerState VideoPlayerFacet::State() const {
    const PlayerState state = player_ ? player_->State() : PlayerState::Closed;
    const bool isComing = state == PlayerState::Closed || state == PlayerState::Opening;
    if (!playback_ || !isComing) return state;
    if (!IsPlayWanted()) return PlayerState::Paused;
    return state == PlayerState::Closed || isStartSlow_ ? PlayerState::Buffering : state;
}

bool VideoPlayerFacet::CanSeek() const {
    return playback_ && playback_->Current().streamOffset == 0ms && player_->CanSeek();
}

void VideoPlayerFacet::Play() {
    if (auto* music = IMusicPlayer::Current()) music->Pause();  // the desktop's widget may have begun it
    const Data data = GetData();
    if (data && data->IsPostPlayShowing() && data->PostPlay()->NextItem())
        return PlayItem(data->PostPlay()->NextItem()->Item(), "postplay");
    SetPlayWanted(true);
    if (!playback_ && (stopReason_ == MediaStopReason::Failure || stopReason_ == MediaStopReason::Stopped)) Start();
}

void VideoPlayerFacet::Pause() { SetPlayWanted(false); }

void VideoPlayerFacet::SetPlayWanted(bool isWanted) {
    isPlayWanted_ = isWanted;
    if (!playback_) return;
    isWanted ? player_->Play() : player_->Pause();
    const PlayerState state = player_->State();
    if (state == PlayerState::Closed || state == PlayerState::Opening) OnStateChanged();  // the player says nothing now
}

void VideoPlayerFacet::TogglePlayPause() {
    const PlayerState state = State();
    const bool isBusy =
        state == PlayerState::Opening || state == PlayerState::Buffering || state == PlayerState::Playing;
    isBusy ? Pause() : Play();
}

void VideoPlayerFacet::Stop() {
    start_.End();
    if (!IsOver()) LogExceptionIfFaulted(EndPlaybackAsync(MediaStopReason::Stopped));
}

void VideoPlayerFacet::StepForward() {
    if (playback_) SeekTo(position_ + MediaPlayback::StepForwardInterval);
}
void VideoPlayerFacet::StepBack() {
    if (playback_) SeekTo(std::max(position_ - MediaPlayback::StepBackInterval, 0ms));
}

void VideoPlayerFacet::SeekTo(Time position) {
    if (!playback_ && !IsOver()) wantedPosition_ = position;
    if (!CanSeek() || position >= Duration()) return;
    position_ = position;
    if (stallWatch_) stallWatch_->OnSkipStarted();
    LogExceptionIfFaulted(player_->SeekAsync(position));
    emit changed();
}

/// Who chooses a volume wants to hear it, also from another device, which knows of no silence here.
void VideoPlayerFacet::SetVolume(double volume) {
    if (!player_) return;
    player_->SetVolume(volume);
    if (volume > 0) player_->SetMuted(false);
}

Async::Task<> VideoPlayerFacet::SetStreamIdsAsync(StreamSelectionClient::StreamIds ids, std::stop_token token) {
    const Data data = GetData();
    if (!data || !data->CanSetStreams() || !data->GetMedia())
        throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    const StreamSelectionClient client(data->GetMedia());
    const auto selected = client.GetSelectedStreamIds();
    const auto isSelected = [](const std::optional<int>& wanted, const std::optional<int>& present) {
        return !wanted || wanted == present;
    };
    if (isSelected(ids.video, selected.video) && isSelected(ids.audio, selected.audio) &&
        isSelected(ids.subtitle, selected.subtitle))
        co_return;
    if (const auto item = data->GetMedia()->Parent(); item && IsOnThisDevice(*item)) {
        const auto has = [&](TavuStreamType type, const std::optional<int>& id) {
            const bool isNone = id == TavuStream::NoStreamId && type == TavuStreamType::Subtitle;
            return !id || isNone || std::ranges::count(GetStreams(*data->GetMedia(), type), *id, &TavuStream::Id);
        };
        if (!isSelected(ids.video, selected.video) || !has(TavuStreamType::Audio, ids.audio) ||
            !has(TavuStreamType::Subtitle, ids.subtitle))
            throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
        if (ids.audio) co_await PlayStreamAsync(TavuStreamType::Audio, *ids.audio);
        if (ids.subtitle) co_await PlayStreamAsync(TavuStreamType::Subtitle, *ids.subtitle);
        co_return data->OnStreamsChanged();
    }
    bool isAccepted = false;
    try {
        isAccepted = co_await client.SelectStreamsAsync(ids, token);
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - {1} setting streams on item {2}: {3}", videoTag,
                         GetInnerExceptionChainText(std::current_exception()), data->GetItem()->AbsoluteUrl(),
                         failure.what());
        throw TavuErrorException(ToError(RemoteControlError::TavuMediaServerFailure));
    }
    if (!isAccepted) throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
    if (!data->GetItem()->IsMediaSynthesized()) co_await data->ReloadItemAsync(token);
    auto* events = EventManager::Current();
    if (ids.audio) emit events->itemStreamChanged(data->GetItem(), TavuStreamType::Audio, *ids.audio, true);
    if (ids.subtitle) emit events->itemStreamChanged(data->GetItem(), TavuStreamType::Subtitle, *ids.subtitle, true);
    Restart("streams", {});
}

void VideoPlayerFacet::ChangeQuality(VideoQualitySetting setting) {
    const Data data = GetData();
    if (!data) return;
    const VideoQuality* quality = VideoQuality::Find(setting);
    data->userSelectedVideoQuality = *quality;
    data->forceMediaDecision = {};  // what failed before may work now
    Preferences::Current()->SetVideoQuality(GetMediaLocation(*data->GetItem()), *quality);
    if (!data->IsPostPlayShowing()) Restart("quality", {});
}

Async::Task<> VideoPlayerFacet::ChangeStreamAsync(TavuStreamType type, int id) {
    const Data data = GetData();
    const Playback playback = playback_;
    if (!playback) co_return data->OnStreamsChanged();
    QString failure;
    try {
        co_return co_await PlayStreamAsync(type, id);
    } catch (const TavuException& refusal) {
        failure = refusal.what();
    }
    if (playback != playback_) co_return;
    data->OnStreamsChanged();
    co_await ShowSimpleDialogAsync(tr("Error"), failure, UntilNextPlayWish());
}

Async::Task<> VideoPlayerFacet::PlayStreamAsync(TavuStreamType type, int id) {
    const Playback playback = playback_;
    if (!playback) throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    const auto item = co_await ChooseStreamAsync(playback->choice.item, playback->choice.media, type, id);
    if (playback != playback_) co_return;
    const bool canGoOn = co_await CanGoOnAsync(playback, item);
    if (playback != playback_) co_return;
    if (!canGoOn) co_return Restart("streams", {});
    const PartDecision& decision = playback->Current().Decision();
    if (type == TavuStreamType::Audio) {
        player_->SelectAudioTrack(GetSelectedAudioTrack(decision));
    } else {
        player_->SelectSubtitles(GetSubtitlesInFile(decision));
        StartSubtitles();
    }
    GetData()->SetPartDecision(playback->Current().playback->decision);
    emit changed();
}

/// The files are played as they are with the new streams, too.
Async::Task<bool> VideoPlayerFacet::CanGoOnAsync(Playback playback, std::shared_ptr<TavuItem> item) {
    const auto isFile = [](const auto& part) { return part.Decision().directPlay; };
    if (!std::ranges::all_of(playback->parts, isFile)) co_return false;
    try {
        const auto planner = Async::Make<VideoPlaybackPlanner>(GetData());
        const MediaChoice choice = co_await planner->MakeMediaDecisionAsync(item, {}, {});
        const auto& parts = choice.parts;
        if (choice.media->Id() != playback->choice.media->Id() || parts.size() != playback->parts.size() ||
            !std::ranges::all_of(parts, &PartDecision::directPlay))
            co_return false;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            auto& plan = playback->parts[i].playback;
            const auto next = Async::Make<PartPlaybackQuality>(parts[i]);
            next->play = true;
            next->settings = plan->settings;
            next->serverMediaDecision = plan->serverMediaDecision;
            plan = next;
        }
        co_return true;
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - MDE threw {1}: {2}", videoTag, GetInnerExceptionChainText(std::current_exception()),
                         failure.what());
        co_return false;
    }
}

}  // namespace Tavu
