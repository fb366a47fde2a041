#include "PlayedFilm.h"

#include "VideoPlaybackPlanner.h"

#include <App/Pages/ServerReturn.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;
using Force = TimelineSenderManager::Force;

namespace {

/// A film that ends this much earlier than its duration says counts as complete.
constexpr auto EndTolerance = 10s;

/// What is left to play after a step beyond the end.
constexpr auto LastMoment = 1s;

/// After this many failures, a server that is there but sends no conversion of a film cannot read the file.
constexpr int FailuresOfABadFile = 2;

/// Waits for the last timeline, because the server would store its position after this, and resume in the credits.
Async::Task<> SetWatchedAfterAsync(Async::Task<> lastTimeline, std::shared_ptr<TavuItem> item) {
    const qint64 user = TavuServerManager::Current()->MyTavuAccount().id;
    co_await lastTimeline.Ended();
    co_await SetItemWatchedAsync(item, true, user);
}

/// Waits for a server that may be away for a moment. False when it has not come back within `RetryPeriod`.
Async::Task<bool> WaitUntilReachableAsync(QString serverId, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    if (!server || co_await server->IsReachableAsync(token)) co_return true;
    Async::Scope patience(token);
    patience.EndAfter(RetryPeriod);
    co_await ServerReturn::WaitAsync(server, patience.Token()).Ended();
    Async::ThrowIfCanceled(token);
    co_return co_await server->IsReachableAsync(token);  // it may have come back since it was last tested
}

/// Without its disk, a copy on this device looks like a damaged file to the player.
Async::Task<bool> HasLostDiskAsync(std::shared_ptr<TavuItem> played) {
    if (!IsLocallySyncedItem(*played)) co_return false;
    const auto isThere = [storage = SyncStorage::Current()] { return storage->IsDiskThere(); };
    co_return !co_await Async::RunInBackground(isThere, Async::DiskPool());
}

}  // namespace

// The start, up to the first picture.

void PlayedFilm::Start() {
    const std::stop_token start = next_.Begin();
    LogExceptionIfFaulted(ShowOpeningWhenSlowAsync(start));
    LogExceptionIfFaulted(StartAsync({}, start));
}

/// Once a part opens, `PlayedPart` shows the messages.
Async::Task<> PlayedFilm::ShowOpeningWhenSlowAsync(std::stop_token start) {
    co_await Async::Clock::Current().DelayAsync(LongestQuietStart, start);
    if (session_ || IsOver()) co_return;
    screen_.data->SetModelessMessage(Async::Make<ModelessMessageDataSource>(MessageType::Information, tr("Opening…")));
}

Async::Task<> PlayedFilm::StartAsync(ServerDecision serverDecision, std::stop_token token) {
    const auto& data = screen_.data;
    if (!data->IsDataLoaded()) co_return;
    const auto* reports = TimelineSenderManager::Current();
    if (!reports) co_return;                 // the application is closing
    const auto kept = reports->KeepAlive();  // or it would go before the page when the application closes
    stopReason_ = MediaStopReason::NotStopped;
    isBeingLeft_ = false;
    data->SetModelessMessage({});
    if (!data->GetItem()->IsVideoItem()) {
        Invariant::Assert(false, "a video");
        co_return Close(MediaStopReason::Failure);
    }
    std::shared_ptr<VideoPlayback> playback;
    std::optional<VideoRefusal> refusal;
    try {
        const auto planner = Async::Make<VideoPlaybackPlanner>(data, place_);
        playback = co_await planner->PrepareAsync(std::move(serverDecision), token);
    } catch (const VideoRefusal& reason) {
        refusal = reason;
    }
    Async::ThrowIfCanceled(token);  // an answer that had arrived before the cancellation is still delivered
    if (refusal) {
        // Without its server, nothing else is known about the file.
        const auto server = TavuServerManager::Current()->FindServer(data->GetItem()->ServerId());
        const bool isAway = server && !co_await server->IsReachableAsync(token);
        Async::ThrowIfCanceled(token);
        if (isAway) co_return WaitForServer(server->id, {PlayerError::Cause::ServerNotFound});
        co_await ShowFailureAsync(refusal->title, refusal->what(), token);
        co_return Close(MediaStopReason::Failure);
    }
    if (playback->parts.empty()) co_return emit over(Next::Back);
    session_.emplace(playback, Token());
    data->SetModelessMessage({});
    OpenPart(playback->startPosition);
    if (!timeline_) {  // from now on the server receives timelines of this film
        const auto& item = data->GetItem();
        const auto& played = playback->choice.item;
        const bool isCopy = played != item && IsLocallySyncedItem(*played);
        timeline_ = TimelineSenderManager::Current()->AddContext(item, isCopy ? played : nullptr);
    }
    if (const auto position = std::exchange(wantedPosition_, {})) SeekTo(*position);
    emit opening();
}

