#include "VideoPlaybackMetrics.h"

#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Null for a reason that does not end the item.
QString GetMetricsStatusFrom(MediaStopReason reason) {
    switch (reason) {
        case MediaStopReason::Completed: return "completed";
        case MediaStopReason::Failure: return "failure";
        case MediaStopReason::Stopped: return "stopped";
        case MediaStopReason::Terminated: return "terminated";
        case MediaStopReason::Skipped: return "skipped";
        default: return {};
    }
}

QString GetMetricsPlayMode(const PartDecision& decision, const VideoPlayerPageDataSource& data) {
    if (decision.directPlay) return "directplay";
    if (!data.TranscodeSession()) return "unknown";
    return data.TranscodeSession()->Get("videoDecision") == "copy" ? "directstream" : "transcode";
}

template <class Row, class Value>
void Add(Row& row, Value value) {
    row.Set(row() + value);
}

}  // namespace

void VideoPlaybackMetrics::SetPlaying(bool isPlaying) {
    if (isPlaying == runsSince_.has_value()) return;
    Save();
    runsSince_ = isPlaying ? std::optional(clock_.Uptime()) : std::nullopt;
}

void VideoPlaybackMetrics::Save() {
    if (!runsSince_) return;
    const Time now = clock_.Uptime();
    const Time played = now - *std::exchange(runsSince_, now);
    auto* preferences = Preferences::Current();
    Add(preferences->MetricsCurrentItemPlaybackTime, played);
    Add(preferences->MetricsEphemeralSessionPlaybackTime, played);
}

void VideoPlaybackMetrics::ReportItemStart(const VideoPlayerPageDataSource& data, const VideoPlayback& playback,
                                           const QString& reasonIfRestart) {
    const PartDecision& decision = playback.Current().Decision();
    if (!decision.directPlay && !data.TranscodeSession()) return;  // it is not known how the server converts the item
    const Time position = playback.startPosition;
    ReportPlaybackItemStart(*playback.choice.media, {.offset = position > 0ms ? std::optional(position) : std::nullopt,
                                                     .origin = data.PlaybackOrigin(),
                                                     .decision = &decision,
                                                     .transcodeSession = data.TranscodeSession().get(),
                                                     .reasonIfRestart = reasonIfRestart});
}

void VideoPlaybackMetrics::ReportItemEnd(const VideoPlayerPageDataSource& data, const PartDecision& decision,
                                         MediaStopReason reason) {
    Save();
    const QString status = GetMetricsStatusFrom(reason);
    if (status.isNull()) return;
    auto* preferences = Preferences::Current();
    const Time played = preferences->MetricsCurrentItemPlaybackTime();
    Add(preferences->MetricsGlobalSessionPlaybackCount, 1);
    Add(preferences->MetricsEphemeralSessionPlaybackCount, 1);
    Add(preferences->MetricsGlobalSessionPlaybackTime, played);
    preferences->MetricsCurrentItemPlaybackTime.Set(0ms);
    ReportPlaybackItemEnd(played, status, GetMetricsPlayMode(decision, data));
}

}  // namespace Tavu
