#include "VideoPlayerFacet.h"

#include <Foundation/Library/StreamSelection.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/ItemQueries.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// A server ends what nobody asks for.
constexpr auto PingInterval = 30s;
constexpr auto BufferingTimelineInterval = 5s;
/// A server may think again, but people want to see something in between.
constexpr auto DecisionInterval = 1min;

TimelineState ToTimelineState(PlayerState state) {
    switch (state) {
        case PlayerState::Playing: return TimelineState::Playing;
        case PlayerState::Paused: return TimelineState::Paused;
        case PlayerState::Opening:
        case PlayerState::Buffering: return TimelineState::Buffering;
        default: return TimelineState::Stopped;
    }
}

std::optional<int> GetSelectedId(const PartDecision& decision, TavuStreamType type) {
    const auto stream = decision.part->GetSelectedStream(type);
    return stream ? std::optional(stream->Id()) : std::nullopt;
}

Async::Task<> TrySendAsync(TavuClient::Pointer client, QString address, const char* what, std::stop_token token) {
    try {
        co_await client->GetAsync(address, token);
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - {1} transcode to {2} failed with {3}: {4}", videoTag, what, address,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

}  // namespace

// Conversions.

void VideoPlayerFacet::StartSubtitles() {
    const PartPlaybackContext& part = playback_->Current();
    subtitles_->Start(part.playback, part.sessionId, part.streamOffset);
    const auto stream = part.Decision().part->GetSelectedStream(TavuStreamType::Subtitle);
    if (stream && !stream->Has("index") && IsLocallySyncedItem(*part.Decision().item))
        LogExceptionIfFaulted(StartSubtitlesBesideAsync(stream, part_->Token()));
}

/// Those in a file of their own, which was taken along where the server gives it away. Else it can send them while it
/// is there.
Async::Task<> VideoPlayerFacet::StartSubtitlesBesideAsync(std::shared_ptr<TavuStream> stream, std::stop_token token) {
    const int id = stream->Id();
    const auto isWanted = [this, id] {  // still
        const auto selected = playback_->Current().Decision().part->GetSelectedStream(TavuStreamType::Subtitle);
        return selected && selected->Id() == id;
    };
    if (const QString path = stream->Get("key"); IsServerPath(path)) {
        const auto file = co_await Async::RunInBackground(
            [path, storage = SyncStorage::Current()] { return storage->TryGetFile(path); });
        Async::ThrowIfCanceled(token);
        if (!isWanted()) co_return;
        if (file) co_return player_->ShowSubtitles(*file);
    }
    const auto copy = playback_->Current().playback->decision;
    const auto original = ExtractOriginalPath(copy->item->Address());
    const auto client = original ? TavuClient::FromServer(original->serverId) : nullptr;
    if (!client) co_return;
    const auto container = co_await client->GetContainerAsync(original->path, token);
    auto item = container->Children().empty() ? nullptr : container->Children().front();
    auto media = item ? FindMediaWithStream(*item, TavuStreamType::Subtitle, id) : nullptr;
    if (!media) co_return;
    item = co_await SelectStreamAsync(item, media, TavuStreamType::Subtitle, id, token);  // it sends what is selected
    Async::ThrowIfCanceled(token);  // the film may have ended meanwhile
    media = FindMediaWithStream(*item, TavuStreamType::Subtitle, id);
    if (!isWanted() || !media || copy->partIndex >= std::ssize(media->Parts())) co_return;
    const auto decision = std::make_shared<PartDecision>(media->Parts()[std::size_t(copy->partIndex)], copy->partIndex);
    decision->directPlay = true;
    decision->subtitles = SubtitleDecision::Sidecar;
    subtitles_->Start(Async::Make<PartPlaybackQuality>(decision), {}, {});
}

Async::Task<> VideoPlayerFacet::PingWhilePausedAsync(PartPlaybackContext part, std::stop_token token) {
    using namespace UniversalTranscode;
    while (true) {
        co_await Async::Clock::Current().DelayAsync(PingInterval, token);
        if (!part.sessionId.isEmpty())
            co_await TrySendAsync(part.client, GetVideoPingTranscodeAddress(part.sessionId), "Ping", token);
        if (const QString session = subtitles_->StandaloneSession(); !session.isEmpty())
            co_await TrySendAsync(subtitles_->StandaloneServer(), GetSubtitlesPingTranscodeAddress(session), "Ping",
                                  token);
    }
}

Async::Task<> VideoPlayerFacet::StopTranscodeSessionAsync(PartPlaybackContext part) {
    if (part.sessionId.isEmpty()) co_return;
    TavuTrace::Debug("[{0}] - Stopping transcode session {1}", videoTag, part.sessionId);
    co_await TrySendAsync(part.client, UniversalTranscode::GetVideoStopTranscodeAddress(part.sessionId), "Stop", {});
}

// Timelines.

Async::Task<> VideoPlayerFacet::TellWhileBufferingAsync(std::stop_token token) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(BufferingTimelineInterval, token);
        co_await TimelineSenderManager::Current()->TrySendTimelineAsync(TimelineSenderManager::Force::No, token);
    }
}

