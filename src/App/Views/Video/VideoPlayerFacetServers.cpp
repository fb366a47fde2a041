#include "VideoPlayerFacet.h"

#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Devices/ConnectionRules.h>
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
}

Async::Task<> VideoPlayerFacet::PingWhilePausedAsync(PartPlaybackContext part, std::stop_token token) {
    using namespace UniversalTranscode;
    while (true) {
        co_await Async::Clock::Current().DelayAsync(PingInterval, token);
        if (!part.sessionId.isEmpty())
            co_await TrySendAsync(part.client, GetVideoPingTranscodeAddress(part.sessionId), "Ping", token);
        if (const QString session = subtitles_->StandaloneSession(); !session.isEmpty())
            co_await TrySendAsync(part.client, GetSubtitlesPingTranscodeAddress(session), "Ping", token);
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

void VideoPlayerFacet::OnServerAnswered(const std::shared_ptr<TavuContainer>& answer) {
    const auto client = playback_ ? playback_->Current().client : nullptr;
    if (!client || !IsSupported(client->Connection(), ConnectionCapability::StreamingDecision)) return;
    const ServerMediaDecision decision(answer);
    if (decision.HasDecisionPart()) {
        decision.Dump();
        return Restart("timeline", decision);
    }
    if (!decision.IsTerminationRequested()) return;
    const auto [code, text] = decision.Termination();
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
    if (!playback_ || !data || !player_) return {};
    const PartPlaybackContext& part = playback_->Current();
    const PartDecision& decision = part.Decision();
    const PlayerState state = player_->State();
    const bool isOver = stopReason_ > MediaStopReason::NotStopped;

    TimelineData timeline = TimelineData::FromItem(data->GetItem());
    timeline.type = data->ContextualMediaType();
    timeline.itemType = MediaType::Video;
    timeline.playState = isOver ? TimelineState::Stopped : ToTimelineState(state);
    timeline.volume = player_->Volume();
    timeline.controllable = PlayerControl::Volume;
    if (const auto queue = ApplicationPlayQueueManager::Current()->GetPlayQueue(data->ContextualMediaType())) {
        timeline.containerKey = queue->OriginatingContainerAddress();
        timeline.playQueueId = queue->Id();
        timeline.playQueueItemId = queue->SelectedItemId();
        timeline.playQueueVersion = queue->Version();
    }
    if (failures_ && state == PlayerState::Closed) {
        const TavuError error = ToError(RemoteControlError::VideoPlaybackFailed);
        timeline.playState = TimelineState::Error;
        timeline.code = error.errorCode;
        timeline.status = data->VideoPlayerStatus();
    }
    // Servers resume in the whole film, controllers see the part that plays.
    if (!targets.testFlag(TimelineDataTarget::Controller)) {
        timeline.position = playback_->ToPositionInItem(position_);
        timeline.duration = playback_->Duration();
        return timeline;
    }
    timeline.position = position_;
    timeline.duration = part.duration;
    if (data->GetItem()->Media().size() > 1) timeline.mediaIndex = playback_->choice.mediaIndex;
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