void PlayedFilm::Restart(const QString& reason, ServerDecision serverDecision) {
    // The user is leaving this film, or it is over.
    if (isBeingLeft_ || (IsOver() && stopReason_ != MediaStopReason::Failure)) return;
    videoLog.Debug("Restarting video playback (reason: {0})", reason);
    const auto end = EndAsync(MediaStopReason::Restart);
    restartReason_ = reason;
    const std::stop_token start = next_.Begin();
    LogExceptionIfFaulted(ShowOpeningWhenSlowAsync(start));
    LogExceptionIfFaulted(RestartAsync(end, std::move(serverDecision), start));
}

Async::Task<> PlayedFilm::RestartAsync(Async::Task<> end, ServerDecision serverDecision, std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(screen_.data->GetItem()->ServerId());
    const bool isAway = server && server->IsUnavailable();  // then nobody confirms the end
    if (!isAway) co_await end.Ended();
    Async::ThrowIfCanceled(token);
    co_await StartAsync(std::move(serverDecision), token);
}

void PlayedFilm::OpenPart(Time position) {
    const auto& playback = session_->playback;
    const std::shared_ptr<PartPlaybackContext> context(playback, &playback->Current());
    part_ = Async::Make<PlayedPart>(screen_, context, GetStartPosition(position, context->duration), IsPlayWanted());
    connect(part_.get(), &PlayedPart::opened, this, &PlayedFilm::OnOpened);
    connect(part_.get(), &PlayedPart::started, this, &PlayedFilm::OnStarted);
    connect(part_.get(), &PlayedPart::stateChanged, this, &PlayedFilm::OnStateChanged);
    connect(part_.get(), &PlayedPart::positionChanged, this, &PlayedFilm::OnPositionChanged);
    connect(part_.get(), &PlayedPart::ended, this, &PlayedFilm::OnEnded);
    connect(part_.get(), &PlayedPart::failed, this, &PlayedFilm::OnFailed);
    connect(part_.get(), &PlayedPart::stalled, this, [this] {
        if (session_->termination) return Close(MediaStopReason::Terminated);
        if (rescue_ && !rescue_->IsDone()) return;
        rescue_ = OnStalledAsync(part_->Token());
        LogExceptionIfFaulted(*rescue_);
    });
    part_->Open();
    emit changed();
}

Async::Task<> PlayedFilm::GoToPartAsync(VideoPlace place, std::stop_token) {
    VideoPlayback& playback = *session_->playback;
    if (place.part == playback.current + 1) videoLog.Crumb(TavuEventLevel::Info, "Going to next playlist item");
    else videoLog.Crumb(TavuEventLevel::Info, "Going to playlist item {0}", place.part);
    const PartPlaybackContext over = playback.Current();
    part_.reset();
    place_ = place;
    playback.current = place.part;
    screen_.player->Stop();
    screen_.data->SetModelessMessage({});
    hasPlayed_ = false;
    co_await StopConversionAsync(over);  // the other part has the same session
    OpenPart(place.position);
}

void PlayedFilm::GoToNextPart(Time position) {
    const VideoPlayback& playback = *session_->playback;
    LogExceptionIfFaulted(
        GoToPartAsync({playback.choice.media->Id(), playback.current + 1, position}, session_->scope.Token()));
}

// During playback.

PlayerState PlayedFilm::State() const {
    const PlayerState state = part_ ? part_->State() : screen_.player->State();
    // Between two files the player has stopped, but the film goes on.
    const bool isBetween = state == PlayerState::Stopped && session_ && stopReason_ == MediaStopReason::NotStopped &&
                           !(part_ && Playback()->IsLastPart());
    if (!isBetween) return state;
    return IsPlayWanted() ? PlayerState::Opening : PlayerState::Paused;
}