/// Some servers say the same with every answer, and one may be about what played before.
bool VideoPlayerFacet::IsNews(const ServerMediaDecision& decision) const {
    const auto& media = decision.GetDecisionItem()->Media();
    if (media.size() != 1 || !std::ranges::count(playback_->choice.item->Media(), media.front()->Id(), &TavuMedia::Id))
        return false;
    if (!decision_) return true;
    const auto facts = [](const ServerMediaDecision& one) {
        return std::tuple(one.GetDecisionMedia()->Id(), one.GeneralDecision().code, one.DirectPlayDecision().code,
                          one.GetAvailableBandwidth());
    };
    return facts(decision) != facts(*decision_) && Async::Clock::Current().Uptime() - decidedAt_ > DecisionInterval;
}

void VideoPlayerFacet::OnServerAnswered(const std::shared_ptr<TavuContainer>& answer) {
    const auto client = playback_ ? playback_->Current().client : nullptr;
    if (!client || !IsSupported(client->Connection(), ConnectionCapability::StreamingDecision)) return;
    // Before a part is there, this may still be about the one before.
    const bool isBetween = player_->State() == PlayerState::Opening || player_->State() == PlayerState::Stopped;
    const ServerMediaDecision decision(answer);
    if (decision.HasDecisionPart()) {
        if (isBetween || !IsNews(decision)) return;
        decision.Dump();
        decision_ = decision;
        decidedAt_ = Async::Clock::Current().Uptime();
        return Restart("timeline", decision);
    }
    const bool isConverted = !playback_->Current().Decision().directPlay;
    if (isConverted && !answer->Children().empty()) GetData()->UpdateTranscodeSessionFromContainer(*answer);
    if (!decision.IsTerminationRequested()) return;
    const auto [code, text] = decision.Termination();
    if (isBetween && code == TavuServerDecisionInfo::SessionDoesNotExistOrTimedOut) return;
    if (termination_) {
        TavuTrace::Verbose(
            "[{0}] - Ignoring received termination order ({1}), since we're already in the process of terminating "
            "playback",
            videoTag, code.value_or(0));
        return;
    }
    TavuTrace::Error("[{0}] - Session terminated by server with code {1}. Reason: {2}", videoTag, code.value_or(0),
                     text);
    termination_ = {text, Async::Clock::Current().Uptime()};
    ShowModelessMessage(text);
}

