#pragma once

#include "MediaNetworkLocation.h"
#include "StreamingTranscodeProtocol.h"
#include "VideoQuality.h"

#include <Foundation/LocalServer/LocalProxyInfo.h>
#include <Net/Devices/TranscodeServer.h>
#include <Net/Model/TavuMedia.h>

#include <QFlags>

namespace Tavu {

/// What the user demands or forbids, whatever the engine would decide.
enum class ForceMediaDecision { None = 0, DirectPlay = 1, DirectStream = 2, NoDirectPlay = 4, NoDirectStream = 8 };
Q_DECLARE_FLAGS(ForceMediaDecisions, ForceMediaDecision)
Q_DECLARE_OPERATORS_FOR_FLAGS(ForceMediaDecisions)

/// Who chose among the versions of an item.
enum class MediaSelection { Automatic, ByUser };

/// What happens to the selected subtitles, in the terms of the servers.
namespace SubtitleDecision {
inline constexpr char None[] = "none";
inline constexpr char Burn[] = "burn";        ///< the server draws them into the picture
inline constexpr char Sidecar[] = "sidecar";  ///< sent separately from the video
}  // namespace SubtitleDecision

/// Why a part cannot be played directly, and whether a server can at least remux its streams. The reasons are shown to
/// the user.
struct MediaTranscodeInfo {
    QString transcodeReason;
    bool remuxVideoGuess = false;
    QString transcodeVideoReason = {};  ///< why the video cannot be copied
    bool remuxAudioGuess = false;
    QString transcodeAudioReason = {};
};

/// How one part of a medium is played.
struct PartDecision {
    PartDecision(std::shared_ptr<TavuNet::TavuPart> part, int partIndex);

    LocalProxyInfo& EnableLocalProxy() { return localProxyInfo ? *localProxyInfo : localProxyInfo.emplace(); }
    bool UseLocalProxy() const { return localProxyInfo.has_value(); }
    /// A server can copy the stream unchanged.
    bool CanRemuxVideo() const { return transcodeInfo && transcodeInfo->remuxVideoGuess; }
    bool CanRemuxAudio() const { return transcodeInfo && transcodeInfo->remuxAudioGuess; }
    /// Only for a part that is not played directly.
    TavuNet::AskedTranscoder NeededTranscoder() const;

    const std::shared_ptr<TavuNet::TavuPart> part;
    /// Kept here, since a part keeps neither its medium nor its item alive.
    const std::shared_ptr<TavuNet::TavuMedia> media;
    const std::shared_ptr<TavuNet::TavuItem> item;
    const int partIndex;  ///< among the parts of the medium that can be played

    bool directPlay = false;  ///< the original file is played
    StreamingTranscodeProtocol directPlayProtocol = StreamingTranscodeProtocol::None;
    StreamingTranscodeProtocol transcodeProtocol = StreamingTranscodeProtocol::None;
    std::optional<MediaTranscodeInfo> transcodeInfo;

    TavuNet::MediaResolution resolution;       ///< the resolution in which the part is played
    std::optional<VideoQuality> videoQuality;  ///< the quality to which a server converts the video
    std::vector<VideoQuality> availableVideoQualities;
    std::optional<int> musicBitrate;  ///< the bitrate to which a server converts a track, in kbit/s
    MediaNetworkLocation networkLocation = MediaNetworkLocation::Local;
    QString subtitles;  ///< a `SubtitleDecision`, or another word of the server

    std::optional<LocalProxyInfo> localProxyInfo;
};

}  // namespace Tavu