void PlayedFilm::OnOpened() {
    const Time duration = Playback()->Current().duration;
    // The duration that the server gave may have been too long.
    if (const Time position = part_->Position(); duration > 0ms && position >= duration) {
        if (Playback()->IsLastPart()) return OpenPart(std::max(duration - ShortestRemainder, 0ms));
        return GoToNextPart(position - duration);
    }
    LogExceptionIfFaulted(LoadPlaybackDetailsAsync(part_->Token()));
    emit changed();
}

Async::Task<> PlayedFilm::LoadPlaybackDetailsAsync(std::stop_token token) {
    VideoPlayback& playback = *session_->playback;
    co_await screen_.data->OnPartOpenedAsync(playback.Current().client, playback.Duration(), token);
    if (!std::exchange(playback.isReported, true)) metrics_.ReportItemStart(*screen_.data, playback, restartReason_);
    restartReason_ = {};
}

void PlayedFilm::OnStarted() {
    isStarted_ = hasPlayed_ = true;
    emit changed();
}

void PlayedFilm::OnStateChanged() {
    const PlayerState state = part_->State();
    metrics_.SetPlaying(state == PlayerState::Playing);
    if (timeline_ && state == PlayerState::Playing) timeline_->SetIsPaused(false);
    if (timeline_ && state == PlayerState::Paused) timeline_->SetIsPaused(true);
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::No, Token()));
    emit changed();
}

void PlayedFilm::OnPositionChanged() {
    if (const Time inFilm = Playback()->ToPositionInItem(part_->Position()); inFilm > 0ms) {
        screen_.data->initialPosition = inFilm;
        screen_.data->SetViewOffset(inFilm);
    }
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::No, Token()));
}

void PlayedFilm::OnEnded() {
    const VideoPlayback& playback = *session_->playback;
    const Time position = part_->Position(), duration = playback.Current().duration;
    videoLog.Debug("Media ended ({0})", playback.ToPositionInItem(position).count());
    const bool isCutOff = position + EndTolerance < duration;
    // A stream of unknown length also ends when its connection is lost.
    if (isCutOff && screen_.player->Duration() == 0ms) return OnFailed({PlayerError::Cause::ConnectionLost});
    const bool isLast = playback.IsLastPart();
    const bool isSeen = isLast ? playback.IsWatchedAt(position) : position >= duration * 0.9;
    if (isCutOff && !isSeen) return LogExceptionIfFaulted(OnCutOffAsync(part_->Token()));
    if (isLast) Close(MediaStopReason::Completed);
    else GoToNextPart(0ms);
}

// Failures.

void PlayedFilm::OnFailed(const PlayerError& error) { LogExceptionIfFaulted(OnFailedAsync(error, part_->Token())); }

/// The file itself is incomplete, so it would end there again.
Async::Task<> PlayedFilm::OnCutOffAsync(std::stop_token token) {
    const bool isDiskLost = co_await HasLostDiskAsync(Playback()->choice.item);
    Async::ThrowIfCanceled(token);
    if (!isDiskLost && co_await TryOtherFileAsync(token)) co_return;
    DeclareFailure(isDiskLost ? Explain({PlayerError::Cause::DiskMissing}) : tr("The file ends early"));
}

/// Goes on with the copy on this device while the server of the film is away, or with the file on the server when the
/// copy can't be played. False when there is no such other file.
Async::Task<bool> PlayedFilm::TryOtherFileAsync(std::stop_token token) {
    auto& data = *screen_.data;
    const auto item = data.GetItem();
    if (IsOnThisDevice(*item) || data.isCopyDamaged) co_return false;
    const bool isCopy = IsOnThisDevice(*Playback()->choice.item);
    const auto server = TavuServerManager::Current()->FindServer(item->ServerId());
    const bool isThere = isCopy ? server && !data.IsMediaSelectedByUser() && co_await server->IsReachableAsync(token)
                                : bool(co_await FindCopiesWithoutServerAsync(item->ServerId(), item->Address(), token));
    Async::ThrowIfCanceled(token);
    if (!isThere) co_return false;
    if (isCopy) videoLog.Error("The copy of {0} cannot be played", item->GetTitle());
    timeline_.reset();  // the next one belongs to the other file; a copy keeps the position until the server is back
    data.isCopyDamaged = isCopy;
    data.forceMediaDecision = {};
    Restart(isCopy ? QString() : "server is away");
    co_return true;
}

