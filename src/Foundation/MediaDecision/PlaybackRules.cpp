#include "PlaybackRules.h"

#include "DirectPlayProfiles.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr int highestSamplingRate = 48000;

/// Channels whose media always have to go through a server, whatever their format.
constexpr std::string_view forcedTranscodeChannels[] = {"com.tavuapp.plugins.nbc"};

Verdict No(const QString& reason) { return {false, reason}; }

template <class... Arguments>
Verdict NoBecause(const QString& key, const Arguments&... arguments) {
    const QString reason = Resources::GetString("MediaDecisionEngine_" + key);
    if constexpr (sizeof...(arguments) == 0) return No(reason);
    else return No(reason.arg(arguments...));
}

bool IsAmong(const QString& word, std::initializer_list<const char*> words) {
    return std::ranges::any_of(words, [&](const char* known) { return word == QLatin1StringView(known); });
}

QString CodecOf(const std::shared_ptr<TavuStream>& stream) { return stream ? stream->Get("codec") : QString(); }

bool CanPlayAacProfile(const QString& profile) {
    const auto is = [&](const char* name) {
        return profile.compare(QLatin1StringView(name), Qt::CaseInsensitive) == 0;
    };
    return profile.isEmpty() || profile == "he-aacv2 / he-aac / lc" || profile == "he-aac / lc" || is("LC") ||
           is("HE-AAC") || is("HE-AACv2");
}

/// Checks for variants of known codecs that our player cannot play.
Verdict AreDetailsPlayable(const QString& container, const SelectedStreams& streams) {
    if (streams.audio && CodecOf(streams.audio) == "aac") {
        const QString profile = streams.audio->Get("profile");
        if (!CanPlayAacProfile(profile))
            return No(QObject::tr("The %1 codec with ‘%2’ profile cannot be Direct Played")
                          .arg(ToFriendlyCodecName("aac"), profile));
        if (streams.audio->Get<int>("samplingRate") > highestSamplingRate)
            return No(QObject::tr("The %1 codec cannot be Direct Played at sampling rates above 48kHz")
                          .arg(ToFriendlyCodecName("aac")));
    }
    if (!streams.video) return {};
    const TavuStream& video = *streams.video;
    const QString codec = video.Get("codec");
    if (container == "mkv" && !video.Get("headerCompression").isEmpty())
        return No(QObject::tr("The %1 container cannot be Direct Played when header compression is enabled")
                      .arg(ToFriendlyContainerName(container)));
    if (codec == "h264" && video.Get<int>("bitDepth") > 8)
        return NoBecause("CanRemuxVideo_TranscodeReason_IncompatibleH264StreamBitDepth", video.Get("bitDepth"));
    if (codec == "hevc" && video.Find("profile") == "rext")
        return NoBecause("CanRemuxVideo_TranscodeReason_UnsupportedVideoProfile", ToFriendlyCodecName(codec),
                         video.Get("profile"));
    const QString chroma = video.Get("chromaSubsampling");
    if (codec == "hevc" && !chroma.isEmpty() && chroma != "4:2:0")
        return NoBecause("CanRemuxVideo_TranscodeReason_UnsupportedChromaFormat", ToFriendlyCodecName(codec), chroma);
    return {};
}

