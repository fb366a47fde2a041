#pragma once

#include "PartDecision.h"

#include <Net/Devices/TavuConnection.h>

namespace Tavu {

/// Whether something is possible, or the reason why not, which is shown to the user.
struct Verdict {
    bool isPossible = true;
    QString reason = {};

    explicit operator bool() const { return isPossible; }
};

/// Decides what is possible for a single part: playing it directly, or remuxing its streams. Must not outlive the
/// connection that it is given.
class PlaybackRules {
public:
    const TavuNet::TavuConnection& connection;  ///< to the server that has the item
    std::optional<VideoQuality> videoQuality;   ///< the quality that the user has chosen for videos
    ForceMediaDecisions forceMediaDecision;

    struct DirectPlayAnswer {
        std::optional<MediaTranscodeInfo> transcodeInfo;  ///< none when the part can be played as it is
        StreamingTranscodeProtocol protocol;              ///< the protocol of the medium itself
        QString subtitles;
    };
    DirectPlayAnswer CanDirectPlayPart(const TavuNet::TavuPart& part) const;

private:
    enum class Use { DirectPlay, Remux };
    struct SubtitleAnswer {
        QString subtitles;
        QString reason;  ///< for the user; empty when `subtitles` is "none"
    };

    /// `subtitle` is the selected stream, or null.
    SubtitleAnswer AnalyzeSubtitles(const TavuNet::TavuStream* subtitle) const;
    Verdict CanRemuxVideo(const TavuNet::TavuPart& part) const;
    Verdict CanRemuxVideoAudio(const TavuNet::TavuPart& part) const;
    Verdict IsDirectPlayAllowed(const TavuNet::TavuPart& part, const SubtitleAnswer& subtitles) const;
    Verdict IsRemuxAllowed() const;
    Verdict FitsVideoQuality(const TavuNet::TavuPart& part, const TavuNet::TavuStream& video, Use use) const;
    Verdict FitsUploadLimit(const TavuNet::TavuPart& part, const TavuNet::TavuStream& stream) const;
    MediaTranscodeInfo Refuse(const TavuNet::TavuPart& part, QString reason) const;
};

}  // namespace Tavu
