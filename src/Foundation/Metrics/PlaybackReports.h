#pragma once

#include <QString>

#include <chrono>
#include <optional>

namespace TavuNet {
class TavuItem;
class TavuMedia;
}  // namespace TavuNet

/// Reports what is played to the usage metrics. For players; main thread only.
///
/// Also counts the items that have ended and the photos that were shown. `Preferences` keep their number and total
/// duration, since the user began to play (`MetricsEphemeralSession…`) and since the user began to use the application
/// (`MetricsGlobalSession…`).
namespace Tavu {

struct PartDecision;

struct MetricsPlaybackStart {
    std::optional<std::chrono::milliseconds> offset = {};  ///< position in the item
    QString origin = {};  ///< where the user started it: "preplay", "playqueue", "companion"
    const PartDecision* decision = nullptr;
    const TavuNet::TavuItem* transcodeSession = nullptr;  ///< as the server describes it
    QString reasonIfRestart = {};                         ///< "quality", "streams", "timeline"
};

void ReportPlaybackItemStart(const TavuNet::TavuMedia& media, const MetricsPlaybackStart& start);
/// `status` is how it ended ("completed", "stopped"), `mode` how it was played ("directplay", "transcode").
void ReportPlaybackItemEnd(std::chrono::milliseconds playbackTime, const QString& status, const QString& mode = {});
void ReportPlaybackFailure(const TavuNet::TavuMedia& media, const QString& error);
/// For a session of more than one item.
void ReportPlaybackSessionEnd(const TavuNet::TavuItem& item, int playbackCount, std::chrono::milliseconds playbackTime);
/// The user leaves what was playing. Reports the playback session, if it had more than one item, and resets its counts.
void EndPlaybackSession(const TavuNet::TavuItem* item);

}  // namespace Tavu
