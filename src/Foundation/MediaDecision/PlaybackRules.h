#pragma once

#include "PartDecision.h"

#include <Net/Devices/TavuConnection.h>

namespace Tavu {

/// Whether something is possible; if not, the reason is for the user.
struct Verdict {
    bool isPossible = true;
    QString reason = {};

    explicit operator bool() const { return isPossible; }
};

/// What can be done with one part by itself: play it as it is, or have its streams copied into another container. Lives
/// no longer than the connection that it is given.
class PlaybackRules {
public:
    const TavuNet::TavuConnection& connection;  ///< to the server that has the item
    std::optional<VideoQuality> videoQuality;   ///< which the user wants for videos
    ForceMediaDecisions forceMediaDecision;

    struct DirectPlayAnswer {
        std::optional<MediaTranscodeInfo> transcodeInfo;  ///< none when the part can be played as it is
        StreamingTranscodeProtocol protocol;              ///< that of the medium
        QString subtitles;
    };
    DirectPlayAnswer CanDirectPlayPart(const TavuNet::TavuPart& part) const;

private:
    enum class Use { DirectPlay, Remux };
    struct SubtitleAnswer {
        QString subtitles;
        QString reason;  ///< for any but "none"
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
