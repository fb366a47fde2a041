#include "UniversalTranscode.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/Paths.h>
#include <Net/Http/StreamingDecisionHelper.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <QUuid>

namespace Tavu {

using namespace TavuNet;

namespace {

using Protocol = StreamingTranscodeProtocol;
using std::chrono::milliseconds;
using UniversalTranscode::Request;

/// Whether a request names the medium of the item. When the server is to decide, it also chooses the medium.
enum class MediaIndex { Said, Open };

/// "90", "1.5"
QString ToSeconds(milliseconds time) {
    return QString::number(static_cast<double>(time.count()) / 1000, 'f', QLocale::FloatingPointShortest);
}

void SetIfKnown(QueryStringBuilder& query, const char* name, const std::optional<int>& value) {
    if (value) query.Set(name, QString::number(*value));
}

/// Servers of this version or later have a profile for us, and need only its name.
bool KnowsProfile(const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    const auto server = client->Server();
    return server && !client->IsSelf() && server->IsVersionOrGreater(ServerKnowledge::Windows10ProfilesVersion);
}

/// The path of the item; for another server its complete address, with all that is needed to fetch it.
QString GetItemPath(const Request& request) {
    const TavuItem& item = *request.decision.item;
    const QString path = CombinePaths(item.containerAddress, item.Get("key"));
    if (!request.useAbsolutePath) return path;
    const QString address = TavuClient::FromItem(item)->MakeAbsoluteUrl(path);
    QUrl url = ParseAddress(address);
    if (url.isEmpty() || !IsLocalhost(url)) return address;
    const QStringList names = GetPublicAddresses();
    if (names.isEmpty()) return address;
    url.setHost(names.first());
    return SafeToString(url);
}

void SetPartDecision(QueryStringBuilder& query, const Request& request) {
    const PartDecision& decision = request.decision;
    if (decision.item->IsVideoItem()) {
        if (!decision.subtitles.isEmpty()) query.Set("subtitles", decision.subtitles);
        if (const auto& quality = decision.videoQuality) {
            query.Set("videoQuality", QString::number(quality->quality));
            SetIfKnown(query, "maxVideoBitrate", quality->bitrate);
        }
        if (decision.resolution.HasValue()) query.Set("videoResolution", decision.resolution.ToString());
        SetIfKnown(query, "subtitleSize", request.settings.subtitleSize);
    }
    SetIfKnown(query, "musicBitrate", decision.musicBitrate);
    SetIfKnown(query, "audioBoost", request.settings.audioBoost);
}

void SetIdentification(QueryStringBuilder& query, const TavuItem& item) {
    using namespace TavuHeaders;
    const auto headers = TavuDefaultHttpHeaders::Current();
    Invariant::Assert(!headers.clientCapabilities.isEmpty(), "servers are told what we can play");
    query.Set(XTavuClientCapabilities, headers.clientCapabilities);
    for (const auto& [name, value] :
         {std::pair(XTavuPlatform, headers.platform), std::pair(XTavuClientIdentifier, headers.clientIdentifier),
          std::pair(XTavuClientPlatform, headers.clientPlatform),
          std::pair(XTavuPlatformVersion, headers.platformVersion), std::pair(XTavuDevice, headers.device),
          std::pair(XTavuDeviceName, headers.deviceName), std::pair(XTavuProduct, headers.product),
          std::pair(XTavuVersion, headers.version)})
        if (!value.isEmpty()) query.Set(name, value);
    if (KnowsProfile(item)) query.Set(XTavuClientProfileName, headers.clientProfileName);
}

/// Formats that we can play beyond the server's profile for us.
QString GetProfileAugmentationDirectives(const TavuItem& item, Protocol protocol) {
    if (!item.IsVideoItem()) return {};
    const bool knowsProfile = KnowsProfile(item);
    const QString audio = knowsProfile ? "" : "&audioCodec=ac3,eac3,mp3";
    const auto target = [](const char* how, const QString& codecs) {
        return QStringLiteral("add-transcode-target(type=videoProfile&context=streaming&%1&videoCodec=%2)")
            .arg(QLatin1StringView(how), codecs);
    };
    QStringList directives;
    switch (protocol) {
        case Protocol::Mpeg2Ts:
            directives << target("protocol=http&container=mpegts", "mpeg4,hevc,h264,vc1" + audio + ",mp2,pcm");
            break;
        case Protocol::Matroska:
            directives << target("protocol=http&container=mkv", "h264" + audio + ",flac,pcm");
            break;
        case Protocol::Dash: directives << target("protocol=dash&container=mp4", "h264" + audio + ",aac"); break;
        case Protocol::HttpLiveStreaming:
            if (!knowsProfile)
                directives << "append-transcode-target-audio-codec(type=videoProfile&context=streaming&protocol=hls" +
                                  audio + ')';
            break;
        case Protocol::None: break;
    }
    if (!knowsProfile)
        directives << "add-transcode-target(type=subtitleProfile&protocol=http&context=all&container=webvtt&"
                      "subtitleCodec=webvtt)";
    return directives.join('+');
}

void SetBase(QueryStringBuilder& query, const Request& request, MediaIndex index) {
    const PartDecision& decision = request.decision;
    if (decision.subtitles == "auto")
        throw std::invalid_argument("partDecision: auto is not a valid value for Subtitles");
    query.Set("path", GetItemPath(request));
    if (index == MediaIndex::Said) {
        query.Set("mediaIndex", QString::number(GetMediaIndex(*decision.media)));
        query.Set("partIndex", QString::number(decision.part->PartIndex()));
    }
    SetPartDecision(query, request);
    SetIdentification(query, *decision.item);
    if (const QString extra = GetProfileAugmentationDirectives(*decision.item, decision.transcodeProtocol);
        !extra.isEmpty())
        query.Set(TavuHeaders::XTavuClientProfileExtra, extra);
}

void SetProtocol(QueryStringBuilder& query, Protocol protocol, milliseconds offset) {
    const bool isSegmented = protocol == Protocol::HttpLiveStreaming || protocol == Protocol::Dash;
    if (protocol == Protocol::None) query.Set("protocol", "*");
    if (isSegmented) {
        query.Set("protocol", protocol == Protocol::Dash ? "dash" : "hls");
        query.Set("fastSeek", "1");
    }
    // An HLS player asks for the segment where it wants to begin.
    const bool takesOffset = protocol != Protocol::None && protocol != Protocol::HttpLiveStreaming;
    if (takesOffset && offset > offset.zero()) query.Set("offset", ToSeconds(offset));
}

void SetUniversal(QueryStringBuilder& query, const Request& request, MediaIndex index = MediaIndex::Said) {
    const PartDecision& decision = request.decision;
    SetBase(query, request, index);
    query.Set("directPlay", ToTavuBoolean(decision.directPlay));
    query.Set("directStream", ToTavuBoolean(request.settings.directStream));
    if (decision.item->IsVideoItem()) SetProtocol(query, decision.transcodeProtocol, request.offset);
    StreamingDecisionHelper::SetStreamingDecisionQueryParameters(query, *decision.part);
}

void SetSubtitleOffset(QueryStringBuilder& query, const Request& request) {
    const PartDecision& decision = request.decision;
    if (request.offset > request.offset.zero() &&
        (decision.directPlay || decision.transcodeProtocol != Protocol::HttpLiveStreaming))
        query.Set("offset", ToSeconds(request.offset));
}

/// Puts the session first, if there is one.
QueryStringBuilder BeginQuery(const QString& session) {
    return session.isEmpty() ? QueryStringBuilder() : QueryStringBuilder{{"session", session}};
}

QString SessionQuery(const QString& session) { return QueryStringBuilder{{"session", session}}.ToString(); }

}  // namespace

QString UniversalTranscode::CreateNewSessionId() {
    const QString session = QUuid::createUuid().toString(QUuid::WithoutBraces);
    Log("SessionIdProvider").Verbose("Created session {0}", session);
    return session;
}

QString UniversalTranscode::GetVideoTranscodeAddress(const Request& request) {
    QueryStringBuilder query = BeginQuery(request.session);
    SetUniversal(query, request);
    const QString start = "/video/:/transcode/universal/start";
    switch (request.decision.transcodeProtocol) {
        case Protocol::Mpeg2Ts:
        case Protocol::Matroska: return start + query.ToString();
        case Protocol::HttpLiveStreaming: return start + ".m3u8" + query.ToString();
        case Protocol::Dash: return start + ".mpd" + query.ToString();
        case Protocol::None: break;
    }
    Invariant::Assert(false, "Unsupported streaming transcode protocol (None)");
    return {};
}

QString UniversalTranscode::GetMusicTranscodeAddress(const Request& request) {
    Invariant::Assert(!request.decision.directPlay, "a track that is played as it is needs no server to convert it");
    // Servers expect these parameters in another order than those for videos.
    QueryStringBuilder query{{"path", {}}, {"session", request.session}};
    SetPartDecision(query, request);
    SetUniversal(query, request);
    if (request.offset > request.offset.zero()) query.Set("offset", ToSeconds(request.offset));
    return "/music/:/transcode/universal/start" + query.ToString();
}

QString UniversalTranscode::GetVideoStopTranscodeAddress(const QString& session) {
    return "/video/:/transcode/universal/stop" + SessionQuery(session);
}

QString UniversalTranscode::GetVideoPingTranscodeAddress(const QString& session) {
    return "/video/:/transcode/universal/ping" + SessionQuery(session);
}

QString UniversalTranscode::GetTranscodeDecisionAddress(const Request& request, MediaSelection selection) {
    const bool isChosen = request.decision.directPlay || selection == MediaSelection::ByUser;
    const bool isVideo = request.decision.item->IsVideoItem();
    QueryStringBuilder query = BeginQuery(request.session);
    SetUniversal(query, request, isChosen ? MediaIndex::Said : MediaIndex::Open);
    return (isVideo ? "/video" : "/music") + QStringLiteral("/:/transcode/universal/decision") + query.ToString();
}

QString UniversalTranscode::GetStandaloneSubtitlesTranscodeAddress(const Request& request, SubtitlesCommand command) {
    QueryStringBuilder query{{"mediaIndex", QString::number(GetMediaIndex(*request.decision.media))}, {"copyts", "1"}};
    if (!request.session.isEmpty()) query.Set("session", request.session);
    SetBase(query, request, MediaIndex::Said);
    SetSubtitleOffset(query, request);
    return (command == SubtitlesCommand::Start ? "/subtitles/:/transcode/universal/start"
                                               : "/subtitles/:/transcode/universal/stop") +
           query.ToString();
}

QString UniversalTranscode::GetSubtitlesPingTranscodeAddress(const QString& session) {
    return "/subtitles/:/transcode/universal/ping" + SessionQuery(session);
}

QString UniversalTranscode::GetSubtitlesTranscodeAddress(const Request& request) {
    QueryStringBuilder query = BeginQuery(request.session);
    SetUniversal(query, request);
    SetSubtitleOffset(query, request);
    return "/video/:/transcode/universal/subtitles" + query.ToString();
}

}  // namespace Tavu
