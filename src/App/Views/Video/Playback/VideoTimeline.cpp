#include "VideoTimeline.h"

#include "QueueNeighbours.h"

#include <Net/Model/ItemQueries.h>
#include <Net/RemoteControl/RemoteControlError.h>

namespace Tavu {

using namespace TavuNet;

namespace {

TimelineState ToTimelineState(PlayerState state) {
    switch (state) {
        case PlayerState::Playing: return TimelineState::Playing;
        case PlayerState::Paused: return TimelineState::Paused;
        case PlayerState::Opening:
        case PlayerState::Buffering: return TimelineState::Buffering;
        default: return TimelineState::Stopped;
    }
}

/// Adds the selected streams and the available controls.
void Describe(TimelineData& timeline, const PlayedFilm& film) {
    const auto& data = *film.Screen().data;
    const PartPlaybackContext& context = film.Playback()->Current();
    const TavuPart& part = *context.Decision().part;
    const auto getSelected = [&](TavuStreamType type) {
        const auto stream = part.GetSelectedStream(type);
        return stream ? std::optional(stream->Id()) : std::nullopt;
    };
    timeline.videoStreamId = getSelected(TavuStreamType::Video);
    timeline.audioStreamId = getSelected(TavuStreamType::Audio);
    timeline.subtitleStreamId = getSelected(TavuStreamType::Subtitle);
    timeline.seekRange = {{}, context.duration};
    using enum PlayerControl;
    PlayerControllable controls = Volume | Stop | PlayPause;
    if (film.CanSeek()) controls |= SeekTo | StepBack | StepForward;
    controls.setFlag(SkipNext, CanSkip(data, 1));
    controls.setFlag(SkipPrevious, CanSkip(data, -1));
    if (data.CanSetStreams()) {
        controls.setFlag(VideoStream, part.GetStreamCount(TavuStreamType::Video) > 1);
        controls.setFlag(AudioStream, part.GetStreamCount(TavuStreamType::Audio) > 1);
        controls.setFlag(SubtitleStream, part.GetStreamCount(TavuStreamType::Subtitle) > 0);
    }
    timeline.controllable = controls;
}

}  // namespace

std::optional<TimelineData> GetVideoTimeline(const PlayedFilm& film, TimelineDataTargets targets) {
    const auto& [player, subtitles, data] = film.Screen();
    const VideoPlayback* playback = film.Playback();
    const bool isForController = targets.testFlag(TimelineDataTarget::Controller);
    const bool hasFailed = !playback && film.StopReason() == MediaStopReason::Failure;
    const bool isStopped = film.StopReason() != MediaStopReason::NotStopped;
    const bool isComing = !film.IsOver() && isForController;
    if (!data->IsDataLoaded() || (!playback && !hasFailed && !isComing)) return {};

    TimelineData timeline = TimelineData::FromItem(data->GetItem());
    timeline.type = data->ContextualMediaType();
    timeline.itemType = MediaType::Video;
    timeline.playState = isStopped ? TimelineState::Stopped : ToTimelineState(film.State());
    // Controllers would disconnect if playback stopped between two videos. Servers are told of the stop, and end the
    // conversion of the previous video. Between two parts of a film, nothing has stopped.
    const bool goesOn = isComing || (playback && !isStopped);
    if (goesOn && timeline.playState == TimelineState::Stopped) timeline.playState = TimelineState::Buffering;
    timeline.position = data->initialPosition;  // where a film that does not play goes on the next time
    timeline.volume = player->IsMuted() ? 0 : player->Volume();
    timeline.controllable = PlayerControl::Volume;
    // The current queue is the newest version, unless it is already the queue of the next video.
    const auto current = GetCurrentQueue(*data);
    const auto& own = data->GetPlayQueue();
    if (const auto& queue = current && own && current->IsSameAs(*own) ? current : own) {
        const auto entry = data->GetItem()->PlayQueueItemId();
        timeline.containerKey = queue->OriginatingContainerAddress();
        timeline.playQueueId = queue->Id();
        timeline.playQueueItemId = entry ? entry : queue->SelectedItemId();
        timeline.playQueueVersion = queue->Version();
    }
    const PlayerState state = player->State();
    if (hasFailed || (film.IsBroken() && state == PlayerState::Closed && !isForController && !isStopped)) {
        const TavuError error = ToError(RemoteControlError::VideoPlaybackFailed);
        timeline.playState = TimelineState::Error;
        timeline.code = error.errorCode;
        timeline.status = data->VideoPlayerStatus();
    }
    if (!playback) return timeline;

    // Servers store a position in the whole film, controllers show the part that plays.
    timeline.position = isForController ? film.PositionInPart() : film.Position();
    timeline.duration = isForController ? playback->Current().duration : film.Duration();
    if (!isForController) return timeline;
    if (data->GetItem()->Media().size() > 1) timeline.mediaIndex = GetMediaIndex(*playback->choice.media);
    if (playback->parts.size() > 1) {
        timeline.partIndex = playback->Current().Decision().partIndex;
        timeline.partCount = int(playback->parts.size());
    }
    if (!isStopped && state != PlayerState::Closed && state != PlayerState::Stopped) Describe(timeline, film);
    return timeline;
}

}  // namespace Tavu