/// The player waits for a minute for data from a server that has disappeared, even when that is back. `token` is the
/// token of the part.
Async::Task<> PlayedFilm::OnStalledAsync(std::stop_token token) {
    const auto client = Playback()->Current().client;
    const auto server = client ? TavuServerManager::Current()->FindServer(client->DeviceId()) : nullptr;
    const ServerReturn back(server, token);  // it may be back before the questions below are answered
    if (!server || server->IsSelf()) co_return;
    const double arrived = screen_.player->BufferingProgress();
    const bool isThere = co_await server->IsReachableAsync(token);
    Async::ThrowIfCanceled(token);
    if (isThere && !back.HasHappened()) co_return;  // it is only slow
    if (!isThere && co_await TryOtherFileAsync(token)) co_return;
    if (screen_.player->State() == PlayerState::Opening) co_return;  // `PlayedPart` limits the time for that
    if (!isThere) co_await ServerReturn::WaitAsync(server, token);
    const bool isWaiting = screen_.player->State() != PlayerState::Playing;
    if (isWaiting && screen_.player->BufferingProgress() <= arrived) Restart("server is back");
}

/// `token` is the token of the part.
Async::Task<> PlayedFilm::OnFailedAsync(PlayerError error, std::stop_token token) {
    if (co_await HasLostDiskAsync(Playback()->choice.item)) error = {PlayerError::Cause::DiskMissing};
    Async::ThrowIfCanceled(token);
    if (error.cause != PlayerError::Cause::DiskMissing && co_await TryOtherFileAsync(token)) co_return;
    const PartPlaybackContext part = Playback()->Current();
    const Time place = Playback()->ToPositionInItem(part_->Position());
    const auto server = part.client ? part.client->Server() : nullptr;
    // To the player, a conversion that does not arrive is a lost connection.
    const bool isFileInDoubt = error.IsAboutConnection() && !part.Decision().directPlay && !hasPlayed_ && failures_ &&
                               failures_->Count() >= FailuresOfABadFile;
    if (isFileInDoubt && server) {
        const auto known = TavuServerManager::Current()->FindServer(server->id);
        if (known && co_await known->IsReachableAsync(token)) error = {PlayerError::Cause::Damaged};
        Async::ThrowIfCanceled(token);
    }
    if (!failures_) failures_.emplace();
    const auto avoided =
        failures_->GetWaysToAvoid(error, place, part.Decision().directPlay, screen_.data->forceMediaDecision);
    videoLog.Error("Video playback failed: {0} (failure #{1}) - State: {2}", error.Message(), failures_->Count(),
                   EnumName(screen_.player->State()));
    if (server && server->IsVersionOrGreater(ServerKnowledge::StreamingDecisionVersion)) {
        // The server may have ended the session. Then its answer to a timeline says so, and why.
        co_await TimelineSenderManager::Current()->TrySendTimelineAsync(Force::Yes, {});
        // It may have started or failed since.
        if (error.cause == PlayerError::Cause::Late && screen_.player->State() != PlayerState::Opening) co_return;
        if (session_->termination) co_return Close(MediaStopReason::Terminated);
    }
    ReportPlaybackFailure(*Playback()->choice.media, error.Message());
    if (AppLifetimeStatus::Current()->IsSuspending() || !avoided) co_return DeclareFailure(Explain(error));
    if (server && error.cause != PlayerError::Cause::Damaged && !co_await WaitUntilReachableAsync(server->id, token))
        co_return WaitForServer(server->id, error);
    if (failures_->IsServersFault()) co_await Async::Clock::Current().DelayAsync(RetryInterval, token);
    screen_.data->forceMediaDecision = *avoided;
    Restart({}, part.playback->serverMediaDecision);
}

QString PlayedFilm::Explain(const PlayerError& error) const {
    const auto server = TavuServerManager::Current()->FindServer(screen_.data->GetItem()->ServerId());
    return error.Reason(server ? server->name : QString(), hasPlayed_);
}

/// Shows why the film does not play, and starts it when the server is back.
void PlayedFilm::WaitForServer(QString serverId, const PlayerError& error) {
    DeclareFailure(Explain(error));
    LogExceptionIfFaulted(StartWhenBackAsync(std::move(serverId), next_.Begin()));
}