/// Explains why a format without a profile cannot be played.
Verdict ExplainUnknownFormat(const TavuPart& part, const SelectedStreams& streams) {
    const QString container = part.Get("container");
    const QString video = CodecOf(streams.video);
    const QString audio = CodecOf(streams.audio);
    if (!part.IsVideo())
        return No(QObject::tr("The %1 / %2 music format cannot be Direct Played")
                      .arg(ToFriendlyContainerName(container), ToFriendlyCodecName(audio)));

    const auto isIn = [](const QString& codec, const QStringList DirectPlayProfile::* codecs) {
        return codec.isEmpty() || std::ranges::any_of(DirectPlayProfiles::VideoProfiles(), [&](const auto& profile) {
                   return (profile.*codecs).contains(codec);
               });
    };
    if (!std::ranges::count(DirectPlayProfiles::VideoProfiles(), container, &DirectPlayProfile::container))
        return No(
            QObject::tr("The %1 video container cannot be Direct Played").arg(ToFriendlyContainerName(container)));
    if (!isIn(video, &DirectPlayProfile::videoCodecs))
        return No(QObject::tr("The %1 video codec cannot be Direct Played").arg(ToFriendlyCodecName(video)));
    if (!isIn(audio, &DirectPlayProfile::audioCodecs))
        return No(QObject::tr("The %1 audio codec cannot be Direct Played").arg(ToFriendlyCodecName(audio)));
    if (video == "hevc" && streams.video->Find("profile") == "rext")
        return NoBecause("CanRemuxVideo_TranscodeReason_UnsupportedVideoProfile", ToFriendlyCodecName(video),
                         streams.video->Get("profile"));
    return No(QObject::tr("The %1 / %2 / %3 video format cannot be Direct Played")
                  .arg(ToFriendlyContainerName(container), ToFriendlyCodecName(video), ToFriendlyCodecName(audio)));
}

Verdict IsFormatPlayable(const TavuPart& part) {
    const SelectedStreams streams = part.GetSelectedStreams();
    const QString container = part.Get("container");
    const QString video = CodecOf(streams.video);
    const QString audio = CodecOf(streams.audio);
    const auto covers = [&](const DirectPlayProfile& profile) {
        return profile.container == container && (video.isEmpty() || profile.videoCodecs.contains(video)) &&
               (audio.isEmpty() || profile.audioCodecs.contains(audio));
    };
    const auto profiles = part.IsVideo() ? DirectPlayProfiles::VideoProfiles() : DirectPlayProfiles::MusicProfiles();
    return std::ranges::any_of(profiles, covers) ? AreDetailsPlayable(container, streams)
                                                 : ExplainUnknownFormat(part, streams);
}

Verdict FitsMusicBitrate(const TavuStream& audio) {
    const std::optional<int> preferred = Preferences::Current()->MusicTranscodeBitrate();
    const int bitrate = audio.Get<int>("bitrate");
    if (!preferred || bitrate < *preferred * 150 / 100) return {};
    return No(QObject::tr("The music’s bitrate (%1) is higher than the preferred bitrate (%2)")
                  .arg(ToFriendlyBitrate(bitrate), ToFriendlyBitrate(preferred)));
}

}  // namespace

PlaybackRules::DirectPlayAnswer PlaybackRules::CanDirectPlayPart(const TavuPart& part) const {
    const auto protocol = ToDirectPlayProtocol(part.Parent()->Get("protocol"));
    if (IsOnThisDevice(*part.Item())) return {{}, protocol, SubtitleDecision::None};

    const SubtitleAnswer subtitles = AnalyzeSubtitles(part.GetSelectedStreams().subtitle.get());
    const DirectPlayAnswer yes{{}, protocol, subtitles.subtitles};
    if (forceMediaDecision.testFlag(ForceMediaDecision::DirectPlay)) return yes;
    if (const Verdict verdict = IsDirectPlayAllowed(part, subtitles); !verdict)
        return {Refuse(part, verdict.reason), protocol, subtitles.subtitles};
    if (part.Get("container").isEmpty())  // then its streams are unknown, too
        return {MediaTranscodeInfo{QObject::tr("The media has no container")}, protocol, subtitles.subtitles};
    if (const Verdict verdict = IsFormatPlayable(part); !verdict)
        return {Refuse(part, verdict.reason), protocol, subtitles.subtitles};
    return yes;
}