std::optional<TimelineData> VideoPlayerFacet::GetMediaTimelineData(TimelineDataTargets targets) const {
    const Data data = GetData();
    const bool isForController = targets.testFlag(TimelineDataTarget::Controller);
    const bool hasFailed = !playback_ && stopReason_ == MediaStopReason::Failure;
    const bool isComing = !IsOver() && isForController;
    if (!data || !data->IsDataLoaded() || !player_ || (!playback_ && !hasFailed && !isComing)) return {};
    const PlayerState state = player_->State();
    const bool isOver = stopReason_ > MediaStopReason::NotStopped;

    TimelineData timeline = TimelineData::FromItem(data->GetItem());
    timeline.type = data->ContextualMediaType();
    timeline.itemType = MediaType::Video;
    timeline.playState = isOver ? TimelineState::Stopped : ToTimelineState(State());
    // Controllers would leave between two videos. Servers end what they did for the one before.
    if (isComing && timeline.playState != TimelineState::Playing)
        timeline.playState = State() == PlayerState::Paused ? TimelineState::Paused : TimelineState::Buffering;
    timeline.volume = player_->Volume();
    timeline.controllable = PlayerControl::Volume;
    // The current queue has the newest version, unless it belongs to what plays next.
    const auto current = ApplicationPlayQueueManager::Current()->GetPlayQueue(data->ContextualMediaType());
    const auto& own = data->GetPlayQueue();
    if (const auto& queue = current && own && current->IsSameAs(*own) ? current : own) {
        const auto entry = data->GetItem()->PlayQueueItemId();
        timeline.containerKey = queue->OriginatingContainerAddress();
        timeline.playQueueId = queue->Id();
        timeline.playQueueItemId = entry ? entry : queue->SelectedItemId();
        timeline.playQueueVersion = queue->Version();
    }
    const bool isFilmBroken = failure_ && !failure_->isServersFault && state == PlayerState::Closed;
    if (hasFailed || (isFilmBroken && !isComing && !isOver)) {
        const TavuError error = ToError(RemoteControlError::VideoPlaybackFailed);
        timeline.playState = TimelineState::Error;
        timeline.code = error.errorCode;
        timeline.status = data->VideoPlayerStatus();
    }
    if (!playback_) return timeline;
    const PartPlaybackContext& part = playback_->Current();
    const PartDecision& decision = part.Decision();
    // Servers resume in the whole film, controllers see the part that plays.
    if (!isForController) {
        timeline.position = playback_->ToPositionInItem(position_);
        timeline.duration = playback_->Duration();
        return timeline;
    }
    timeline.position = position_;
    timeline.duration = part.duration;
    if (data->GetItem()->Media().size() > 1) timeline.mediaIndex = GetMediaIndex(*playback_->choice.media);
    if (playback_->parts.size() > 1) {
        timeline.partIndex = decision.partIndex;
        timeline.partCount = int(playback_->parts.size());
    }
    if (isOver || state == PlayerState::Closed || state == PlayerState::Stopped) return timeline;
    timeline.videoStreamId = GetSelectedId(decision, TavuStreamType::Video);
    timeline.audioStreamId = GetSelectedId(decision, TavuStreamType::Audio);
    timeline.subtitleStreamId = GetSelectedId(decision, TavuStreamType::Subtitle);
    using enum PlayerControl;
    PlayerControllable controllable = Volume | Stop | PlayPause;
    controllable.setFlag(SeekTo, CanSeek());
    controllable.setFlag(StepBack, CanSeek());
    controllable.setFlag(StepForward, CanSeek());
    controllable.setFlag(SkipNext, CanSkipNext());
    controllable.setFlag(SkipPrevious, CanSkipPrevious());
    if (data->CanSetStreams()) {
        controllable.setFlag(VideoStream, decision.part->GetStreamCount(TavuStreamType::Video) > 1);
        controllable.setFlag(AudioStream, decision.part->GetStreamCount(TavuStreamType::Audio) > 1);
        controllable.setFlag(SubtitleStream, decision.part->GetStreamCount(TavuStreamType::Subtitle) > 0);
    }
    timeline.controllable = controllable;
    timeline.seekRange = {{}, part.duration};
    return timeline;
}

}  // namespace Tavu