/// Waits as long as the page is open, unless the user does something else.
Async::Task<> PlayedFilm::StartWhenBackAsync(QString serverId, std::stop_token token) {
    co_await ServerReturn::WaitAsync(TavuServerManager::Current()->FindServer(serverId), token);
    if (!AppLifetimeStatus::Current()->IsSuspending()) Start();
}

void PlayedFilm::DeclareFailure(const QString& reason) {
    screen_.data->SetVideoPlayerStatus(reason);  // controllers show it
    const auto timeline = timeline_;             // kept until the server has been told of the failure, too
    LogExceptionIfFaulted(EndAsync(MediaStopReason::Failure));
    screen_.data->SetModelessMessage(
        Async::Make<ModelessMessageDataSource>(MessageType::Error, tr("The video failed to play\n\n%1").arg(reason)));
    screen_.data->forceMediaDecision = {};  // when the user tries again, the server may have been repaired
    failures_.reset();
    LogExceptionIfFaulted(TimelineSenderManager::Current()->TrySendTimelineAsync(Force::Yes, Token()));
    emit changed();
}

Async::Task<> PlayedFilm::ShowFailureAsync(QString title, QString text, std::stop_token token) {
    screen_.data->SetVideoPlayerStatus(text);
    LogExceptionIfFaulted(EndAsync(MediaStopReason::Failure));
    co_await ShowSimpleDialogAsync(title, text, token);
}

// The orders of the server.

void PlayedFilm::OnServerAnswered(const std::shared_ptr<TavuContainer>& answer) {
    const auto client = session_ ? Playback()->Current().client : nullptr;
    if (!client || !IsSupported(client->Connection(), ConnectionCapability::StreamingDecision)) return;
    const ServerMediaDecision decision(answer);
    const auto order = orders_.Read(decision, *Playback(), screen_.player->State());
    if (const auto* wanted = std::get_if<ServerMediaDecision>(&order)) return Restart("timeline", *wanted);
    const bool isConverted = !Playback()->Current().Decision().directPlay;
    const bool isFollowed = decision.HasDecisionPart();  // the film already follows this decision
    if (isConverted && !isFollowed && !answer->Children().empty())
        screen_.data->UpdateTranscodeSessionFromContainer(*answer);
    const auto* termination = std::get_if<ServerTermination>(&order);
    if (!termination) return;
    if (session_->termination)
        return videoLog.Verbose(
            "Ignoring received termination order ({0}), since we're already in the process of terminating playback",
            termination->code);
    videoLog.Error("Session terminated by server with code {0}. Reason: {1}", termination->code, termination->reason);
    session_->termination = *termination;
    LogExceptionIfFaulted(ShowOrderAsync(termination->reason, session_->scope.Token()));
}

Async::Task<> PlayedFilm::ShowOrderAsync(QString text, std::stop_token token) {
    const auto message = Async::Make<ModelessMessageDataSource>(MessageType::Error, text);
    screen_.data->SetModelessMessage(message);
    co_await Async::Clock::Current().DelayAsync(ModelessMessageDuration::Medium, token);
    if (screen_.data->ModelessMessage() == message.get()) screen_.data->SetModelessMessage({});
}

// The commands of the user.

void PlayedFilm::SetPlayWanted(bool isWanted) {
    isPlayWanted_ = isWanted;
    if (isWanted) isBeingLeft_ = false;
    if (part_) part_->SetPlayWanted(isWanted);
}

void PlayedFilm::Stop() {
    next_.End();
    if (!IsOver()) LogExceptionIfFaulted(EndAsync(MediaStopReason::Stopped));
}

void PlayedFilm::SeekTo(const PlayerOrder::SeekTo& order) {
    if (!session_ && !IsOver()) wantedPosition_ = order;
    if (!CanSeek()) return;
    const bool isInPart =
        order.origin == PlayerOrder::SeekTo::Origin::Part && order.position < Playback()->Current().duration;
    SeekInFilm(isInPart ? Playback()->ToPositionInItem(order.position) : order.position);
}

/// A step beyond the end leads to the last moment of the film, which then ends as usual.
void PlayedFilm::StepBy(Time distance) {
    const Time last = std::max(Position(), Duration() - LastMoment);
    if (CanSeek()) SeekInFilm(std::clamp(Position() + distance, 0ms, last));
}

/// Does nothing for a position behind the end.
void PlayedFilm::SeekInFilm(Time position) {
    const auto place = Playback()->Find(position);
    if (!place) return;
    if (place->part != Playback()->current)
        return LogExceptionIfFaulted(GoToPartAsync(*place, session_->scope.Token()));
    part_->SeekTo(place->position);
    emit changed();
}