Verdict PlaybackRules::IsDirectPlayAllowed(const TavuPart& part, const SubtitleAnswer& subtitles) const {
    if (forceMediaDecision.testFlag(ForceMediaDecision::NoDirectPlay))
        return No(QObject::tr("Direct Play is disabled"));
    if (part.IsVideo() && !Preferences::Current()->EnableDirectPlay())
        return No(QObject::tr("Direct Play is disabled in video preferences"));
    const QString protocol = part.Parent()->Get("protocol");
    if (!protocol.isEmpty() && !IsAmong(protocol, {"http", "hls"}))
        return No(QObject::tr("The %1 protocol cannot be Direct Played").arg(protocol));
    if (subtitles.subtitles == SubtitleDecision::Burn) return No(subtitles.reason);

    const SelectedStreams streams = part.GetSelectedStreams();
    const auto& stream = part.IsVideo() ? streams.video : part.IsMusic() ? streams.audio : nullptr;
    if (stream) {
        const Verdict verdict =
            part.IsVideo() ? FitsVideoQuality(part, *stream, Use::DirectPlay) : FitsMusicBitrate(*stream);
        if (!verdict) return verdict;
        if (const Verdict fits = FitsUploadLimit(part, *stream); !fits) return fits;
    }
    const auto channel = part.Item()->containerProperties.Find("identifier");
    if (channel && std::ranges::count(forcedTranscodeChannels, *channel))
        return No(QObject::tr("The content from this channel must be transcoded"));
    return {};
}

MediaTranscodeInfo PlaybackRules::Refuse(const TavuPart& part, QString reason) const {
    MediaTranscodeInfo info{std::move(reason)};
    if (!part.IsVideo()) return info;
    const Verdict video = CanRemuxVideo(part);
    const Verdict audio = CanRemuxVideoAudio(part);
    return {info.transcodeReason, video.isPossible, video.reason, audio.isPossible, audio.reason};
}

Verdict PlaybackRules::IsRemuxAllowed() const {
    if (forceMediaDecision.testFlag(ForceMediaDecision::NoDirectStream))
        return NoBecause("TranscodeReason_DirectStreamingIsDisabled");
    if (!Preferences::Current()->EnableDirectStream())
        return NoBecause("TranscodeReason_DirectStreamingIsDisabledInPreferences");
    return {};
}

Verdict PlaybackRules::CanRemuxVideo(const TavuPart& part) const {
    if (forceMediaDecision.testFlag(ForceMediaDecision::DirectStream)) return {};
    if (const Verdict verdict = IsRemuxAllowed(); !verdict) return verdict;
    const SelectedStreams streams = part.GetSelectedStreams();
    if (!streams.video) return NoBecause("CanRemuxVideo_TranscodeReason_NoVideoStream");
    const TavuStream& video = *streams.video;
    if (const auto [subtitles, reason] = AnalyzeSubtitles(streams.subtitle.get()); subtitles == SubtitleDecision::Burn)
        return No(reason);
    if (const Verdict verdict = FitsVideoQuality(part, video, Use::Remux); !verdict) return verdict;
    if (const Verdict verdict = FitsUploadLimit(part, video); !verdict) return verdict;

    // A remuxed stream would lose its rotation.
    if (const QString orientation = video.Get("orientation"); !orientation.isEmpty() && orientation != "0")
        return NoBecause("CanRemuxVideo_TranscodeReason_NonDefaultOrientation");
    const QString codec = video.Get("codec");
    if (codec != "h264")
        return NoBecause("CanRemuxVideo_TranscodeReason_VideoCodecCannotBeDirectStreamed", ToFriendlyCodecName(codec));
    if (video.Get<int>("bitDepth") > 8)
        return NoBecause("CanRemuxVideo_TranscodeReason_IncompatibleH264StreamBitDepth", video.Get("bitDepth"));
    return {};
}

