#pragma once

#include <QString>

#include <chrono>
#include <optional>

namespace TavuNet {
class TavuItem;
class TavuMedia;
}  // namespace TavuNet

/// What is played, for the usage metrics. Players report it; main thread only.
///
/// They also count: an item counts when it ends, a photo when it is shown. `Preferences` keep how many there were and
/// how long they took, since the user began to play (`MetricsEphemeralSession…`) and since he began to use the
/// application
/// (`MetricsGlobalSession…`).
namespace Tavu {

struct PartDecision;

struct MetricsPlaybackStart {
    std::optional<std::chrono::milliseconds> offset = {};  ///< where in the item
    QString origin = {};                                   ///< who started it: "preplay", "playqueue", "companion"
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
/// The user goes away from what he played. Reports that as a session, if it was one, and counts anew from here.
void EndPlaybackSession(const TavuNet::TavuItem* item);

}  // namespace Tavu