Async::Task<> PlayedFilm::SelectStreamAsync(TavuStreamType type, int id) {
    const auto playback = session_ ? session_->playback : nullptr;  // null while it restarts
    const auto media = playback ? playback->choice.media : screen_.data->GetMedia();
    const auto before = media ? media->Parent() : nullptr;
    if (IsOver() || !before) throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    const auto item = co_await ChooseStreamAsync(before, media, type, id);
    Async::ThrowIfCanceled(Token());
    if (IsOver()) co_return;
    // A start that began meanwhile may use the previous stream.
    if (!playback || Playback() != playback.get()) co_return Restart("streams");
    const std::stop_token token = session_->scope.Token();
    const bool canGoOn = co_await Async::Make<VideoPlaybackPlanner>(screen_.data)->CanGoOnAsync(playback, item, token);
    Async::ThrowIfCanceled(token);
    if (!canGoOn) co_return Restart("streams");
    if (part_) part_->SwitchStream(type);
    screen_.data->SetPartDecision(playback->Current().playback->decision);
    LogExceptionIfFaulted(LoadPlaybackDetailsAsync(token));
    emit changed();
}

// The end.

bool PlayedFilm::IsOver() const {
    using enum MediaStopReason;
    return stopReason_ == Completed || stopReason_ == Failure || stopReason_ == Stopped || stopReason_ == Terminated;
}

Async::Task<> PlayedFilm::EndAsync(MediaStopReason reason) {
    if (!session_ && stopReason_ == reason) co_return;
    stopReason_ = reason;
    screen_.data->SetModelessMessage({});
    auto* reports = TimelineSenderManager::Current();
    // The server has known of the film since it opened, and ends its conversion only after a timeline that says
    // "stopped".
    const bool isLeft = reason != MediaStopReason::Restart && reason != MediaStopReason::Failure;
    const bool isToldOf = session_ && (isStarted_ || (isLeft && timeline_ && reports));
    if (!isToldOf && reports) reports->SendToControllers(Force::No);  // they wait for news of the film
    if (!session_) co_return emit changed();
    wasSuccessful_ = isStarted_ && reason != MediaStopReason::Failure && !(part_ && part_->HasStalled());
    place_ = {Playback()->choice.media->Id(), Playback()->current, PositionInPart()};
    lastPosition_ = Position();
    lastDuration_ = Duration();
    const PartPlaybackContext part = Playback()->Current();
    part_.reset();
    metrics_.SetPlaying(false);
    screen_.player->Stop();

    std::optional<Async::Task<>> told;
    if (isToldOf) told = reports->TrySendTimelineAsync(Force::Yes, {});
    if (isStarted_ && reason != MediaStopReason::Restart) {
        UpdateWatchState(*told);
        metrics_.ReportItemEnd(*screen_.data, part.Decision(), reason);
    }
    if (reason != MediaStopReason::Restart) {
        timeline_.reset();  // or the next page would fill the timelines of this film
        isStarted_ = false;
    }
    session_.reset();
    screen_.data->videoTranscodeSessionId.clear();
    emit changed();

    const auto silence = screen_.subtitles->StopAsync();
    co_await StopConversionAsync(part);
    co_await silence.Ended();
    if (told) co_await told->Ended();
}

void PlayedFilm::UpdateWatchState(const Async::Task<>& lastTimeline) {
    const auto& item = screen_.data->GetItem();
    const Time inFilm = Playback()->ToPositionInItem(place_->position);
    if (stopReason_ == MediaStopReason::Completed || Playback()->IsWatchedAt(place_->position)) {
        screen_.data->SetViewOffset(0ms);
        LogExceptionIfFaulted(SetWatchedAfterAsync(lastTimeline, item));
    } else if (inFilm >= ShortestView) {
        auto* events = EventManager::Current();
        emit events->itemViewed(item, inFilm);
    }
}

void PlayedFilm::Close(MediaStopReason reason) {
    const auto termination = session_ ? session_->termination : std::nullopt;
    if (termination) termination->TellUnlessShown(*screen_.data);
    LogExceptionIfFaulted(EndAsync(reason));
    emit over(termination ? Next::WhenChosen : Next::PostPlay);
}

}  // namespace Tavu