Verdict PlaybackRules::CanRemuxVideoAudio(const TavuPart& part) const {
    if (forceMediaDecision.testFlag(ForceMediaDecision::DirectStream)) return {};
    if (const Verdict verdict = IsRemuxAllowed(); !verdict) return verdict;
    const auto audio = part.GetSelectedStreams().audio;
    if (!audio) return NoBecause("CanRemuxVideoAudio_TranscodeReason_NoAudioStream");
    if (const Verdict verdict = FitsUploadLimit(part, *audio); !verdict) return verdict;

    using enum StreamingTranscodeProtocol;
    const auto protocol = GetTranscodeProtocol();
    const bool isSegmented = protocol == HttpLiveStreaming || protocol == Dash;
    const QString codec = audio->Get("codec");
    const QString name = ToFriendlyCodecName(codec);
    if (protocol == None || !(IsAmong(codec, {"aac", "mp3"}) || (isSegmented && codec == "ac3")))
        return NoBecause("CanRemuxVideoAudio_TranscodeReason_AudioCodecCannotBeDirectStreamed", name);
    if (codec != "aac") return {};
    if (const QString profile = audio->Get("profile"); protocol != Matroska && !CanPlayAacProfile(profile))
        return NoBecause("CanRemuxVideoAudio_TranscodeReason_CodecWithIncompatibleProfile", name, profile);
    if (isSegmented && audio->Get<int>("samplingRate") > highestSamplingRate)
        return NoBecause("CanRemuxVideoAudio_TranscodeReason_SamplingRateAbove48kHz", name);
    return {};
}

PlaybackRules::SubtitleAnswer PlaybackRules::AnalyzeSubtitles(const TavuStream* subtitle) const {
    if (!subtitle) return {SubtitleDecision::None, {}};
    const auto level = Preferences::Current()->SubtitleBurnLevel();
    const QString codec = subtitle->Get("codec");
    if (level == SubtitleBurnLevel::Always)
        return {SubtitleDecision::Burn,
                QObject::tr("The selected subtitles will be burned (according to preference) into the video stream")};
    if (IsAmong(codec, {"pgs", "vobsub", "bmp", "dvb", "xsub"}))
        return {SubtitleDecision::Burn,
                QObject::tr("The selected (bitmap) subtitles will be burned into the video stream")};
    if (IsAmong(codec, {"ass", "ssa"}) && level == SubtitleBurnLevel::Automatic)
        return {SubtitleDecision::Burn,
                QObject::tr("The selected (complex) subtitles will be burned into the video stream")};
    if (IsSupported(connection, ConnectionCapability::SubtitlesTranscoder))
        return {SubtitleDecision::Sidecar,
                QObject::tr("The selected subtitles will be transcoded into a compatible format")};
    return {SubtitleDecision::Burn, QObject::tr("The selected subtitles will be burned into the video stream: server "
                                                "does not support subtitle transcoding")};
}

/// A remuxed stream must stay within the chosen bitrate; one that is played directly may exceed it a little.
Verdict PlaybackRules::FitsVideoQuality(const TavuPart& part, const TavuStream& video, Use use) const {
    if (!videoQuality) return {};
    if (const MediaResolution& preferred = videoQuality->resolution; preferred.HasValue()) {
        const MediaResolution size = GetResolution(*part.Parent(), part, &video);
        if (!size.HasValue()) return NoBecause("TranscodeReason_UnknownVideoResolution");
        if (*size.y > *preferred.y)
            return NoBecause("TranscodeReason_VideoResolutionExceedsPreferredResolution", size.ToString(),
                             preferred.ToString());
    }
    if (!videoQuality->bitrate) return {};
    const int bitrate = video.Get<int>("bitrate");
    const int highest = use == Use::DirectPlay ? *videoQuality->bitrate * 110 / 100 - 1 : *videoQuality->bitrate;
    if (bitrate <= highest) return {};
    return NoBecause("TranscodeReason_VideoBitrateExceedsPreferredBitrate", ToFriendlyBitrate(bitrate),
                     ToFriendlyBitrate(videoQuality->bitrate));
}

Verdict PlaybackRules::FitsUploadLimit(const TavuPart& part, const TavuStream& stream) const {
    const auto& media = *part.Parent();
    const int bitrate = media.Has("bitrate") ? media.Get<int>("bitrate") : stream.Get<int>("bitrate");
    if (!connection.maxUploadBitrate || bitrate <= *connection.maxUploadBitrate) return {};
    return No(connection.maxUploadBitrateReasonMessage);
}

}  // namespace Tavu
