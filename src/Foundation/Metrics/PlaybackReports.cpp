#include "PlaybackReports.h"

#include "MetricsContext.h"
#include "TavuMetricsClient.h"

#include <Foundation/MediaDecision/PartDecision.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/TavuItem.h>

#include <QUrl>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Null for a missing or empty value, which is then left out of the report.
QString GetKnown(const PropertyContainer& source, std::string_view name) {
    const QString text = source.Get(name);
    return text.isEmpty() ? QString() : text;
}

/// Never null, so that an empty value is reported, too.
QString Always(const QString& text) { return text.isNull() ? QString("") : text; }

/// The type of an item, and the server that it comes from.
MetricsRecord Describe(const TavuItem& item) {
    const auto server = item.Client() ? TavuServerManager::Current()->FindServer(item.ServerId()) : nullptr;
    return {
        {"type", ToMetricsType(item.Type())},
        {"identifier", Always(item.containerProperties.Get("identifier"))},
        {"serverType", GetServerType(server.get(), &item)},
        {"connectionType", GetConnectionType(server.get(), &item)},
    };
}

/// How the server delivers a stream, in its own term; null when there is no such stream.
QString GetDecision(const TavuItem* session, std::string_view name, bool hasStream) {
    if (!hasStream) return {};
    const QString decision = session ? session->Get(name) : QString();
    return decision.isEmpty() ? "direct" : decision;
}

}  // namespace

void ReportPlaybackItemStart(const TavuMedia& media, const MetricsPlaybackStart& start) {
    const auto item = media.Parent();
    if (!item) return;  // the item may be gone by now
    const auto* session = start.transcodeSession;
    const PropertyContainer& codecs = session ? static_cast<const PropertyContainer&>(*session) : media;
    const QString videoCodec = GetKnown(codecs, "videoCodec"), audioCodec = GetKnown(codecs, "audioCodec");
    const auto subtitle = start.decision ? start.decision->part->GetSelectedStream(TavuStreamType::Subtitle) : nullptr;
    const auto quality = start.decision ? start.decision->videoQuality : std::nullopt;
    const auto bitrate = quality && quality->bitrate ? quality->bitrate : media.Get<std::optional<int>>("bitrate");
    const bool isRestart = !start.reasonIfRestart.isNull();

    TavuMetricsClient::Report({
        .name = isRestart ? "playback:itemrestart" : "playback:itemstart",
        .properties = Describe(*item) +
                      MetricsRecord{
                          {"videoDecision", GetDecision(session, "videoDecision", !videoCodec.isNull())},
                          {"audioDecision", GetDecision(session, "audioDecision", !audioCodec.isNull())},
                          {"subtitleDecision", GetDecision(session, "subtitleDecision", subtitle != nullptr)},
                          {"protocol", session ? GetKnown(*session, "protocol") : QString()},
                          {"container", GetKnown(media, "container")},
                          {"videoCodec", videoCodec},
                          {"audioCodec", audioCodec},
                          {"subtitleFormat", subtitle ? Always(subtitle->SubtitleFormat()) : QString()},
                          {"bitrate", bitrate ? *bitrate : QVariant()},
                          {"context", start.origin},
                          {"reason", start.reasonIfRestart},
                          {"offset", ToWholeSeconds(start.offset)},
                      },
        .deviceStatus = DeviceStatusField::DisplayOrientation,
    });
}

void ReportPlaybackItemEnd(std::chrono::milliseconds playbackTime, const QString& status, const QString& mode) {
    TavuMetricsClient::Report({
        .name = "playback:itemend",
        .properties = {{"playbackTime", ToWholeSeconds(playbackTime)}, {"status", status}, {"mode", mode}},
        .deviceStatus = DeviceStatusField::DisplayOrientation,
    });
}

void ReportPlaybackFailure(const TavuMedia& media, const QString& error) {
    const auto item = media.Parent();
    if (!item) return;
    TavuMetricsClient::Report({
        .name = "playback:failure",
        .properties = Describe(*item) + MetricsRecord{{"error", QString::fromLatin1(QUrl::toPercentEncoding(error))}},
        .isInteraction = false,
        .deviceStatus = DeviceStatusField::DisplayOrientation,
    });
}

void ReportPlaybackSessionEnd(const TavuItem& item, int playbackCount, std::chrono::milliseconds playbackTime) {
    TavuMetricsClient::Report({
        .name = "playback:sessionend",
        .properties = MetricsRecord{{"playbackCount", playbackCount}, {"playbackTime", ToWholeSeconds(playbackTime)}} +
                      Describe(item),
    });
}

void EndPlaybackSession(const TavuItem* item) {
    auto* preferences = Preferences::Current();
    const int count = preferences->MetricsEphemeralSessionPlaybackCount();
    if (count > 1 && item) ReportPlaybackSessionEnd(*item, count, preferences->MetricsEphemeralSessionPlaybackTime());
    preferences->MetricsEphemeralSessionPlaybackCount.Set(0);
    preferences->MetricsEphemeralSessionPlaybackTime.Set(std::chrono::milliseconds(0));
}

}  // namespace Tavu
